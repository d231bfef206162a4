#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "norvane/api/PointData.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The squares of a raster over the ground plan that hold points, row by row. However far a point lies
/// outside, it costs no more than its own square. The raster starts at the smallest x and y of the points.
class PlanCells {
public:
    struct Cell {
        /// Whole numbers, maybe beyond the range of integers.
        double row = 0.0, column = 0.0;
        /// Places of points in the records, in increasing order.
        std::span<const std::uint32_t> points;
    };

    /// Takes those `points` of the records that are numbers.
    PlanCells(std::span<const PCPoint> records, std::span<const std::uint32_t> points, double side);
    PlanCells(const PlanCells&) = delete;
    PlanCells& operator=(const PlanCells&) = delete;

    const std::vector<Cell>& cells() const { return cells_; }
    /// All points, cell by cell.
    std::span<const std::uint32_t> points() const { return points_; }
    /// Where a row and a column start, at the height `z`.
    RyGePoint3d corner(double row, double column, double z) const
    {
        return {column * side_ + origin_.x, row * side_ + origin_.y, z};
    }

private:
    double side_;
    RyGePoint2d origin_;
    std::vector<std::uint32_t> points_;
    std::vector<Cell> cells_;
};

/// The positions of `points` as seen from above, to find neighbours in the plan.
std::vector<RyGePoint3d> PlanPositions(std::span<const PCPoint> records,
                                       std::span<const std::uint32_t> points);

}  // namespace Norvane::Ko::detail
