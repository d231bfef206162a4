/*
 * Lays a grid over the points' bounding box and files each point under the number of its cell.
 * PlanarLayout::over settles the size or refuses, and PlanarCells::build relies on that layout for
 * every cell number.
 */
#include "norvane/Algorithm/building/PlanarCells.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>

namespace Norvane::Ko::detail {

std::optional<PlanarLayout> PlanarLayout::over(const std::vector<RyGePoint2d>& points, double cellSize,
                                               int margin)
{
    constexpr double mostCells = 1e8, mostCellsPerPoint = 1000.0;
    if (points.empty()) return {};
    const auto [left, right] = std::ranges::minmax(points, {}, &RyGePoint2d::x);
    const auto [bottom, top] = std::ranges::minmax(points, {}, &RyGePoint2d::y);
    // The extra cell takes the points at the far edge: an extent of 10 with cells of 2 and a
    // margin of 1 gives 5 + 1 + 2 = 8.
    const auto cellsOver = [&](double extent) { return std::floor(extent / cellSize) + 1.0 + 2.0 * margin; };
    const double columns = cellsOver(right.x - left.x), rows = cellsOver(top.y - bottom.y);
    const double limit = std::min(mostCells, mostCellsPerPoint * static_cast<double>(points.size()));
    // Negated so that NaN, as from 0 / 0, is refused too. Checking doubles first keeps the casts
    // to int in range.
    if (!(columns * rows <= limit)) return {};
    return PlanarLayout{static_cast<int>(columns), static_cast<int>(rows), cellSize, margin,
                        {left.x, bottom.y},        {right.x, top.y}};
}

ErrorCode PlanarCells::build(const std::vector<RyGePoint2d>& points, double cellSize, int margin,
                             Progress& progress)
{
    const std::optional<PlanarLayout> layout = PlanarLayout::over(points, cellSize, margin);
    if (!layout) return ErrorCode::Failed;
    *this = {};
    layout_ = *layout;
    std::vector<std::uint32_t> cells(points.size());
    ProgressTicker ticker(progress, points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        // Cancelling leaves the new layout with no points filed.
        if (ticker.tick(i)) return ErrorCode::Cancelled;
        cells[i] = layout_.cellOf(points[i]);
    }
    points_ = CellLists<RyGePoint2d>(cellCount(), cells, [&](std::size_t i) { return points[i]; });
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
