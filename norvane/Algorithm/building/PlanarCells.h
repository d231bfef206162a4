#pragma once

#include <optional>
#include <span>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/grids/CellLists.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Square cells of a positive size that lie over points of a plane, and `margin` more around them. Columns
/// follow x and rows follow y, from 0 in the lower left corner on. Cells are numbered row by row.
struct PlanarLayout {
    int columns = 0, rows = 0;
    double cellSize = 1.0;
    int margin = 0;
    /// The corners of the box around the points.
    RyGePoint2d low, high;

    /// Nothing when there would be more than 100 million cells or 1,000 for each point, and without points.
    static std::optional<PlanarLayout> over(const std::vector<RyGePoint2d>& points, double cellSize,
                                            int margin);

    int cellOf(const RyGePoint2d& p) const
    {
        const int column = static_cast<int>((p.x - low.x) / cellSize);
        const int row = static_cast<int>((p.y - low.y) / cellSize);
        return (row + margin) * columns + column + margin;
    }
};

/// Points of a plane by the square cells that hold them. Whatever lies outside of the cells is empty.
class PlanarCells {
public:
    /// `Failed` where there is no layout.
    ErrorCode build(const std::vector<RyGePoint2d>& points, double cellSize, int margin, Progress& progress);

    int columns() const { return layout_.columns; }
    int rows() const { return layout_.rows; }
    int cellCount() const { return columns() * rows(); }
    double cellSize() const { return layout_.cellSize; }
    int numberOf(int column, int row) const { return row * columns() + column; }

    /// The corners of the box around the points.
    const RyGePoint2d& low() const { return layout_.low; }
    const RyGePoint2d& high() const { return layout_.high; }

    /// The points of a cell, in the order in which they came.
    std::span<const RyGePoint2d> pointsIn(int cell) const { return points_.of(cell); }
    bool isEmpty(int cell) const { return pointsIn(cell).empty(); }
    bool isEmpty(int column, int row) const
    {
        return column < 0 || column >= columns() || row < 0 || row >= rows() ||
               isEmpty(numberOf(column, row));
    }

private:
    PlanarLayout layout_;
    CellLists<RyGePoint2d> points_;
};

}  // namespace Norvane::Ko::detail
