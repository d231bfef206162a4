#pragma once

#include <cmath>
#include <cstdint>
#include <span>
#include <tuple>
#include <vector>

#include "norvane/api/PointData.h"
#include "norvane/core/grids/FilledCells.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Of points at the same height, too, one always is the lower one, so that their order doesn't matter.
inline bool IsLower(const Point3d& a, const Point3d& b)
{
    return std::tie(a.z, a.y, a.x) < std::tie(b.z, b.y, b.x);
}

/// The faces of quarries rise by so much a metre. All other ground is less steep.
inline constexpr double steepestGround = 4.0;

/// Whether no slope leads from a point of the ground up to another one: that is on a wall, a car or a stem.
inline bool IsWallBetween(const Point3d& low, const Point3d& high)
{
    constexpr double roughness = 0.2;
    const double rise = high.z - low.z - roughness;
    return rise > 0.0 && rise > steepestGround * std::hypot(high.x - low.x, high.y - low.y);
}

/// Squares over those `points` of the records that are numbers, from their smallest x and y on. The points of
/// the squares are places in the records.
FilledCells LayPlanCells(std::span<const PCPoint> records, std::span<const std::uint32_t> points,
                         double side);

/// The positions of `points` as seen from above, to find neighbours in the plan.
std::vector<RyGePoint3d> PlanPositions(std::span<const PCPoint> records,
                                       std::span<const std::uint32_t> points);

}  // namespace Norvane::Ko::detail
