#pragma once

#include <cstddef>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// What a cell holds. In a finished grid every cell with points is `Boundary`.
enum class GridStatus { Empty, Occupied, Inner, Boundary };

/// A rectangle of grid cells. All four bounds belong to it.
struct SubGrid {
    int left = 0, right = 0, bottom = 0, top = 0;

    int width() const { return right - left + 1; }
    int height() const { return top - bottom + 1; }
    friend bool operator==(const SubGrid&, const SubGrid&) = default;
};

/// Points of a plane in square cells. The outermost cells on each side are empty.
struct OrderingGrid {
    /// The points of each cell by index, and what the cell holds. Rows follow one another.
    std::vector<std::vector<std::size_t>> sets;
    std::vector<GridStatus> status;
    int gridX = 0, gridY = 0;
    /// The side of a cell; 0 for a grid without cells.
    double step = 0.0;
    /// The lower left corner of cell (1, 1).
    RyGePoint2d minPoint;

    std::size_t cell(int column, int row) const
    {
        return static_cast<std::size_t>(row) * gridX + static_cast<std::size_t>(column);
    }
    bool contains(int column, int row) const
    {
        return column >= 0 && column < gridX && row >= 0 && row < gridY;
    }
    int columnOf(double x) const { return static_cast<int>((x - minPoint.x) / step + 1.0); }
    int rowOf(double y) const { return static_cast<int>((y - minPoint.y) / step + 1.0); }
};

}  // namespace Norvane::Ko::detail
