#include "norvane/Algorithm/plane/AutoPlaneDetectHandle.h"
#include "norvane/Algorithm/plane/PlaneOutline.h"
#include "norvane/api/Buildings.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

ExtendPerpendicularPlaneOption defaultExtendPerpendicularPlaneOption(Point3d point, Vector3d normal,
                                                                     double distance)
{
    ExtendPerpendicularPlaneOption option;
    option.plane.useAbsoluteDistance = true;
    option.plane.absoluteDistance = distance;
    option.plane.filterSmallPlanes = false;
    option.plane.computeBoundary = false;
    option.plane.secondBoundaryFlag = true;
    option.slice.point = point;
    option.slice.normal = normal;
    return option;
}

namespace {

/// Grows the plane among the points of the slab alone.
ErrorCode GrowPlane(PCDataHandle& handle, const ExtendPerpendicularPlaneOption& option, PlaneInfo& plane,
                    detail::RequestFrame& frame)
{
    PointsFromSlicePlaneResult slab;
    ErrorCode code = GetPointsFromSlicePlane(handle, option.slice, slab, nullptr);
    if (code != ErrorCode::Success) return code;
    frame.progress().setProgress(0.3);

    PCDataHandle points;
    const ScopeDataHandle owner(points);
    code = PCDataFactory::getFactory().initializePCData(points, slab.points, false, nullptr);
    if (code != ErrorCode::Success) return code;
    PCDataBase* data = frame.prepare(points, 0.3);
    if (data == nullptr) return ErrorCode::Failed;

    Progress growing;
    frame.progress().createSubProgress(0.3, growing);
    code = AutoPlaneDetectHandle::ExtendOnePlane(*data, option.plane, ToRyGePoint3d(option.slice.point),
                                                 ToRyGeVector3d(option.slice.normal).normalized(), true,
                                                 plane, growing);
    if (code != ErrorCode::Success || !option.plane.computeBoundary) return code;
    return ExtractPlaneBoundaryByMethod(plane, data->getDensity(1000, 10), option.plane.boundaryMode);
}

}  // namespace

ErrorCode ExtendPerpendicularPlane(PCDataHandle& handle, const ExtendPerpendicularPlaneOption& option,
                                   ExtendPerpendicularPlaneResult& result, IProgressCallback* callback)
{
    detail::RequestFrame frame(callback, "Extend perpendicular plane");
    PlaneInfo plane;
    const ErrorCode code = GrowPlane(handle, option, plane, frame);
    if (code == ErrorCode::Success) result = PlaneInfoToPlane(plane);
    return code;
}

}  // namespace Norvane::Ko
