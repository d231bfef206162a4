#include "norvane/Algorithm/building/Panes.h"

#include <algorithm>
#include <limits>

#include "norvane/Algorithm/building/PlanarCells.h"

namespace Norvane::Ko::detail {

namespace {

/// How many points each cell and those around it hold.
std::vector<int> PointsAround(const PlanarCells& cells)
{
    std::vector<int> counts(cells.cellCount());
    for (int row = 0; row < cells.rows(); ++row) {
        for (int column = 0; column < cells.columns(); ++column) {
            int& count = counts[cells.numberOf(column, row)];
            for (int y = std::max(0, row - 1); y <= std::min(row + 1, cells.rows() - 1); ++y) {
                for (int x = std::max(0, column - 1); x <= std::min(column + 1, cells.columns() - 1); ++x)
                    count += static_cast<int>(cells.pointsIn(cells.numberOf(x, y)).size());
            }
        }
    }
    return counts;
}

}  // namespace

std::vector<RyGePoint2d> WithoutPanes(const std::vector<RyGePoint2d>& points, double cellSize)
{
    constexpr int timesFewer = 5;
    PlanarCells cells;
    if (cells.build(points, cellSize, 0, DummyProgress::instance()) != ErrorCode::Success) return points;
    const std::vector<int> around = PointsAround(cells);
    // On the side where it is the sparsest.
    std::vector<int> wall(around.size(), std::numeric_limits<int>::max());
    const auto lookAlong = [&](int cell, int step, int count) {
        for (int most = 0; count > 0; cell += step, --count) {
            most = std::max(most, around[cell]);
            wall[cell] = std::min(wall[cell], most);
        }
    };
    const int columns = cells.columns(), rows = cells.rows();
    for (int row = 0; row < rows; ++row) {
        lookAlong(cells.numberOf(0, row), 1, columns);
        lookAlong(cells.numberOf(columns - 1, row), -1, columns);
    }
    for (int column = 0; column < columns; ++column)
        lookAlong(cells.numberOf(column, rows - 1), -columns, rows);

    std::vector<RyGePoint2d> kept;
    for (int cell = 0; cell < cells.cellCount(); ++cell) {
        if (timesFewer * around[cell] > wall[cell])
            kept.insert(kept.end(), cells.pointsIn(cell).begin(), cells.pointsIn(cell).end());
    }
    return kept;
}

}  // namespace Norvane::Ko::detail
