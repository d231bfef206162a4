#pragma once

#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

namespace Norvane::Ko::detail {

/// Positive on the side to which the normal points.
inline double SignedDistanceToPlane(const RyGeImpPlanarEnt& plane, const RyGePoint3d& point)
{
    return (point - plane.origin()).dotProduct(PlaneNormal(plane));
}

/// The closest point of the plane without its bounds.
inline RyGePoint3d FootOnPlane(const RyGeImpPlanarEnt& plane, const RyGePoint3d& point)
{
    return point - SignedDistanceToPlane(plane, point) * PlaneNormal(plane);
}

/// Whether the point lies in the plane, whatever its bounds.
inline bool IsInPlane(const RyGeImpPlanarEnt& plane, const RyGePoint3d& point,
                      const RyGeTol& tol = RyGeDefaultTol)
{
    return std::abs(SignedDistanceToPlane(plane, point)) <= TolNear(plane.origin(), point, tol).pointTol;
}

bool LineParallelToPlane(const RyGeImpPlanarEnt& plane, const RyGeImpLinearEnt3d& line,
                         const RyGeTol& tol = RyGeDefaultTol);

/// `point` receives the crossing of the two without their bounds. True when it lies within both; false, with
/// `point` untouched, when they are parallel.
bool IntersectPlaneLine(const RyGeImpPlanarEnt& plane, const RyGeImpLinearEnt3d& line, RyGePoint3d& point,
                        const RyGeTol& tol = RyGeDefaultTol);

/// Sets `line` to what the planes share within their bounds: a line, a segment or a ray. A line runs in the
/// direction normal of `a` x normal of `b`, which has unit length, from the point closest to the origin of
/// `a`. False, with `line` untouched, when they share no more than a point.
bool IntersectPlanes(const RyGeImpPlanarEnt& a, const RyGeImpPlanarEnt& b, RyGeImpLinearEnt3d& line,
                     const RyGeTol& tol = RyGeDefaultTol);

/// Whether the two lie in one plane. Bounds and the sense of the normals don't count.
bool ArePlanesCoplanar(const RyGeImpPlanarEnt& a, const RyGeImpPlanarEnt& b,
                       const RyGeTol& tol = RyGeDefaultTol);

}  // namespace Norvane::Ko::detail
