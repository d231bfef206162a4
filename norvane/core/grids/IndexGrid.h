#pragma once

#include <cstddef>

#include "norvane/Export.h"
#include "norvane/api/PointData.h"
#include "norvane/core/grids/CellArray.h"
#include "norvane/core/grids/GridCells.h"
#include "norvane/geometry/kernel/BBox.h"

namespace Norvane::Ko::detail {

/// What the grids of point indices have in common: square cells over a box, either cubes or columns through
/// the whole height. Points on the border of the box or outside of it are in no cell.
class NORVANE_API IndexGrid : public CellArray<PCIndexGrid> {
public:
    /// Replaces the cells by new ones over all points of `data`. Nothing changes without points, and for a
    /// cell size that is not positive.
    void BuildGrid(PCDataBase& data, double cellSize);
    /// The same over a given box, which is first widened a little.
    void BuildGrid(PCDataBase& data, BBox& box, double cellSize);
    /// Replaces the cells by new ones, `factor` times as large, for the points that are still in them.
    void WidenCells(PCDataBase& data, double factor);
    /// Adds a point to its cell and clears the flags there.
    void UpdateGrid(int index, const RyGePoint3d& p);

    BBox GetBoundingBox() const { return box_; }
    /// The side of a cell.
    double GetCellDimension() const { return cellSize_; }
    int GetSizeX() const { return sizeX(); }
    int GetSizeY() const { return sizeY(); }

    /// The place of a coordinate among the cells, which may be none of them.
    int I(double x) const { return placeOf(x - origin_.x); }
    int J(double y) const { return placeOf(y - origin_.y); }

protected:
    enum class Shape { Cubes, Columns };

    explicit IndexGrid(Shape shape) : shape_(shape) {}

    void allowCubes(double most) { mostCubes_ = most; }

    int layerOf(double z) const { return shape_ == Shape::Columns ? 0 : placeOf(z - origin_.z); }

    /// The cell around `p` and its place. Null, with the place untouched, when `p` is in no cell.
    PCIndexGrid* find(const RyGePoint3d& p, int& i, int& j, int& k)
    {
        if (!box_.surrounds(p)) return nullptr;
        return cellAt(I(p.x), J(p.y), layerOf(p.z), i, j, k);
    }

    /// Lays new cells over `box` and puts `count` points in them. False when nothing changes.
    template <class Points>
    bool build(const Points& points, std::size_t count, const BBox& box, double cellSize)
    {
        if (count == 0 || !divide(box, cellSize)) return false;
        int i = 0, j = 0, k = 0;
        fill(
            count, [&](std::size_t n) { return find(points[n], i, j, k); },
            [](std::size_t n) { return static_cast<int>(n); });
        return true;
    }

    BBox boxOfCell(int i, int j, int k) const;

private:
    int placeOf(double distance) const { return static_cast<int>(distance / cellSize_); }
    bool divide(const BBox& box, double cellSize);

    Shape shape_;
    double mostCubes_ = 1e6;
    BBox box_;
    /// The minimum of the box; 0 for an empty one.
    RyGePoint3d origin_;
    double cellSize_ = 1.0;
};

}  // namespace Norvane::Ko::detail
