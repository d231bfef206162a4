/*
 * Sorts the points of a scan into square cells seen from above and finds a point to stand for a
 * cell. The grid settles its cell size first, as the index lists are built once over its final
 * rows and columns. The queries then only read these lists.
 */
#include "norvane/Algorithm/lidar/CellPoints.h"

#include <vector>

#include "norvane/api/Lidar.h"

namespace Norvane::Ko::detail {

PlanGrid::PlanGrid(const BBox& box, double cellSize) : box_(box), cellSize_(cellSize)
{
    constexpr double mostCells = 1.6e7;
    constexpr double closeEnough = 1.005;
    const RyGeVector3d sides = box.sides();
    double rows = 0.0, columns = 0.0, excess = 1.0;
    // Enlarging once may not do: a single row of 6.4e7 cells gives a factor of 2, which only
    // halves the columns and leaves 3.2e7.
    do {
        cellSize_ *= excess;
        rows = std::floor(sides.y / cellSize_) + 1.0;
        columns = std::floor(sides.x / cellSize_) + 1.0;
        excess = std::sqrt(rows * columns / mostCells);
    } while (excess > closeEnough);
    rows_ = static_cast<int>(rows);
    columns_ = static_cast<int>(columns);
}

CellPoints::CellPoints(std::span<const PCPoint> points, const PlanGrid& grid, Kind kind)
    : points_(points), grid_(grid), kind_(kind)
{
    std::vector<std::uint32_t> cells(points.size(), indices_.nowhere);
    for (std::size_t i = 0; i < points.size(); ++i) {
        const Point3d& p = points[i].position;
        // `cellOf` would move a point outside the box into a border cell, so such a point keeps
        // `nowhere`.
        if (grid.contains(p)) cells[i] = static_cast<std::uint32_t>(numberOf(grid.cellOf(p.x, p.y)));
    }
    indices_ = CellLists<std::uint32_t>(static_cast<std::size_t>(grid.rows()) * grid.columns(), cells,
                                        [](std::size_t i) { return static_cast<std::uint32_t>(i); });
}

const PCPoint* CellPoints::lowestIn(const RasterCell& cell) const
{
    const PCPoint* lowest = nullptr;
    for (const std::uint32_t i : indicesIn(cell)) {
        const PCPoint& p = points_[i];
        if (kind_ == Kind::Ground && p.classCode != groundClass) continue;
        if (lowest == nullptr || p.position.z < lowest->position.z) lowest = &p;
    }
    return lowest;
}

double CellPoints::groundShare(const RasterCell& cell) const
{
    const std::span<const std::uint32_t> indices = indicesIn(cell);
    if (indices.empty()) return 0.0;
    const auto isGround = [this](std::uint32_t i) { return points_[i].classCode == groundClass; };
    return static_cast<double>(std::ranges::count_if(indices, isGround)) /
           static_cast<double>(indices.size());
}

std::optional<RyGePoint3d> CellPoints::placeOf(const RasterCell& cell) const
{
    const PCPoint* lowest = lowestIn(cell);
    if (lowest == nullptr) return {};
    // From the middle of a cell this reaches its corners, 0.71 sides away. Points of any kind
    // count, the lowest among them, so `count` is at least 1.
    const double radius = 0.75 * grid_.cellSize();
    double x = 0.0, y = 0.0, count = 0.0;
    for (const std::uint32_t i : indicesIn(cell)) {
        const PCPoint& p = points_[i];
        if (!isWithin(p, lowest->position, radius)) continue;
        x += p.position.x;
        y += p.position.y;
        count += 1.0;
    }
    return RyGePoint3d{x / count, y / count, lowest->position.z};
}

}  // namespace Norvane::Ko::detail
