/*
 * Fills narrow gaps in a set of plane points by adding points between filled cells of a grid. One
 * routine works along rows only; swapping the axes after each of two passes covers the other
 * direction and restores the coordinates. The second pass also sees the points that the first has
 * added.
 */
#include "norvane/Algorithm/building/ClosedGaps.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

#include "norvane/Algorithm/building/PlanarCells.h"

namespace Norvane::Ko::detail {

namespace {

/// How far the points of a cell reach upwards.
struct Stretch {
    // An empty stretch is upside down, so the first point replaces both ends. `top` is derived
    // from `bottom` and must be declared after it.
    double bottom = std::numeric_limits<double>::infinity(), top = -bottom;

    bool isEmpty() const { return bottom > top; }
};

/// Closes gaps of fewer than `mostSteps` cells in each row: joins the tops and the bottoms of the cells
/// beside them by points in the middle of those between.
void CloseGapsInRows(double cellSize, int mostSteps, std::vector<RyGePoint2d>& points)
{
    const std::optional<PlanarLayout> layout = PlanarLayout::over(points, cellSize, 0);
    if (!layout) return;
    std::vector<Stretch> cells(static_cast<std::size_t>(layout->columns) * layout->rows);
    for (const RyGePoint2d& p : points) {
        Stretch& cell = cells[layout->cellOf(p)];
        cell = {std::min(cell.bottom, p.y), std::max(cell.top, p.y)};
    }
    for (auto row = cells.begin(); row != cells.end(); row += layout->columns) {
        // Makes `steps` negative at the first filled cell, so nothing is added before it.
        int last = layout->columns;
        for (int column = 0; column < layout->columns; ++column) {
            if (row[column].isEmpty()) continue;
            const int steps = column - last;
            // Filled columns 2 and 5 are 3 steps apart, which adds points in columns 3 and 4, at
            // shares 1/3 and 2/3.
            for (int step = 1; steps <= mostSteps && step < steps; ++step) {
                const double x = layout->low.x + (last + step + 0.5) * cellSize;
                const double share = static_cast<double>(step) / steps;
                points.push_back({x, std::lerp(row[last].bottom, row[column].bottom, share)});
                points.push_back({x, std::lerp(row[last].top, row[column].top, share)});
            }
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

std::vector<RyGePoint2d> CloseGaps(const std::vector<RyGePoint2d>& points, double cellSize,
                                   double widestInCells)
{
    constexpr double mostCells = 100.0;
    // Limited before the cast, as a huge width wouldn't fit an `int`.
    const int mostSteps = static_cast<int>(std::min(widestInCells, mostCells));
    std::vector<RyGePoint2d> closed = points;
    // Cells one step apart have none between them.
    if (mostSteps < 2) return closed;
    for (int axis = 0; axis < 2; ++axis) {
        CloseGapsInRows(cellSize, mostSteps, closed);
        SwapAxes(closed);
    }
    return closed;
}

}  // namespace Norvane::Ko::detail
