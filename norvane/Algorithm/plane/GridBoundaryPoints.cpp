#include "norvane/Algorithm/plane/GridBoundaryPoints.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "norvane/core/grids/CellRaster.h"

namespace Norvane::Ko::detail {

namespace {

/// How much of the radius around a point on the rim points may cover beyond it.
constexpr double largestShareBeyond = 0.3;

/// Whether next to nothing lies beyond `p`, seen from its neighbours within `radius`.
bool IsOutermost(const RyGePoint2d& p, const std::vector<RyGePoint2d>& points,
                 const std::vector<std::size_t>& neighbours, double radius)
{
    // Points of a regular grid have the same neighbours on all sides, and perfectly straight rims.
    constexpr double rounding = 1e-6;
    RyGeVector2d outwards;
    for (const std::size_t i : neighbours)
        outwards += (p - points[i]).normalizeInPlace();
    if (outwards.length() <= rounding * static_cast<double>(neighbours.size())) return false;
    outwards.normalizeInPlace();
    double beyond = -std::numeric_limits<double>::infinity();
    for (const std::size_t i : neighbours)
        beyond = std::max(beyond, outwards.dotProduct(points[i] - p));
    // A point with nothing at all beyond it is a stray one or the tip of a corner.
    return beyond > -rounding * radius && beyond < largestShareBeyond * radius;
}

/// Keeps the points beyond which there is next to nothing, and of those at one place the first.
void KeepOutermost(const std::vector<RyGePoint2d>& points, const CellRaster& raster, double radius,
                   KNNBase& neighbours, std::vector<std::size_t>& rim)
{
    const double coincidenceLimit = 1e-5 * radius;
    // Neighbours are found faster when points come cell by cell.
    std::ranges::sort(rim, {}, [&](std::size_t i) { return std::pair(raster.cellOf(points[i]), i); });
    std::vector<std::size_t> around;
    std::erase_if(rim, [&](std::size_t i) {
        around.clear();
        neighbours.ProduceFRKNN(i, radius, around, false);
        const auto apart = std::ranges::find_if(
            around, [&](std::size_t j) { return points[i].distanceTo(points[j]) >= coincidenceLimit; });
        if (std::any_of(around.begin(), apart, [&](std::size_t j) { return j < i; })) return true;
        around.erase(around.begin(), apart);
        return !IsOutermost(points[i], points, around, radius);
    });
    std::ranges::sort(rim);
}

}  // namespace

std::vector<RyGePoint2d> GridBoundaryPoints(const std::vector<RyGePoint2d>& points, double spacing,
                                            KNNBase& neighbours, bool refine)
{
    constexpr double cellSizeInSpacings = 5.0;
    if (!(spacing > 0.0) || !std::isfinite(spacing)) return {};
    const double cellSize = cellSizeInSpacings * spacing;
    const CellRaster raster(points, cellSize, 1);
    const std::vector<char> outerCells = raster.outerCells();
    // The outer cells alone may hold no more than a sliver of the points there, and fall apart wherever the
    // rim passes on to another row of cells.
    const double reach = refine ? largestShareBeyond : 1.0;
    std::vector<std::size_t> rim;
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (raster.isNear(outerCells, points[i], reach)) rim.push_back(i);
    }
    if (refine) KeepOutermost(points, raster, cellSize, neighbours, rim);
    std::vector<RyGePoint2d> boundary;
    boundary.reserve(rim.size());
    for (const std::size_t i : rim)
        boundary.push_back(points[i]);
    return boundary;
}

}  // namespace Norvane::Ko::detail
