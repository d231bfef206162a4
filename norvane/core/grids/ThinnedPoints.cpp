/*
 * Thins points as they arrive by hashing them into square cells that hold one kept point each, so
 * that a new point is compared with a few cells instead of all kept points.
 */
#include "norvane/core/grids/ThinnedPoints.h"

#include <cmath>

namespace Norvane::Ko::detail {

// The diagonal of a cell is 0.7 * 1.414 = 0.99 distances, so two points in one cell are always too
// close.
ThinnedPoints::ThinnedPoints(double distance) : distance_(distance), cellSize_(0.7 * distance) {}

void ThinnedPoints::add(const RyGePoint2d& p)
{
    const Cell cell = {static_cast<std::int64_t>(std::floor(p.x / cellSize_)),
                       static_cast<std::int64_t>(std::floor(p.y / cellSize_))};
    if (pointIn_.contains(cell) || hasPointNear(p, cell)) return;
    // Must come before `push_back`: the size is still the index that `p` is about to get.
    pointIn_.emplace(cell, points_.size());
    points_.push_back(p);
}

bool ThinnedPoints::hasPointNear(const RyGePoint2d& p, const Cell& cell) const
{
    // Points three cells apart have two whole cells between them, 1.4 distances, while one cell
    // would be only 0.7.
    constexpr int reach = 2;  // cells
    for (std::int64_t i = cell.i - reach; i <= cell.i + reach; ++i) {
        for (std::int64_t j = cell.j - reach; j <= cell.j + reach; ++j) {
            const auto found = pointIn_.find({i, j});
            if (found != pointIn_.end() && points_[found->second].distanceTo(p) < distance_) return true;
        }
    }
    return false;
}

}  // namespace Norvane::Ko::detail
