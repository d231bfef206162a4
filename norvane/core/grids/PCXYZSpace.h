#pragma once

#include "norvane/core/grids/IndexGrid.h"

/// The points of a data set in cubic cells, at most a million unless more are allowed: where there would be
/// more, the cells get twice as large until they fit.
class NORVANE_API PCXYZSpace : public Norvane::Ko::detail::IndexGrid {
public:
    PCXYZSpace() : IndexGrid(Shape::Cubes) {}

    /// For the grids that are built from now on.
    void AllowCells(double most) { allowCubes(most); }

    using IndexGrid::BuildGrid;
    /// Chooses the cell size so that the cells with points hold about `pointsPerCell`, at least 1.
    void BuildGrid(Norvane::Ko::PCDataBase& data, int pointsPerCell);
    /// The same for the points within a box.
    void BuildGridWithin(const BBox& box, Norvane::Ko::PCDataBase& data, int pointsPerCell);

    int GetSizeZ() const { return sizeZ(); }
    int K(double z) const { return layerOf(z); }

    /// The cell around `p` and its place. Null, with the place untouched, outside of the grid.
    PCIndexGrid* GetGrid(const RyGePoint3d& p, int& i, int& j, int& k) { return find(p, i, j, k); }
    PCIndexGrid* GetGrid(int i, int j, int k) { return cellAt(i, j, k); }
    BBox GetGridBox(int i, int j, int k) const { return boxOfCell(i, j, k); }

    struct Place {
        int i, j, k;
    };
    std::size_t GetCellCount() const { return static_cast<std::size_t>(sizeX()) * sizeY() * sizeZ(); }
    /// The place of the `n`th cell. They are counted along z first, then along y.
    Place PlaceOf(std::size_t n) const
    {
        const std::size_t column = n / sizeZ();
        return {static_cast<int>(column / sizeY()), static_cast<int>(column % sizeY()),
                static_cast<int>(n % sizeZ())};
    }
    /// Calls `visit(place, cell)` for the up to 26 cells around a place that hold points.
    template <class Visit>
    void ForEachNeighbour(const Place& place, const Visit& visit)
    {
        for (int i = place.i - 1; i <= place.i + 1; ++i) {
            for (int j = place.j - 1; j <= place.j + 1; ++j) {
                for (int k = place.k - 1; k <= place.k + 1; ++k) {
                    if (i == place.i && j == place.j && k == place.k) continue;
                    PCIndexGrid* cell = cellAt(i, j, k);
                    if (cell != nullptr && !cell->IsEmpty()) visit(Place{i, j, k}, *cell);
                }
            }
        }
    }
};
