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
    // A margin of one cell holds nothing, and what lies around its cells doesn't matter.
    for (int cell = columns + 1; cell < count - columns - 1; ++cell) {
        for (const int row : {cell - columns, cell, cell + columns})
            around[cell] += held[row - 1] + held[row] + held[row + 1];
    }
    return around;
}

/// Unmarks the regions of marked cells, none of them on the border, in which more comes back than from panes.
void LeaveOutFoliage(const std::vector<int>& around, const std::vector<int>& wall, int columns,
                     std::vector<char>& isMarked)
{
    constexpr double timesFewer = 10.0;
    std::vector<char> isLeft = isMarked;
    std::vector<int> region;
    const auto reach = [&](int cell) {
        if (isLeft[cell] != 0) region.push_back(cell);
        isLeft[cell] = 0;
    };
    for (int first = 0; first < std::ssize(isMarked); ++first) {
        region.clear();
        reach(first);
        for (std::size_t i = 0; i < region.size(); ++i) {
            for (const int step : {-columns, -1, 1, columns})
                reach(region[i] + step);
        }
        double here = 0.0, beside = 0.0;
        for (const int cell : region) {
            if (around[cell] == 0) continue;
            here += around[cell];
            beside += wall[cell];
        }
        if (timesFewer * here < beside) continue;
        for (const int cell : region)
            isMarked[cell] = 0;
    }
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

    // Nothing of the wall lies beside the cells of the margin.
    std::vector<char> isPane(around.size());
    std::ranges::transform(around, wall, isPane.begin(),
                           [](int here, int beside) { return timesFewer * here < beside; });
    LeaveOutFoliage(around, wall, columns, isPane);
    std::erase_if(points, [&](const RyGePoint2d& p) { return isPane[layout->cellOf(p)] != 0; });
    return points;
}

}  // namespace Norvane::Ko::detail
