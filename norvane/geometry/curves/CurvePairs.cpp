#include "norvane/geometry/curves/CurvePairs.h"

#include <cmath>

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
    if (normal.length() >= tol.pointTol) {
        const double within = TolNear(a.origin(), b.origin(), tol).pointTol;
        if (!(std::abs(between.dotProduct(normal)) < within)) return false;
    } else if (between.length() < tol.pointTol || between.isParallelWithin(directionA)) {
        normal = directionA.perpendicularVector();
    } else {
        normal = between.crossProduct(directionA);
    }
    SetPlaneOriginNormal(plane, a.origin(), normal);
    return true;
}

}  // namespace

bool CommonPlaneOfCurves(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, RyGeImpPlanarEnt& plane,
                         const RyGeTol& tol)
{
    if (a.is2d() && b.is2d()) {
        SetPlaneOriginNormal(plane, RyGeOrigin3d, {0.0, 0.0, 1.0});
        return true;
    }
    RyGeImpLinearEnt3d lineA, lineB;
    const bool isLinearA = a.isLinear(lineA, tol), isLinearB = b.isLinear(lineB, tol);
    if (isLinearA && isLinearB) return CommonPlaneOfLines(lineA, lineB, plane, tol);
    if (isLinearA) return b.isPlanar(plane, tol) && RyGeLinearEntIsOnPlane(lineA, plane, tol);
    if (isLinearB) return a.isPlanar(plane, tol) && RyGeLinearEntIsOnPlane(lineB, plane, tol);
    RyGeImpPlanarEnt planeB;
    return a.isPlanar(plane, tol) && b.isPlanar(planeB, tol) && ArePlanesCoplanar(plane, planeB, tol);
}

RyGeVector3d NormalOfCurves(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, const RyGeVector3d& normal,
                            const RyGeTol& tol)
{
    RyGeImpPlanarEnt plane;
    const bool isGiven = !normal.isEqualTo(RyGeZeroVector3d);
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
