/*
 * Squeezes scattered plane points into a compact raster, where long empty stretches shrink to a
 * few cells, and then explores it from the outside. Each axis works alone: it collects stretches
 * of coordinates, and `divide` merges and numbers them. `cellOf` depends on those numbers, so no
 * cell can be looked up before the last `divide`. `outerCells` floods the raster from its margin,
 * and `isNear` tests points against a mask of cells such as the one it returns.
 */
#include "norvane/core/grids/CellRaster.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace Norvane::Ko::detail {

CellAxis::CellAxis(const std::vector<double>& places)
{
    const auto [first, last] = std::ranges::minmax(places);
    stretches_ = {{first, last}};
}

void CellAxis::leaveOutGaps(const std::vector<double>& places, double cellSize)
{
    const double first = stretches_.front().first;
    // The keys stay doubles because a stray place can have a cell number beyond the range of
    // integers.
    std::unordered_map<double, Stretch> cells;
    for (const double place : places) {
        const double cell = std::floor((place - first) / cellSize);
        Stretch& covered = cells.try_emplace(cell, Stretch{place, place}).first->second;
        covered.first = std::min(covered.first, place);
        covered.last = std::max(covered.last, place);
    }
    stretches_.clear();
    for (const auto& [cell, covered] : cells)
        stretches_.push_back(covered);
    // The map yields its cells in arbitrary order, but `divide` compares neighbours and `cellOf`
    // searches by halves, so both need ascending stretches.
    std::ranges::sort(stretches_, {}, &Stretch::first);
}

double CellAxis::divide(double cellSize, int margin)
{
    cellSize_ = cellSize;
    const double widestGap = (margin + 2) * cellSize;
    std::size_t kept = 0;
    for (const Stretch& next : stretches_) {
        // With cells of size 1 and a margin of 2, gaps up to 4 are closed: 0 to 3.5 and 7 to 8
        // become one stretch, while 0 to 3.5 and 9 to 10 stay apart. Stretches once merged are not
        // split again by a later call.
        if (kept > 0 && next.first - stretches_[kept - 1].last <= widestGap) {
            stretches_[kept - 1].last = next.last;
        } else {
            stretches_[kept++] = next;
        }
    }
    stretches_.resize(kept);

    double count = margin;
    for (Stretch& stretch : stretches_) {
        stretch.number = count;
        // A stretch from 0 to 3.5 with size 1 and margin 2 gets the numbers 2 to 5, and the next
        // one starts at 8. The margin between two stretches is shared.
        count += std::floor((stretch.last - stretch.first) / cellSize) + 1 + margin;
    }
    return count;
}

CellRaster::CellRaster(const std::vector<RyGePoint2d>& points, double cellSize, int margin)
{
    constexpr double mostCells = 2e7, growth = 1.5;
    if (points.empty()) return;
    std::vector<double> x(points.size()), y(points.size());
    std::ranges::transform(points, x.begin(), &RyGePoint2d::x);
    std::ranges::transform(points, y.begin(), &RyGePoint2d::y);
    x_ = CellAxis(x);
    y_ = CellAxis(y);
    // The cell size is captured by reference, so each call renumbers both axes with its current
    // value.
    const auto divide = [&] { return x_.divide(cellSize, margin) * y_.divide(cellSize, margin); };
    // Gaps are only worth looking for when there are more cells than points; a dense raster keeps
    // its single stretch per axis.
    if (divide() > static_cast<double>(points.size())) {
        x_.leaveOutGaps(x, cellSize);
        y_.leaveOutGaps(y, cellSize);
    }
    while (divide() > mostCells)
        cellSize *= growth;

    cellSize_ = cellSize;
    // `cellOf` multiplies by the column count, so this must be set before the points are marked.
    // The limit above keeps the numbers within an int.
    columns_ = static_cast<int>(x_.divide(cellSize, margin));
    occupied_.resize(static_cast<std::size_t>(divide()));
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
        // Occupied cells are marked but not opened, which stops the flood at the rim. Holes and
        // points enclosed by it remain 0.
        if (isOccupied(cell)) {
            outer[cell] = 1;
        } else {
            open.push_back(cell);
        }
    };
    while (!open.empty()) {
        const int cell = open.back(), column = cell % columns_;
        open.pop_back();
        // The column checks keep the flood from wrapping into a neighbouring row. Diagonal
        // neighbours are left out, so it can't slip between two occupied cells that touch at a
        // corner.
        if (column > 0) reach(cell - 1);
        if (column < columns_ - 1) reach(cell + 1);
        if (cell >= columns_) reach(cell - columns_);
        if (cell < cellCount() - columns_) reach(cell + columns_);
    }
    return outer;
}

bool CellRaster::isNear(const std::vector<char>& cells, const RyGePoint2d& p, double reach) const
{
    const auto [column, x] = x_.cellOf(p.x);
    const auto [row, y] = y_.cellOf(p.y);
    // x and y are fractions of a cell. With a reach of 0.25, a point at x = 0.1 also looks at the
    // left column but not the right one; with a reach of 1, all 3 by 3 cells are tested. A margin
    // of at least 1 keeps these neighbours inside the raster.
    const int left = x <= reach ? column - 1 : column, right = x >= 1.0 - reach ? column + 1 : column;
    const int bottom = y <= reach ? row - 1 : row, top = y >= 1.0 - reach ? row + 1 : row;
    for (int i = bottom; i <= top; ++i) {
        for (int j = left; j <= right; ++j) {
            if (cells[i * columns_ + j] != 0) return true;
        }
    }
    return false;
}

}  // namespace Norvane::Ko::detail
