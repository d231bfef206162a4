#pragma once

#include <span>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/grids/CellLists.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Points of a plane by the square cells that hold them. Columns follow x and rows follow y, from 0 in the
/// lower left corner on. Whatever lies outside of the cells is empty.
class PlanarCells {
public:
    /// Lays cells of a positive size over the points, and `margin` empty ones around them. `Failed` when
    /// there would be more than 100 million of them or 1,000 for each point, and without points.
    ErrorCode build(const std::vector<RyGePoint2d>& points, double cellSize, int margin, Progress& progress);

    int columns() const { return columns_; }
    int rows() const { return rows_; }
    int cellCount() const { return columns_ * rows_; }
    double cellSize() const { return cellSize_; }
    /// Cells are numbered row by row.
    int numberOf(int column, int row) const { return row * columns_ + column; }

    /// The corners of the box around the points.
    const RyGePoint2d& low() const { return low_; }
    const RyGePoint2d& high() const { return high_; }

    /// The points of a cell, in the order in which they came.
    std::span<const RyGePoint2d> pointsIn(int cell) const { return points_.of(cell); }
    bool isEmpty(int cell) const { return pointsIn(cell).empty(); }
    bool isEmpty(int column, int row) const
    {
        return column < 0 || column >= columns_ || row < 0 || row >= rows_ || isEmpty(numberOf(column, row));
    }

private:
    int columns_ = 0, rows_ = 0;
    double cellSize_ = 1.0;
    RyGePoint2d low_, high_;
    CellLists<RyGePoint2d> points_;
};

}  // namespace Norvane::Ko::detail
