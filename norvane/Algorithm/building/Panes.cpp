#include "norvane/Algorithm/building/Panes.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "norvane/Algorithm/building/PlanarCells.h"

namespace Norvane::Ko::detail {

namespace {

/// How many points each cell and those around it hold.
std::vector<int> PointsAround(const std::vector<RyGePoint2d>& points, const PlanarLayout& layout)
{
    const int columns = layout.columns, count = columns * layout.rows;
    std::vector<int> held(count), around(count);
    for (const RyGePoint2d& p : points)
        ++held[layout.cellOf(p)];
    // A margin of one cell holds nothing, and no cell of it is asked for.
    for (int cell = columns + 1; cell < count - columns - 1; ++cell) {
        for (const int row : {cell - columns, cell, cell + columns})
            around[cell] += held[row - 1] + held[row] + held[row + 1];
    }
    return around;
}

}  // namespace

std::vector<RyGePoint2d> WithoutPanes(std::vector<RyGePoint2d> points, double cellSize)
{
    constexpr int timesFewer = 5, margin = 1;
    const std::optional<PlanarLayout> layout = PlanarLayout::over(points, cellSize, margin);
    if (!layout) return points;
    const std::vector<int> around = PointsAround(points, *layout);
    // On the side where it is the sparsest.
    std::vector<int> wall(around.size(), std::numeric_limits<int>::max());
    const auto lookAlong = [&](int cell, int step, int count) {
        for (int most = 0; count > 0; cell += step, --count) {
            most = std::max(most, around[cell]);
            wall[cell] = std::min(wall[cell], most);
        }
    };
    const int columns = layout->columns, rows = layout->rows;
    for (int row = 0; row < rows; ++row) {
        lookAlong(row * columns, 1, columns);
        lookAlong((row + 1) * columns - 1, -1, columns);
    }
    for (int column = 0; column < columns; ++column)
        lookAlong((rows - 1) * columns + column, -columns, rows);

    std::erase_if(points, [&](const RyGePoint2d& p) {
        const int cell = layout->cellOf(p);
        return timesFewer * around[cell] <= wall[cell];
    });
    return points;
}

}  // namespace Norvane::Ko::detail
