/*
 * Sorts copies of points into a grid with equally many cells along each axis, so that the cells
 * take on the proportions of the box. Building fixes the count and the box, and later additions
 * and lookups go by these two.
 */
#include "norvane/core/grids/PCSpace.h"

#include <cmath>

#include "norvane/core/data/PointAccess.h"

using namespace Norvane::Ko;

namespace {

/// Cells along each axis when about `cellCount` of all cells hold points.
int CellsPerAxis(std::size_t cellCount)
{
    constexpr double shareWithPoints = 0.3;
    const double cells = std::floor(static_cast<double>(cellCount) / shareWithPoints);
    // For 100 cells with points, 333 are wanted in all; the cube root is 6.9, which gives 7 per
    // axis. A count of 0 still gives 1.
    return static_cast<int>(std::pow(cells, 1.0 / 3.0) + 1.0);
}

}  // namespace

void PCSpace::BuildGrid(PCDataBase& data, int pointsPerCell)
{
    const detail::PointAccess points(data);
    BBox box = detail::BoxOfPoints(points, data.size());
    box.grow(detail::GridMarginFor(box.sides()));
    if (data.size() == 0 || pointsPerCell < 1 || !std::isfinite(box.sides().length())) return;

    const int n = CellsPerAxis(data.size() / pointsPerCell);
    ConstructGrid(n, n, n);
    // `GetGrid` places points by this box and the new cell count, so both must be in place before
    // filling.
    box_ = box;
    int i = 0, j = 0, k = 0;
    fill(
        data.size(), [&](std::size_t p) { return GetGrid(points[p], i, j, k); },
        [&](std::size_t p) { return points[p]; });
}

void PCSpace::UpdateGrid(const RyGePoint3d& p)
{
    int i = 0, j = 0, k = 0;
    if (PCGrid* cell = GetGrid(p, i, j, k)) cell->PushBack(p);
}

BBox PCSpace::GetGridBox(int i, int j, int k) const
{
    const RyGeVector3d side = 1.0 / GetSize() * box_.sides();
    const RyGePoint3d corner = box_.orOrigin().minimum + RyGeVector3d{i * side.x, j * side.y, k * side.z};
    return {corner, corner + side};
}
