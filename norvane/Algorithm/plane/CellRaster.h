#pragma once

#include <cstddef>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Which square cells of a plane hold points. Empty cells surround the points on all sides.
class CellRaster {
public:
    /// With `margin` rows and columns of empty cells on every side. The cells become larger than asked for
    /// where there would be more than 20 million.
    CellRaster(const std::vector<RyGePoint2d>& points, double cellSize, int margin);

    /// Cells are numbered row by row from the lower left corner.
    int columns() const { return columns_; }
    int cellCount() const { return static_cast<int>(occupied_.size()); }
    bool isOccupied(int cell) const { return occupied_[cell] != 0; }
    /// The cell of a point, which must be one of those that the raster was made of.
    int cellOf(const RyGePoint2d& p) const
    {
        const int column = static_cast<int>((p.x - corner_.x) / cellSize_ + margin_);
        const int row = static_cast<int>((p.y - corner_.y) / cellSize_ + margin_);
        return row * columns_ + column;
    }

    /// For every cell whether it holds points and has a side in common with the empty region around them.
    std::vector<char> outerCells() const;

private:
    RyGePoint2d corner_;
    double cellSize_;
    int margin_;
    int columns_ = 0;
    std::vector<char> occupied_;
};

}  // namespace Norvane::Ko::detail
