#include "norvane/Algorithm/lidar/PlanCells.h"

#include <algorithm>
#include <cmath>
#include <compare>

#include "norvane/core/data/DataBounds.h"
#include "norvane/core/grids/BBox.h"

namespace Norvane::Ko::detail {

namespace {

struct PlacedPoint {
    double row, column;
    std::uint32_t point;

    bool isInCellOf(const PlacedPoint& other) const { return row == other.row && column == other.column; }
    friend auto operator<=>(const PlacedPoint&, const PlacedPoint&) = default;
};

}  // namespace

PlanCells::PlanCells(std::span<const PCPoint> records, std::span<const std::uint32_t> points, double side)
    : side_(side), origin_{BBox::farthest, BBox::farthest}
{
    std::vector<PlacedPoint> placed;
    placed.reserve(points.size());
    for (const std::uint32_t i : points) {
        const Point3d& p = records[i].position;
        if (!IsFinite(p)) continue;
        origin_ = {std::min(origin_.x, p.x), std::min(origin_.y, p.y)};
        placed.push_back({p.y, p.x, i});
    }
    for (PlacedPoint& p : placed) {
        p.row = std::floor((p.row - origin_.y) / side);
        p.column = std::floor((p.column - origin_.x) / side);
    }
    std::sort(placed.begin(), placed.end());

    points_.reserve(placed.size());
    for (const PlacedPoint& p : placed)
        points_.push_back(p.point);
    const std::span<const std::uint32_t> all = points_;
    for (std::size_t first = 0, last = 0; first < placed.size(); first = last) {
        while (last < placed.size() && placed[last].isInCellOf(placed[first]))
            ++last;
        cells_.push_back({placed[first].row, placed[first].column, all.subspan(first, last - first)});
    }
}

std::vector<RyGePoint3d> PlanPositions(std::span<const PCPoint> records,
                                       std::span<const std::uint32_t> points)
{
    std::vector<RyGePoint3d> positions;
    positions.reserve(points.size());
    for (const std::uint32_t i : points)
        positions.push_back({records[i].position.x, records[i].position.y, 0.0});
    return positions;
}

}  // namespace Norvane::Ko::detail
