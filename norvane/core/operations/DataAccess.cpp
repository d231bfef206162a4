/*
 * Turns handles into data that operations can work on. A handle's data is first checked for being
 * one of the two known kinds, in memory or streamed; preparation then touches only the kind in
 * memory and passes the other on as it is.
 */
#include "norvane/core/operations/DataAccess.h"

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/outofcore/PCDataStream.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko {

PCDataBase* GetPCData(PCDataHandle& handle)
{
    // A cast of a null pointer gives null, so an empty handle ends up as unknown too.
    const bool isKnown = dynamic_cast<PCDataDefault*>(handle.imp_) != nullptr ||
                         dynamic_cast<PCDataStream*>(handle.imp_) != nullptr;
    return isKnown ? handle.imp_ : nullptr;
}

PCDataDefault* GetInMemoryPCData(PCDataHandle& handle)
{
    return dynamic_cast<PCDataDefault*>(GetPCData(handle));
}

namespace {

/// The data, with `prepare` run on it if it is in memory and needs it; null when that fails.
template <class Prepare>
PCDataBase* PreparedBy(const Prepare& prepare, PCDataHandle& handle, Progress& progress, bool orient)
{
    const ProgressTicker completion(progress, 1);
    PCDataBase* data = GetPCData(handle);
    auto* inMemory = dynamic_cast<PCDataDefault*>(data);
    if (inMemory == nullptr) return data;
    // Oriented normals also serve a caller who didn't ask for orientation, but not the reverse.
    // The neighbour count isn't compared: ready data keeps its index even if another `k` is asked
    // for.
    const bool isReady = inMemory->isPrepared() && (inMemory->isNormalOriented() || !orient);
    return isReady || prepare(*inMemory) == ErrorCode::Success ? inMemory : nullptr;
}

}  // namespace

PCDataBase* GetPreparedPCData(PCDataHandle& handle, Progress& progress, bool orient)
{
    const auto prepare = [&](PCDataDefault& data) { return data.prepare(progress, orient); };
    return PreparedBy(prepare, handle, progress, orient);
}

PCDataBase* GetPreparedPCData(PCDataHandle& handle, Progress& progress, bool orient, std::size_t k,
                              bool plainPlaneFit)
{
    const auto prepare = [&](PCDataDefault& data) {
        return data.prepare(progress, orient, k, plainPlaneFit);
    };
    return PreparedBy(prepare, handle, progress, orient);
}

detail::SurfaceNoise SurfaceNoiseOf(PCDataBase& data)
{
    if (auto* inMemory = dynamic_cast<PCDataDefault*>(&data)) return inMemory->surfaceNoise();
    const auto* onDisk = dynamic_cast<const PCDataStream*>(&data);
    // Data of neither kind gets a default noise instead of an error.
    return onDisk != nullptr ? onDisk->surfaceNoise() : detail::SurfaceNoise();
}

}  // namespace Norvane::Ko
