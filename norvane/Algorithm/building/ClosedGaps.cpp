#include "norvane/Algorithm/building/ClosedGaps.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "norvane/Algorithm/building/PlanarCells.h"

namespace Norvane::Ko::detail {

namespace {

/// Joins the tops and the bottoms of two cells in a row by points in the middle of those between them.
void JoinCells(const PlanarCells& cells, int first, int last, std::vector<RyGePoint2d>& points)
{
    const auto [bottom1, top1] = std::ranges::minmax(cells.pointsIn(first), {}, &RyGePoint2d::y);
    const auto [bottom2, top2] = std::ranges::minmax(cells.pointsIn(last), {}, &RyGePoint2d::y);
    for (int cell = first + 1; cell < last; ++cell) {
        const double x = cells.low().x + (cell % cells.columns() + 0.5) * cells.cellSize();
        const double share = static_cast<double>(cell - first) / (last - first);
        points.push_back({x, std::lerp(bottom1.y, bottom2.y, share)});
        points.push_back({x, std::lerp(top1.y, top2.y, share)});
    }
}

/// Closes gaps of fewer than `mostSteps` cells in each row.
void CloseGapsInRows(double cellSize, int mostSteps, std::vector<RyGePoint2d>& points)
{
    PlanarCells cells;
    if (cells.build(points, cellSize, 0, DummyProgress::instance()) != ErrorCode::Success) return;
    for (int row = 0; row < cells.rows(); ++row) {
        int last = cells.columns();
        for (int column = 0; column < cells.columns(); ++column) {
            const int cell = cells.numberOf(column, row), steps = column - last;
            if (cells.isEmpty(cell)) continue;
            if (steps > 1 && steps <= mostSteps) JoinCells(cells, cell - steps, cell, points);
            last = column;
        }
    }
}

void SwapAxes(std::vector<RyGePoint2d>& points)
{
    for (RyGePoint2d& p : points)
        std::swap(p.x, p.y);
}

}  // namespace

std::vector<RyGePoint2d> CloseGaps(const std::vector<RyGePoint2d>& points, double cellSize, double widest)
{
    constexpr double mostCells = 100.0;
    const int mostSteps = static_cast<int>(std::ceil(std::min(widest / cellSize, mostCells)));
    std::vector<RyGePoint2d> closed = points;
    if (mostSteps < 2) return closed;
    for (int axis = 0; axis < 2; ++axis) {
        CloseGapsInRows(cellSize, mostSteps, closed);
        SwapAxes(closed);
    }
    return closed;
}

}  // namespace Norvane::Ko::detail
