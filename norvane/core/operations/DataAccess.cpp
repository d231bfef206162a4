#include "norvane/core/operations/DataAccess.h"

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/outofcore/PCDataStream.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko {

PCDataBase* GetPCData(PCDataHandle& handle)
{
    const bool isKnown = dynamic_cast<PCDataDefault*>(handle.imp_) != nullptr ||
                         dynamic_cast<PCDataStream*>(handle.imp_) != nullptr;
    return isKnown ? handle.imp_ : nullptr;
}

PCDataDefault* GetInMemoryPCData(PCDataHandle& handle)
{
    return dynamic_cast<PCDataDefault*>(GetPCData(handle));
}

PCDataBase* GetPreparedPCData(PCDataHandle& handle, Progress& progress, bool orient, std::size_t k,
                              bool plainPlaneFit)
{
    const ProgressTicker completion(progress, 1);
    PCDataBase* data = GetPCData(handle);
    auto* inMemory = dynamic_cast<PCDataDefault*>(data);
    if (inMemory == nullptr) return data;
    const bool isReady = inMemory->isPrepared() && (inMemory->isNormalOriented() || !orient);
    if (isReady || inMemory->prepare(progress, orient, k, plainPlaneFit) == ErrorCode::Success)
        return inMemory;
    return nullptr;
}

}  // namespace Norvane::Ko
