/*
 * Sorts points into the square cells of a grid and finds the occupied cells that border on the
 * empty region outside. The constructor settles cell size, corner and column count before it marks
 * a cell, since cellOf() reads all three. outerCells() then floods the empty cells from the margin
 * inwards.
 */
#include "norvane/Algorithm/plane/CellRaster.h"

#include <algorithm>
#include <cmath>

namespace Norvane::Ko::detail {

CellRaster::CellRaster(const std::vector<RyGePoint2d>& points, double cellSize, int margin)
    : cellSize_(cellSize), margin_(margin)
{
    constexpr double mostCells = 2e7, growth = 1.5;
    if (points.empty()) return;
    const auto [left, right] = std::ranges::minmax(points, {}, &RyGePoint2d::x);
    const auto [bottom, top] = std::ranges::minmax(points, {}, &RyGePoint2d::y);
    const double width = right.x - left.x, height = top.y - bottom.y;
    // A side of 10 with cells of 1 and a margin of 2 makes 15 cells: the points fall into 2 to 12,
    // so 0, 1, 13 and 14 stay empty.
    const auto cellsAlong = [&](double side) { return std::floor(side / cellSize_ + 2 * margin + 1); };
    while (cellsAlong(width) * cellsAlong(height) > mostCells)
        cellSize_ *= growth;

    corner_ = {left.x, bottom.y};
    columns_ = static_cast<int>(cellsAlong(width));
    occupied_.resize(static_cast<std::size_t>(columns_) * static_cast<std::size_t>(cellsAlong(height)));
    for (const RyGePoint2d& p : points)
        occupied_[cellOf(p)] = 1;
}

std::vector<char> CellRaster::outerCells() const
{
    std::vector<char> outer(occupied_.size()), reached(occupied_.size());
    if (occupied_.empty()) return outer;
    // The first cell belongs to the margin.
    std::vector<int> open = {0};
    reached[0] = 1;
    const auto reach = [&](int cell) {
        if (reached[cell] != 0) return;
        reached[cell] = 1;
        if (isOccupied(cell)) {
            outer[cell] = 1;
        } else {
            // The flood goes on through empty cells alone, so holes enclosed by occupied cells
            // stay unreached.
            open.push_back(cell);
        }
    };
    while (!open.empty()) {
        const int cell = open.back(), column = cell % columns_;
        open.pop_back();
        // Without the column checks the flood would wrap round into a neighbouring row.
        if (column > 0) reach(cell - 1);
        if (column < columns_ - 1) reach(cell + 1);
        if (cell >= columns_) reach(cell - columns_);
        if (cell < cellCount() - columns_) reach(cell + columns_);
    }
    return outer;
}

}  // namespace Norvane::Ko::detail
