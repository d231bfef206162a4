/*
 * Fills the host's record from a plane, and a plane's centre and normal from a fit.
 */
#include "norvane/Algorithm/plane/PlaneInfo.h"

#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/fitting/PlaneFit.h"

namespace Norvane::Ko {

using namespace detail;

Plane PlaneInfoToPlane(const PlaneInfo& info)
{
    Plane plane;
    plane.centre = ToPoint3d(info.centre);
    plane.normal = ToVector3d(info.normal);
    plane.boundaryPoints = ToPoint3dVector(info.boundaryPoints);
    // Without a frame, the record keeps the transform it was made with.
    if (info.frame) info.frame->writeTransform(plane.frame);
    for (const std::unique_ptr<PrimitiveCurve>& curve : info.curves)
        plane.curves.push_back(curve->Record());
    plane.closed = info.closed ? 1 : 0;
    plane.points = ToPoint3dVector(info.points);
    return plane;
}

// `points` needn't be the plane's own, which stay as they are.
void FitPlaneInfo(PlaneInfo& info, const std::vector<RyGePoint3d>& points)
{
    PlaneFitRecord fit;
    FitPlaneToPoints(fit, points, points.size());
    info.centre = fit.centre;
    info.normal = fit.normal;
}

}  // namespace Norvane::Ko
