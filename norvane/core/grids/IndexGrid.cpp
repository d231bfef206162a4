/*
 * Lays cells over a box and hands out point indices to them. Both ways of building go through
 * `build`, which calls `divide` and then fills the cells by way of `find`. `divide` also stores
 * the box, origin and cell size that later lookups, additions and widening rely on.
 */
#include "norvane/core/grids/IndexGrid.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <new>
#include <vector>

#include "norvane/core/data/PointAccess.h"

namespace Norvane::Ko::detail {

void IndexGrid::BuildGrid(PCDataBase& data, double cellSize)
{
    const PointAccess points(data);
    BBox box = BoxOfPoints(points, data.size());
    // Points on the border belong to no cell, so the box has to reach beyond the outermost points.
    box.grow(cellSize + gridMargin);
    build(points, data.size(), box, cellSize);
}

void IndexGrid::BuildGrid(PCDataBase& data, BBox& box, double cellSize)
{
    BBox widened = box;
    widened.grow(GridMarginFor(box.sides()));
    // The caller's box changes only when new cells were laid.
    if (build(PointAccess(data), data.size(), widened, cellSize)) box = widened;
}

void IndexGrid::WidenCells(PCDataBase& data, double factor)
{
    // The indices must be collected before `divide` replaces the cells. Points already taken out
    // of their cells therefore stay out.
    std::vector<int> indices;
    ForEachCell([&](const PCIndexGrid& cell) {
        indices.insert(indices.end(), cell.GetPtIndices().begin(), cell.GetPtIndices().end());
    });
    // Collecting went cell by cell; sorting brings back the order of the points.
    std::ranges::sort(indices);
    if (!divide(box_, factor * cellSize_)) return;
    const PointAccess points(data);
    int i = 0, j = 0, k = 0;
    fill(
        indices.size(),
        [&](std::size_t n) { return find(points[static_cast<std::size_t>(indices[n])], i, j, k); },
        [&](std::size_t n) { return indices[n]; });
}

void IndexGrid::UpdateGrid(int index, const RyGePoint3d& p)
{
    int i = 0, j = 0, k = 0;
    if (PCIndexGrid* cell = find(p, i, j, k)) {
        cell->PushBack(index);
        cell->SetFlag(0);
    }
}

BBox IndexGrid::boxOfCell(int i, int j, int k) const
{
    const RyGePoint3d corner = origin_ + cellSize_ * RyGeVector3d{1.0 * i, 1.0 * j, 1.0 * k};
    const double height = shape_ == Shape::Columns ? box_.sides().z : cellSize_;
    return {corner, corner + RyGeVector3d{cellSize_, cellSize_, height}};
}

bool IndexGrid::divide(const BBox& box, double cellSize)
{
    constexpr double mostColumns = std::numeric_limits<int>::max();
    RyGeVector3d sides = box.sides();
    // The negated comparison also turns away NaN. Returning here leaves the old grid as it was.
    if (!(cellSize > 0.0) || !std::isfinite(cellSize) || !std::isfinite(sides.length())) return false;

    // A height of 0 gives exactly one layer.
    if (shape_ == Shape::Columns) sides.z = 0.0;
    // The extra cell takes in the far border: a side of 10 with cells of 2.5 gives 5, since 10 /
    // 2.5 is place 4.
    const auto cellsAlong = [&](double side) { return std::floor(side / cellSize + 1.0); };
    const auto cellCount = [&] { return cellsAlong(sides.x) * cellsAlong(sides.y) * cellsAlong(sides.z); };
    // Cubes grow until they fit the limit. Sides of 199.5 with size 1 need 200 cells each, 8
    // million in all; size 2 needs 100 each, which meets a limit of 1 million. Columns keep their
    // size and throw below if an int can't count them.
    while (shape_ == Shape::Cubes && cellCount() > mostCubes_)
        cellSize *= 2.0;
    if (cellCount() > mostColumns) throw std::bad_alloc();

    ConstructGrid(static_cast<int>(cellsAlong(sides.x)), static_cast<int>(cellsAlong(sides.y)),
                  static_cast<int>(cellsAlong(sides.z)));
    box_ = box;
    origin_ = box.orOrigin().minimum;
    cellSize_ = cellSize;
    return true;
}

}  // namespace Norvane::Ko::detail
