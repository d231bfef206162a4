#include "norvane/Algorithm/building/PlanarCells.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Norvane::Ko::detail {

ErrorCode PlanarCells::build(const std::vector<RyGePoint2d>& points, double cellSize, int margin,
                             Progress& progress)
{
    constexpr double mostCells = 1e8, mostCellsPerPoint = 1000.0;
    if (points.empty()) return ErrorCode::Failed;
    const auto [left, right] = std::ranges::minmax(points, {}, &RyGePoint2d::x);
    const auto [bottom, top] = std::ranges::minmax(points, {}, &RyGePoint2d::y);
    const auto cellsOver = [&](double extent) { return std::floor(extent / cellSize) + 1.0 + 2.0 * margin; };
    const double columns = cellsOver(right.x - left.x), rows = cellsOver(top.y - bottom.y);
    const double limit = std::min(mostCells, mostCellsPerPoint * static_cast<double>(points.size()));
    if (!(columns * rows <= limit)) return ErrorCode::Failed;

    *this = {};
    columns_ = static_cast<int>(columns);
    rows_ = static_cast<int>(rows);
    cellSize_ = cellSize;
    low_ = {left.x, bottom.y};
    high_ = {right.x, top.y};

    // Counted two places on, the numbers add up to where each cell starts, one place on. Filling the cells
    // moves these to where they end.
    std::vector<int> cells(points.size());
    ends_.resize(static_cast<std::size_t>(cellCount()) + 2);
    ProgressTicker ticker(progress, points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (ticker.tick(i)) return ErrorCode::Cancelled;
        const int column = static_cast<int>((points[i].x - low_.x) / cellSize);
        const int row = static_cast<int>((points[i].y - low_.y) / cellSize);
        cells[i] = numberOf(column + margin, row + margin);
        ++ends_[cells[i] + 2];
    }
    std::partial_sum(ends_.begin(), ends_.end(), ends_.begin());
    points_.resize(points.size());
    for (std::size_t i = 0; i < points.size(); ++i)
        points_[ends_[cells[i] + 1]++] = points[i];
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
