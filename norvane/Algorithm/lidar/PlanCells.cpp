#include "norvane/Algorithm/lidar/PlanCells.h"

#include <algorithm>
#include <cmath>

#include "norvane/core/data/DataBounds.h"
#include "norvane/core/grids/BBox.h"

namespace Norvane::Ko::detail {

namespace {

RyGePoint2d LowestCorner(std::span<const PCPoint> records, std::span<const std::uint32_t> points)
{
    RyGePoint2d corner{BBox::farthest, BBox::farthest};
    for (const std::uint32_t i : points) {
        const Point3d& p = records[i].position;
        if (IsFinite(p)) corner = {std::min(corner.x, p.x), std::min(corner.y, p.y)};
    }
    return corner;
}

std::vector<FilledCells::Place> PlacesOf(std::span<const PCPoint> records,
                                         std::span<const std::uint32_t> points, const RyGePoint2d& origin,
                                         double side)
{
    std::vector<FilledCells::Place> places;
    places.reserve(points.size());
    for (const std::uint32_t i : points) {
        const Point3d& p = records[i].position;
        if (IsFinite(p))
            places.push_back({std::floor((p.y - origin.y) / side), std::floor((p.x - origin.x) / side), i});
    }
    return places;
}

}  // namespace

PlanCells::PlanCells(std::span<const PCPoint> records, std::span<const std::uint32_t> points, double side)
    : side_(side), origin_(LowestCorner(records, points)), filled_(PlacesOf(records, points, origin_, side))
{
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
