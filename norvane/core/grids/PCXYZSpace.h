#pragma once

#include "norvane/core/grids/IndexGrid.h"

/// The points of a data set in cubic cells, at most a million: where there would be more, the cells get twice
/// as large until they fit.
class NORVANE_API PCXYZSpace : public Norvane::Ko::detail::IndexGrid {
public:
    PCXYZSpace() : IndexGrid(Shape::Cubes) {}

    using IndexGrid::BuildGrid;
    /// Chooses the cell size so that the cells with points hold about `pointsPerCell`, at least 1.
    void BuildGrid(Norvane::Ko::PCDataBase& data, int pointsPerCell);

    int GetSizeZ() const { return sizeZ(); }
    int K(double z) const { return layerOf(z); }

    /// The cell around `p` and its place. Null, with the place untouched, outside of the grid.
    PCIndexGrid* GetGrid(const RyGePoint3d& p, int& i, int& j, int& k) { return find(p, i, j, k); }
    PCIndexGrid* GetGrid(int i, int j, int k) { return cellAt(i, j, k); }
    BBox GetGridBox(int i, int j, int k) const { return boxOfCell(i, j, k); }
};
