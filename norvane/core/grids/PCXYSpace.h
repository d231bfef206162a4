#pragma once

#include "norvane/core/grids/IndexGrid.h"

/// The points of a data set in columns through the whole height. The caller chooses a cell size that suits
/// the data: nothing but the memory limits the number of cells.
class NORVANE_API PCXYSpace : public Norvane::Ko::detail::IndexGrid {
public:
    PCXYSpace() : IndexGrid(Shape::Columns) {}

    /// The cell around `p` and its place. Null, with the place untouched, outside of the grid, and also above
    /// or below it.
    PCIndexGrid* GetGrid(const RyGePoint3d& p, int& i, int& j)
    {
        int layer = 0;
        return find(p, i, j, layer);
    }
    PCIndexGrid* GetGrid(int i, int j) { return cellAt(i, j, 0); }
    BBox GetGridBox(int i, int j) const { return boxOfCell(i, j, 0); }
};
