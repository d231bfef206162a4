#pragma once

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

/// Squares over those `points` of the records that are numbers, from their smallest x and y on. The points of
/// the squares are places in the records.
FilledCells LayPlanCells(std::span<const PCPoint> records, std::span<const std::uint32_t> points,
                         double side);

/// The positions of `points` as seen from above, to find neighbours in the plan.
std::vector<RyGePoint3d> PlanPositions(std::span<const PCPoint> records,
                                       std::span<const std::uint32_t> points);

}  // namespace Norvane::Ko::detail
