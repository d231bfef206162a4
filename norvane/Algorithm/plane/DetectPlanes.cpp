/*
 * Finds planes in a point cloud and derives a main coordinate frame from them. DetectPlanes()
 * translates its option for the detector, lets AutoPlaneDetectHandle find the planes, filters them
 * by direction, adds boundaries and converts what remains for the caller. EstimatePrincipalAxis()
 * builds on it: two planes that meet steeply enough give three perpendicular axes.
 */
#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/plane/AutoPlaneDetectHandle.h"

#include "norvane/Algorithm/plane/PlaneBoundary.h"
#include "norvane/Algorithm/plane/ScanHits.h"
#include "norvane/Algorithm/plane/TangentPlane.h"
#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

AutoPlaneOption defaultAutoPlaneOption()
{
    return {};
}

AutoPlaneOption defaultAutoPlanePreciseOption()
{
    AutoPlaneOption option;
    option.angleTolerance = 30.0;
    option.minVoxelPoints = 30;
    option.computeBoundary = false;
    return option;
}

PlaneDetectOption defaultPlaneDetectOption(Vector3d direction, double distance)
{
    PlaneDetectOption option;
    option.direction = direction;
    option.absoluteDistance = distance;
    return option;
}

namespace {

// Carries over what the detector needs. Direction and boundary settings stay behind, because
// DetectPlanes() applies these itself after detection.
AutoPlaneOption DetectionOption(const PlaneDetectOption& option)
{
    AutoPlaneOption detection;
    detection.angleTolerance = option.angleTolerance;
    detection.distanceFactor = option.distanceFactor;
    detection.useAbsoluteDistance = option.useAbsoluteDistance;
    detection.absoluteDistance = option.absoluteDistance;
    detection.filterSmallPlanes = option.filterSmallPlanes;
    detection.minPlaneSizePercent = option.minPlaneSizePercent;
    return detection;
}

}  // namespace

ErrorCode DetectPlanes(PCDataHandle& handle, const PlaneDetectOption& option, PlaneResult& result,
                       std::vector<PlaneEdge>&, IProgressCallback* callback)
{
    // About 5 degrees off perpendicular.
    constexpr RyGeTol alongDirection = {0.087, 0.087};
    const double detectionShare = option.computeBoundary ? 0.3 : 1.0;
    RequestFrame frame(callback, "Automatically extract planes");
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr) return ErrorCode::InvalidInput;
    std::vector<PlaneInfo> planes;
    Progress stage(frame.progress(), detectionShare);
    const ErrorCode code =
        AutoPlaneDetectHandle::DetectAll(*data, DetectionOption(option), false, planes, stage);
    if (code != ErrorCode::Success) return code;

    if (option.useDirection) {
        const RyGeVector3d direction = ToRyGeVector3d(option.direction);
        // Keeps planes that run along the direction, as their normals are perpendicular to it:
        // with (0, 0, 1) walls stay and floors go.
        std::erase_if(planes, [&](const PlaneInfo& plane) {
            return !plane.normal.isPerpendicularWithin(direction, alongDirection);
        });
    }
    // Also reached when the filter drops the last plane. Success thus means at least one plane,
    // which EstimatePrincipalAxis() relies on when it takes the front one.
    if (planes.empty()) return ErrorCode::Failed;
    if (option.computeBoundary) {
        frame.progress().createSubProgress(1.0 - detectionShare, stage);
        // Only cancelling ends the request here; after another code the planes are still handed
        // out.
        if (ExtractPlaneBoundaries(planes, MeanSpacing(*data, SpacingBy::six), option.boundaryMode, stage) ==
            ErrorCode::Cancelled)
            return ErrorCode::Cancelled;
    }
    std::transform(planes.begin(), planes.end(), std::back_inserter(result.planes), PlaneInfoToPlane);
    return ErrorCode::Success;
}

ErrorCode EstimatePrincipalAxis(PCDataHandle& handle, PrincipalAxisResult& result,
                                IProgressCallback* callback)
{
    constexpr double steepest = 0.5;  // cosine between the normals of planes that meet at 60 degrees
    PlaneDetectOption option;
    option.useAbsoluteDistance = false;
    option.angleTolerance = 5.0;
    option.filterSmallPlanes = true;
    option.minPlaneSizePercent = 0.0001;
    option.useDirection = false;
    PlaneResult found;
    std::vector<PlaneEdge> edges;
    const ErrorCode code = DetectPlanes(handle, option, found, edges, callback);
    if (code != ErrorCode::Success) return code == ErrorCode::Cancelled ? code : ErrorCode::Failed;

    const RyGeVector3d main = ToRyGeVector3d(found.planes.front().normal);
    // Takes the first plane whose normal is 60 to 120 degrees from the main one: 45 degrees gives
    // 0.71 and is passed over, 80 gives 0.17 and is taken. Nearly parallel normals would leave the
    // cross product below without a clear direction.
    const auto crossing = std::find_if(found.planes.begin(), found.planes.end(), [&](const Plane& plane) {
        return std::abs(ToRyGeVector3d(plane.normal).dotProduct(main)) <= steepest;
    });
    if (crossing == found.planes.end()) return ErrorCode::Failed;

    const std::vector<RyGePoint3d> points = HitsOf(*GetPCData(handle));
    RyGePoint3d centre;
    TangentPlane::CalculateCenter(points, centre);
    // With main (0, 0, 1) and a crossing normal (1, 0, 0), first is (0, -1, 0), along the line
    // where the planes meet, and second is (1, 0, 0). First, second and main form a right-handed
    // frame.
    const RyGeVector3d first = ToRyGeVector3d(crossing->normal).crossProduct(main).normalized();
    result.firstAxis = ToVector3d(first);
    result.secondAxis = ToVector3d(main.crossProduct(first).normalized());
    result.thirdAxis = ToVector3d(main);
    result.centre = ToPoint3d(centre);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
