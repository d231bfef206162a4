/*
 * Lays points picked by number out in the ground plan, either as squares that skip positions that
 * aren't finite, or as flattened positions that keep one entry for each number.
 */
#include "norvane/Algorithm/lidar/PlanCells.h"

#include <algorithm>

#include "norvane/core/data/DataBounds.h"
#include "norvane/geometry/kernel/BBox.h"

namespace Norvane::Ko::detail {

FilledCells LayPlanCells(std::span<const PCPoint> records, std::span<const std::uint32_t> points, double side)
{
    std::vector<std::uint32_t> numbers;
    numbers.reserve(points.size());
    RyGePoint2d corner{BBox::farthest, BBox::farthest};
    for (const std::uint32_t i : points) {
        const Point3d& p = records[i].position;
        if (!IsFinite(p)) continue;
        // The number in the records is kept, not the place in `points`, since `positionOf` looks
        // it up there.
        numbers.push_back(i);
        corner = {std::min(corner.x, p.x), std::min(corner.y, p.y)};
    }
    const auto positionOf = [&](std::uint32_t i) -> const Point3d& { return records[i].position; };
    return {numbers, positionOf, corner, side};
}

std::vector<RyGePoint3d> PlanPositions(std::span<const PCPoint> records,
                                       std::span<const std::uint32_t> points)
{
    std::vector<RyGePoint3d> positions;
    positions.reserve(points.size());
    // Nothing is skipped here, so entry k belongs to `points[k]`, finite or not.
    for (const std::uint32_t i : points)
        positions.push_back({records[i].position.x, records[i].position.y, 0.0});
    return positions;
}

}  // namespace Norvane::Ko::detail
