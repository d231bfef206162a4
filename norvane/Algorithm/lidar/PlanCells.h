#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "norvane/api/PointData.h"
#include "norvane/core/grids/FilledCells.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Squares over those `points` of the records that are numbers, from their smallest x and y on. The points of
/// the squares are places in the records.
FilledCells LayPlanCells(std::span<const PCPoint> records, std::span<const std::uint32_t> points,
                         double side);

/// The positions of `points` as seen from above, to find neighbours in the plan.
std::vector<RyGePoint3d> PlanPositions(std::span<const PCPoint> records,
                                       std::span<const std::uint32_t> points);

}  // namespace Norvane::Ko::detail
