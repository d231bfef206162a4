#pragma once

#include <vector>

#include "norvane/core/grids/IndexGrid.h"

/// Points of a plane in square cells.
class NORVANE_API PCXYSpace2D : public Norvane::Ko::detail::IndexGrid {
public:
    PCXYSpace2D() : IndexGrid(Shape::Columns) {}

    /// Replaces the cells by new ones over the points. Nothing changes without points, and for a cell size
    /// that is not positive.
    void BuildGrid(const std::vector<RyGePoint2d>& points, double cellSize);
    /// Adds a point to its cell and clears the flags there.
    void UpdateGrid(int index, const RyGePoint2d& p) { IndexGrid::UpdateGrid(index, {p.x, p.y, 0.0}); }

    /// The lengths of the grid's sides, and its corners.
    RyGePoint2d GetBoundDimension() const;
    RyGePoint2d GetBoundingMin() const;
    RyGePoint2d GetBoundingMax() const;

    /// The cell around `p` and its place. Null, with the place untouched, outside of the grid.
    PCIndexGrid* GetGrid(const RyGePoint2d& p, int& i, int& j)
    {
        int layer = 0;
        return find({p.x, p.y, 0.0}, i, j, layer);
    }
    PCIndexGrid* GetGrid(int i, int j) { return cellAt(i, j, 0); }
};
