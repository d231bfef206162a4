/*
 * Intersects planes with lines and with each other, and compares planes for lying in one another.
 * Crossings are first computed without bounds, from signed distances along the unit normal, and
 * then checked or clipped against the bounds. The intersection of two planes starts as an endless
 * line that the u and v ranges of both cut down in turn.
 */
#include "norvane/geometry/planes/PlaneIntersections.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/lines/LineClipping.h"
#include "norvane/geometry/lines/LinearEntityPairs.h"

RyGePoint3d RyGePoint3d::projectAlong(const RyGeImpPlanarEnt& plane, const RyGeVector3d& direction) const
{
    using namespace Norvane::Ko::detail;
    // The length of `direction` cancels out. From (0, 0, 4) along (1, 0, 2) to z = 0: 4 / 2 = 2
    // steps back give (-2, 0, 0). The direction must not run along the plane, or the divisor is
    // zero.
    return *this - SignedDistanceToPlane(plane, *this) / PlaneNormal(plane).dotProduct(direction) * direction;
}

namespace Norvane::Ko::detail {

bool LineParallelToPlane(const RyGeImpPlanarEnt& plane, const RyGeImpLinearEnt3d& line, const RyGeTol& tol)
{
    return PlaneNormal(plane).isPerpendicularWithin(line.direction(), TolOfDirection(line, tol));
}

bool IntersectPlaneLine(const RyGeImpPlanarEnt& plane, const RyGeImpLinearEnt3d& line, RyGePoint3d& point,
                        const RyGeTol& tol)
{
    const double t =
        -SignedDistanceToPlane(plane, line.origin()) / PlaneNormal(plane).dotProduct(line.direction());
    // A parallel line divides by zero, which gives infinity, or NaN when it lies in the plane.
    // Leaving here keeps `point` untouched.
    if (!std::isfinite(t)) return false;
    point = line.evalPoint(t);
    return line.isOnAtParam(t, tol) && plane.isWithinBounds(point, tol);
}

namespace {

/// Cuts the line down to the parameters u (or v) that `range` allows. `axis` is the axis of that parameter
/// and `edge` the one along which it stays the same.
void KeepWithin(LineClipping& line, const RyGeInterval& range, const RyGeImpPlanarEnt& plane,
                const RyGeVector3d& axis, const RyGeVector3d& edge, double tol)
{
    if (!range.boundedBelow && !range.boundedAbove) return;
    RyGeVector3d across = PlaneNormal(plane).crossProduct(edge).normalized();
    // Otherwise `unit` would be negative and swap the order of low and high.
    if (across.dotProduct(axis) < 0.0) across = -across;
    // Distance across the strip for one step of the parameter. The axes can be oblique: for axis
    // (3, 4, 0) and edge (1, 0, 0) it is 4, not 5, so the range 0 to 2 becomes 0 to 8.
    const double unit = across.dotProduct(axis);
    const double low = range.boundedBelow ? range.lower * unit : -LineClipping::infinity;
    const double high = range.boundedAbove ? range.upper * unit : LineClipping::infinity;
    line.keepBetween(low, high, plane.origin(), across, tol);
}

}  // namespace

bool IntersectPlanes(const RyGeImpPlanarEnt& a, const RyGeImpPlanarEnt& b, RyGeImpLinearEnt3d& line,
                     const RyGeTol& tol)
{
    const RyGeVector3d direction = PlaneNormal(a).crossProduct(PlaneNormal(b));
    // The length is the sine of the angle between the planes. Written this way, NaN counts as
    // parallel too.
    if (!(direction.length() > tol.vectorTol)) return false;
    LineClipping common;
    common.direction = direction.normalized();
    const RyGeImpLinearEnt3d towardsB(a.origin(), PlaneNormal(a).crossProduct(common.direction), false,
                                      false);
    // This line runs in `a` at right angles to the common one, so it hits that at the point
    // closest to the origin of `a`. The result is ignored because the bounds of `b` don't matter
    // yet.
    IntersectPlaneLine(b, towardsB, common.origin);

    for (const RyGeImpPlanarEnt* plane : {&a, &b}) {
        const auto [u, v] = plane->getUVIntervals();
        KeepWithin(common, u, *plane, plane->uAxis(), plane->vAxis(), tol.pointTol);
        KeepWithin(common, v, *plane, plane->vAxis(), plane->uAxis(), tol.pointTol);
    }
    if (common.isEmpty(tol)) return false;
    common.assignTo(line);
    return true;
}

bool ArePlanesCoplanar(const RyGeImpPlanarEnt& a, const RyGeImpPlanarEnt& b, const RyGeTol& tol)
{
    // Where one of the origins lies far out, the planes are compared at the other one.
    constexpr double farOut = 10000.0;
    const auto extentOf = [](const RyGePoint3d& p) {
        return std::max({std::abs(p.x), std::abs(p.y), std::abs(p.z)});
    };
    const double extentA = extentOf(a.origin()), extentB = extentOf(b.origin());
    // A slight tilt grows with the distance: 0.000001 makes 0.05 at 50000.
    const RyGePoint3d point = extentB > farOut && extentB > extentA ? FootOnPlane(b, a.origin()) : b.origin();
    return IsInPlane(a, point, tol) && PlaneNormal(a).isParallelWithin(PlaneNormal(b), tol);
}

}  // namespace Norvane::Ko::detail
