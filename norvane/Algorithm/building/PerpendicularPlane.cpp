/*
 * Grows a plane from a picked point and a normal, then returns it as a plane or passes its points
 * on to the search for a facade. Both entry points rely on GrowPlane, which cuts a slab out of the
 * cloud, puts its points behind a temporary handle and extends the plane among these. GrownPlane
 * carries the plane and the point spacing from there to the closing step.
 */
#include "norvane/Algorithm/plane/AutoPlaneDetectHandle.h"
#include "norvane/Algorithm/plane/PlaneBoundary.h"
#include "norvane/api/Buildings.h"
#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

ExtendPerpendicularPlaneOption defaultExtendPerpendicularPlaneOption(Point3d point, Vector3d normal,
                                                                     double distance)
{
    ExtendPerpendicularPlaneOption option;
    option.plane.useAbsoluteDistance = true;
    option.plane.absoluteDistance = distance;
    option.plane.filterSmallPlanes = false;
    // ExtendPerpendicularPlane skips its boundary step while this is off, so callers who want a
    // boundary must turn it on.
    option.plane.computeBoundary = false;
    option.plane.secondBoundaryFlag = true;
    option.slice.point = point;
    option.slice.normal = normal;
    return option;
}

namespace {

struct GrownPlane {
    PlaneInfo plane;
    /// Mean distance between neighbouring points around it.
    double spacing = 0.0;
};

/// Grows the plane among the points of the slab alone.
ErrorCode GrowPlane(PCDataHandle& handle, const ExtendPerpendicularPlaneOption& option, GrownPlane& grown,
                    RequestFrame& frame)
{
    PointsFromSlicePlaneResult slab;
    ErrorCode code = GetPointsFromSlicePlane(handle, option.slice, slab, nullptr);
    if (code != ErrorCode::Success) return code;
    frame.progress().setProgress(0.3);

    // The handle ends with this function while the callers go on reading `grown`, so nothing in
    // there may refer to its data.
    PCDataHandle points;
    const ScopeDataHandle owner(points);
    code = PCDataFactory::getFactory().initializePCData(points, slab.points, false, nullptr);
    if (code != ErrorCode::Success) return code;
    PCDataBase* data = frame.prepare(points, 0.3);
    if (data == nullptr) return frame.codeWithoutData();
    // Taken over the whole slab before any plane is known; the boundary step needs it later.
    grown.spacing = MeanSpacing(*data, SpacingBy::ten);

    const RyGePoint3d pick = ToRyGePoint3d(option.slice.point);
    // Starts from an empty plane each time, so the second run replaces the first, even when it
    // fails.
    const auto extend = [&](const RyGePoint3d& p, const RyGeVector3d& normal, bool useNormals) {
        grown.plane = {};
        Progress growing(frame.progress(), 0.15);
        return AutoPlaneDetectHandle::ExtendOnePlane(*data, option.plane, p, normal, useNormals, grown.plane,
                                                     growing);
    };
    code = extend(pick, ToRyGeVector3d(option.slice.normal).normalized(), true);
    // An empty plane leaves with Success, so callers can't take that code to mean that points were
    // found.
    if (code != ErrorCode::Success || grown.plane.points.empty()) return code;
    // Beside an opening, normals are those of neither face. Once the plane is known, they aren't needed.
    const auto [centre, normal] = std::pair(grown.plane.centre, grown.plane.normal);
    // Starts at the foot of the pick on the plane found first. With the centre at the origin,
    // normal (0, 0, 1) and pick (2, 3, 0.5), the offset is 0.5 and the start (2, 3, 0).
    return extend(pick - (pick - centre).dotProduct(normal) * normal, normal, false);
}

}  // namespace

ErrorCode ExtendPerpendicularPlane(PCDataHandle& handle, const ExtendPerpendicularPlaneOption& option,
                                   ExtendPerpendicularPlaneResult& result, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Extend perpendicular plane");
    GrownPlane grown;
    ErrorCode code = GrowPlane(handle, option, grown, frame);
    if (code == ErrorCode::Success && option.plane.computeBoundary)
        code = ExtractPlaneBoundaryByMethod(grown.plane, grown.spacing, option.plane.boundaryMode);
    // Written on success alone; after a failure the caller's result is as it was.
    if (code == ErrorCode::Success) result = PlaneInfoToPlane(grown.plane);
    return code;
}

ErrorCode ExtendPerpendicularPlaneWithFacade(PCDataHandle& handle,
                                             const ExtendPerpendicularPlaneOption& option,
                                             HoleInfoResult& result, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Extend perpendicular plane");
    GrownPlane grown;
    const ErrorCode code = GrowPlane(handle, option, grown, frame);
    if (code != ErrorCode::Success) return code;

    // Without points the wall has no data, and no facade is found.
    const PlaneInfo& plane = grown.plane;
    PCDataHandle wall;
    const ScopeDataHandle owner(wall);
    PCDataFactory::getFactory().initializePCData(wall, ToPoint3dVector(plane.points), false, nullptr);
    // The fitted normal and centre set the frame, not the picked point and the normal from the
    // options.
    const ExtractFacadeOption facade = {
        .cellFactor = 4.0, .normal = ToVector3d(plane.normal), .origin = ToPoint3d(plane.centre)};
    return ExtractFacade(wall, facade, result, callback);
}

}  // namespace Norvane::Ko
