/*
 * Finds the main plane of a cloud across a given direction, together with its outline. Of all
 * detected planes, the first that faces the direction is moved into the result and takes in the
 * points of its continuations, while its centre and normal stay as detected. These points then
 * become a cloud of their own, whose outline is traced with the same direction as up. The result
 * is filled step by step, so after a failed outline it already holds the plane.
 */
#include <algorithm>
#include <cmath>
#include <iterator>

#include "norvane/api/Buildings.h"
#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// Adds the points of planes that continue `plane` but for a step of at most `distance`. Scans taken from
/// several places and put together have such steps: a ceiling then comes in as many planes.
void JoinContinuations(const std::vector<Plane>& planes, double distance, Plane& plane)
{
    constexpr double nearlyParallel = 0.9994;  // 2 degrees
    const RyGePoint3d centre = ToRyGePoint3d(plane.centre);
    const RyGeVector3d normal = ToRyGeVector3d(plane.normal);
    for (const Plane& other : planes) {
        // Normals may point either way. Only the offset along the normal counts: with a distance
        // of 0.05, a piece 0.03 higher joins even if it lies 4 to the side.
        if (std::abs(ToRyGeVector3d(other.normal).dotProduct(normal)) > nearlyParallel &&
            std::abs((ToRyGePoint3d(other.centre) - centre).dotProduct(normal)) <= distance)
            plane.points.insert(plane.points.end(), other.points.begin(), other.points.end());
    }
}

/// The largest plane across the direction. `Failed` when there is none.
ErrorCode FindPlaneAcross(PCDataHandle& handle, const PlaneOption& option, const Vector3d& direction,
                          Plane& plane, IProgressCallback* callback)
{
    constexpr double smallestCosine = 0.984;
    PlaneDetectOption detection;
    detection.useAbsoluteDistance = false;
    detection.angleTolerance = option.angleTolerance;
    detection.distanceFactor = option.distanceFactor;
    detection.useDirection = false;
    PlaneResult found;
    std::vector<PlaneEdge> edges;
    // Other errors aren't told apart: without a suitable plane, they end as Failed below.
    if (DetectPlanes(handle, detection, found, edges, callback) == ErrorCode::Cancelled)
        return ErrorCode::Cancelled;

    const RyGeVector3d across = ToRyGeVector3d(direction);
    // The first match wins, so the largest plane comes out only if the planes are listed by size.
    // The limit means some 10 degrees for a direction of length 1.
    const auto main = std::ranges::find_if(found.planes, [&](const Plane& candidate) {
        return std::abs(ToRyGeVector3d(candidate.normal).dotProduct(across)) > smallestCosine;
    });
    if (main == found.planes.end()) return ErrorCode::Failed;
    plane = std::move(*main);
    // The plane has to leave the list before the others are joined, or its emptied remainder would
    // be compared with itself.
    found.planes.erase(main);
    JoinContinuations(found.planes, option.distanceFactor * MeanSpacing(*GetPCData(handle), SpacingBy::ten),
                      plane);
    return ErrorCode::Success;
}

}  // namespace

ErrorCode ExtractMainPlane(PCDataHandle& handle, const PlaneOption& option, const Vector3d& direction,
                           MainPlaneExtractResult& result, IProgressCallback* callback)
{
    const RequestFrame frame(callback, "Extracting ");
    ErrorCode code = FindPlaneAcross(handle, option, direction, result, callback);
    if (code != ErrorCode::Success) return code;

    PCDataHandle points;
    const ScopeDataHandle owner(points);
    code = PCDataFactory::getFactory().initializePCData(points, result.points, false, nullptr);
    if (code != ErrorCode::Success) return code;
    OutlineResult outline;
    code =
        GenerateOutline(points, {.upDirection = direction, .regularizationTolerance = option.angleTolerance},
                        outline, callback);
    if (code != ErrorCode::Success) return code;
    // These are the corners of the closed polygon, not the boundary points of the outline.
    result.boundaryPoints = std::move(outline.outlinePoints);
    std::ranges::copy(outline.toWorld, result.frame);
    // Curves are appended to those already in the result. They are flat and need the frame to be
    // placed in the world.
    std::ranges::move(outline.outlineCurves, std::back_inserter(result.curves));
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
