#pragma once

#include <array>
#include <optional>

#include "norvane/geometry/kernel/RyArray.h"
#include "norvane/geometry/kernel/Vectors.h"

class RyGeImpLinearEnt3d;
class RyGeImpPlanarEnt;

namespace Norvane::Ko::detail {

/// The origin when there are no points.
RyGePoint3d PointSetCentroid(const RyArray<RyGePoint3d>& points);

/// The perpendicular directions in which points extend most, least and between, in no special order.
struct PrincipalAxes {
    RyGePoint3d centroid;
    std::array<RyGeVector3d, 3> axes;  // of unit length
    std::array<double, 3> spreads;     // sum of the squared distances from the centroid along each axis
};

/// Nothing when a point is not finite.
std::optional<PrincipalAxes> PrincipalAxesOf(const RyArray<RyGePoint3d>& points);

/// Sets `line` to the unbounded line that fits best. True when every point lies within `tol` of it.
bool FitLineToPoints(const RyArray<RyGePoint3d>& points, RyGeImpLinearEnt3d& line, double tol);

/// Sets `plane` to the unbounded plane that fits best. True when every point lies within `tol` of it.
bool IsPointSetPlanar(const RyArray<RyGePoint3d>& points, RyGeImpPlanarEnt& plane, double tol);
/// The same for points that were multiplied by their weights.
bool IsWeightedPointSetPlanar(const RyArray<RyGePoint3d>& weightedPoints, const RyArray<double>& weights,
                              RyGeImpPlanarEnt& plane, double tol);

}  // namespace Norvane::Ko::detail
