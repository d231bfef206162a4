/*
 * Answers two requests, one for a single cylinder and one for all cylinders in the data. Both let
 * a RequestFrame prepare the handle, stop with an error code when that yields no data, run their
 * search and convert what it found into result types. `result` is written only once the search has
 * succeeded.
 */
#include "norvane/Algorithm/PrimitiveShape/AutoCylinderDetectHandle.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderExtraction.h"
#include "norvane/Algorithm/PrimitiveShape/ShapeResults.h"
#include "norvane/api/Shapes.h"
#include "norvane/core/data/ValueConversions.h"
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
    // Only one instance can be asked for; any other number fails, whatever the data holds.
    if (data == nullptr || option.numOfInstance != 1) return ErrorCode::Failed;
    if (frame.isCancelled()) return ErrorCode::Cancelled;

    const std::vector<RyGePoint3d> points = ToRyGePoint3dVector(data->getPoints());
    CylinderExtraction extraction;
    extraction.SetCircleFittingType(option.circleFittingType);
    Progress progress(frame.progress(), 0.45);
    const ErrorCode code = extraction.Extract(points, ToRyGeVector3dVector(data->getNormals()), progress);
    if (code != ErrorCode::Success) return code;

    PrimitiveShapesNS::Cylinder& cylinder = extraction.cylinders.front();
    // The angles go straight into the extracted cylinder and must be there before ToResult
    // converts it. A failure here discards the whole cylinder and leaves `result` as it was.
    if (option.computeExtent && !extraction.EstimateArcRange(points, cylinder.startAngle, cylinder.endAngle))
    {
        return ErrorCode::Failed;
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

    Progress detection(frame.progress(), 0.5);
    std::vector<CylinderCandidate> found;
    const ErrorCode code = DetectAllCylinders(*data, option, found, detection);
    if (code != ErrorCode::Success) return code;
    // Cylinders are appended, so entries already in `result` stay. An empty list after a
    // successful search still counts as success.
    for (const CylinderCandidate& candidate : found) {
        Cylinder& cylinder = result.cylinders.emplace_back(ToResult(candidate.shape));
        cylinder.points = ToPoint3dVector(candidate.points);
    }
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
