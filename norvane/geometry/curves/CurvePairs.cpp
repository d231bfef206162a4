/*
 * Finds a plane that holds two curves and drops point pairs that lie beyond the bounds of their
 * curves. The search takes the special cases first: two 2d curves, two lines, a line beside a
 * planar curve. Only then are the planes of two planar curves compared, and when these differ by a
 * small tilt, points sampled from both curves decide. The same sampling tests a plane whose normal
 * is given beforehand.
 */
#include "norvane/geometry/curves/CurvePairs.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/kernel/BBox.h"
#include "norvane/geometry/kernel/PointSetStatistics.h"
#include "norvane/geometry/lines/LinearEntityPairs.h"
#include "norvane/geometry/planes/PlaneIntersections.h"

namespace Norvane::Ko::detail {

namespace {

bool CommonPlaneOfLines(const RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b, RyGeImpPlanarEnt& plane,
                        const RyGeTol& tol)
{
    const RyGeVector3d directionA = a.direction().normalized(), directionB = b.direction().normalized();
    const RyGeVector3d between = b.origin() - a.origin();
    RyGeVector3d normal = directionA.crossProduct(directionB);
    // The cross product of unit vectors has the sine of their angle as its length, so a short one
    // means parallel lines and gives no usable normal.
    if (normal.length() >= tol.pointTol) {
        const double within = TolNear(a.origin(), b.origin(), tol).pointTol;
        // Lines that cross have no offset along the common normal; skew ones do. Written as a
        // negated comparison, this also turns down NaN.
        if (!(std::abs(between.dotProduct(normal)) < within)) return false;
    } else if (between.length() < tol.pointTol || between.isParallelWithin(directionA)) {
        // Both lines are one, so many planes hold them and any perpendicular will do.
        normal = directionA.perpendicularVector();
    } else {
        normal = between.crossProduct(directionA);
    }
    SetPlaneOriginNormal(plane, a.origin(), normal);
    return true;
}

/// Adds the ends of all stretches and some places between them.
void AppendPlacesOf(const RyGeImpCurve3d& curve, RyArray<RyGePoint3d>& points)
{
    // A joint is added once, as the end of its stretch: ends 0, 2, 3 give 0, 0.5, 1, 1.5, 2, 2.25
    // and so on up to 3.
    constexpr int steps = 4;
    // Only lines are unbounded.
    const std::vector<double> ends =
        curve.getInterval().isBounded() ? curve.getStretches() : std::vector{0.0, 1.0};
    points.append(curve.evalPoint(ends.front()));
    for (std::size_t i = 1; i < ends.size(); ++i) {
        for (int k = 1; k <= steps; ++k)
            points.append(curve.evalPoint(std::lerp(ends[i - 1], ends[i], double(k) / steps)));
    }
}

}  // namespace

bool HaveRoundedPlane(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, RyGeImpPlanarEnt& plane)
{
    RyArray<RyGePoint3d> points;
    AppendPlacesOf(a, points);
    AppendPlacesOf(b, points);
    // With a point tolerance of zero to start from, only what TolNear adds for coordinates of this
    // size is allowed.
    const BBox box = BoxOfPoints(points, points.logicalLength());
    return IsPointSetPlanar(points, plane, TolNear(box.minimum, box.maximum, {.pointTol = 0.0}).pointTol);
}

bool HavePlaneWithNormal(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, const RyGeVector3d& normal,
                         RyGeImpPlanarEnt& plane, const RyGeTol& tol)
{
    if (normal.isEqualTo(RyGeZeroVector3d)) return false;
    RyArray<RyGePoint3d> points;
    AppendPlacesOf(a, points);
    AppendPlacesOf(b, points);
    // The plane is set before the test, so it has changed even when the answer is false.
    SetPlaneOriginNormal(plane, points[0], normal);
    return std::all_of(points.begin(), points.end(),
                       [&](const RyGePoint3d& p) { return IsInPlane(plane, p, tol); });
}

bool CommonPlaneOfCurves(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, RyGeImpPlanarEnt& plane,
                         const RyGeTol& tol)
{
    if (a.is2d() && b.is2d()) {
        SetPlaneOriginNormal(plane, RyGeOrigin3d, {0.0, 0.0, 1.0});
        return true;
    }
    // A line lies in many planes, so it cannot name one: the other curve gives the plane and the
    // line is only checked against it.
    RyGeImpLinearEnt3d lineA, lineB;
    const bool isLinearA = a.isLinear(lineA, tol), isLinearB = b.isLinear(lineB, tol);
    if (isLinearA && isLinearB) return CommonPlaneOfLines(lineA, lineB, plane, tol);
    if (isLinearA) return b.isPlanar(plane, tol) && RyGeLinearEntIsOnPlane(lineA, plane, tol);
    if (isLinearB) return a.isPlanar(plane, tol) && RyGeLinearEntIsOnPlane(lineB, plane, tol);
    RyGeImpPlanarEnt planeB;
    if (!a.isPlanar(plane, tol) || !b.isPlanar(planeB, tol)) return false;
    if (ArePlanesCoplanar(plane, planeB, tol)) return true;
    // Planes tilted further than this are not put down to rounding, and the points are not
    // sampled.
    constexpr RyGeTol mostTilt = {.vectorTol = 0.1};
    return PlaneNormal(plane).isParallelWithin(PlaneNormal(planeB), mostTilt) &&
           HaveRoundedPlane(a, b, plane);
}

RyGeVector3d NormalOfCurves(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, const RyGeVector3d& normal,
                            const RyGeTol& tol)
{
    RyGeImpPlanarEnt plane;
    const bool isGiven = !normal.isEqualTo(RyGeZeroVector3d);
    // A given normal goes back unchecked.
    return !isGiven && CommonPlaneOfCurves(a, b, plane, tol) ? PlaneNormal(plane) : normal;
}

void KeepPointsOnBothCurves(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, std::vector<PointPair>& pairs,
                            const RyGeTol& tol)
{
    std::erase_if(pairs, [&](const PointPair& pair) {
        return !a.isOnWithinBounds(pair.onThis, tol) || !b.isOnWithinBounds(pair.onOther, tol);
    });
}

}  // namespace Norvane::Ko::detail
