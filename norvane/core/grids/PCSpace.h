#pragma once

#include "norvane/Export.h"
#include "norvane/api/PointData.h"
#include "norvane/core/grids/CellArray.h"
#include "norvane/core/grids/GridCells.h"
#include "norvane/geometry/kernel/BBox.h"

/// Copies of the points of a data set in cells.
class NORVANE_API PCSpace : public Norvane::Ko::detail::CellArray<PCGrid> {
public:
    PCSpace() = default;

    /// Replaces the cells by new ones, as many along x as along y and z, and so many that those with points
    /// hold about `pointsPerCell`. Nothing changes without points, and for less than 1 point per cell.
    void BuildGrid(Norvane::Ko::PCDataBase& data, int pointsPerCell);
    /// Adds a copy of `p` to its cell.
    void UpdateGrid(const RyGePoint3d& p);

    BBox GetBoundingBox() const { return box_; }
    /// How many cells there are along each axis.
    int GetSize() const { return sizeX(); }

    /// The place of a coordinate among the cells, which may be none of them.
    int I(double x) const { return placeOf(x, box_.minimum.x, box_.maximum.x); }
    int J(double y) const { return placeOf(y, box_.minimum.y, box_.maximum.y); }
    int K(double z) const { return placeOf(z, box_.minimum.z, box_.maximum.z); }

    /// The cell around `p` and its place. Null, with the place untouched, outside of the grid.
    PCGrid* GetGrid(const RyGePoint3d& p, int& i, int& j, int& k)
    {
        return box_.surrounds(p) ? cellAt(I(p.x), J(p.y), K(p.z), i, j, k) : nullptr;
    }
    PCGrid* GetGrid(int i, int j, int k) { return cellAt(i, j, k); }
    BBox GetGridBox(int i, int j, int k) const;

private:
    int placeOf(double coordinate, double low, double high) const
    {
        return static_cast<int>((coordinate - low) / (high - low) * GetSize());
    }

    BBox box_;
};
