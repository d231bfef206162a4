#include "norvane/Algorithm/PrimitiveShape/AutoCylinderDetectHandle.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderExtraction.h"
#include "norvane/Algorithm/PrimitiveShape/ShapeResults.h"
#include "norvane/api/Shapes.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/fitting/ArcRange.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

CylindersExtractOption defaultCylinderExtractOption()
{
    return {};
}

AutoCylinderOption defaultAutoCylinderOption()
{
    return {};
}

ErrorCode ExtractCylinder_Multiple(PCDataHandle& handle, const CylindersExtractOption& option,
                                   Cylinder& result, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Extracting cylinder");
    PCDataBase* data = frame.prepare(handle, 0.5);
    if (data == nullptr || option.numOfInstance != 1) return ErrorCode::Failed;
    if (frame.isCancelled()) return ErrorCode::Cancelled;

    const PointRegion region = {ToRyGePoint3dVector(data->getPoints()),
                                ToRyGeVector3dVector(data->getNormals())};
    CylinderExtraction extraction;
    extraction.circleFittingType = option.circleFittingType;
    Progress progress;
    frame.progress().createSubProgress(0.45, progress);
    const ErrorCode code = extraction.Extract(region, progress);
    if (code != ErrorCode::Success) return code;

    PrimitiveShapesNS::Cylinder& cylinder = extraction.cylinders.front();
    if (option.computeExtent) {
        const auto range = EstimateCylinderArcRange(region.points, {cylinder.azimuth, cylinder.polarAngle});
        if (!range) return ErrorCode::Failed;
        cylinder.startAngle = range->start;
        cylinder.endAngle = range->end;
    }
    result = ToResult(cylinder);
    return ErrorCode::Success;
}

ErrorCode DetectCylinders(PCDataHandle& handle, const AutoCylinderOption& option, CylinderResult& result,
                          IProgressCallback* callback)
{
    constexpr std::size_t fewestPoints = 10;
    RequestFrame frame(callback, "Cylinder Detection");
    PCDataBase* data = frame.prepare(handle, 0.5);
    if (data == nullptr || data->size() < fewestPoints) return ErrorCode::InvalidInput;

    Progress detection;
    frame.progress().createSubProgress(0.5, detection);
    std::vector<CylinderCandidate> found;
    const ErrorCode code = DetectAllCylinders(*data, option, found, detection);
    if (code != ErrorCode::Success) return code;
    for (const CylinderCandidate& candidate : found) {
        Cylinder& cylinder = result.cylinders.emplace_back(ToResult(candidate.shape));
        cylinder.points = ToPoint3dVector(candidate.points);
    }
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
