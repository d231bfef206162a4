#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "norvane/Algorithm/lidar/FilledCells.h"
#include "norvane/api/PointData.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The squares of a raster over the ground plan that hold points, row by row. The raster starts at the
/// smallest x and y of the points.
class PlanCells {
public:
    using Cell = FilledCells::Cell;

    /// Takes those `points` of the records that are numbers.
    PlanCells(std::span<const PCPoint> records, std::span<const std::uint32_t> points, double side);

    /// Their points are places in the records.
    const std::vector<Cell>& cells() const { return filled_.cells(); }
    /// All points, cell by cell.
    std::span<const std::uint32_t> points() const { return filled_.points(); }
    double side() const { return side_; }
    /// Where a row and a column start, at the height `z`.
    RyGePoint3d corner(double row, double column, double z) const
    {
        return {column * side_ + origin_.x, row * side_ + origin_.y, z};
    }

private:
    double side_;
    RyGePoint2d origin_;
    FilledCells filled_;
};

/// The positions of `points` as seen from above, to find neighbours in the plan.
std::vector<RyGePoint3d> PlanPositions(std::span<const PCPoint> records,
                                       std::span<const std::uint32_t> points);

}  // namespace Norvane::Ko::detail
