#include "norvane/Algorithm/plane/GridBoundaryPoints.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "norvane/Algorithm/plane/CellRaster.h"

namespace Norvane::Ko::detail {

namespace {

std::array<int, 8> CellsAround(const CellRaster& raster, int cell)
{
    const int above = cell + raster.columns(), below = cell - raster.columns();
    return {below - 1, below, below + 1, cell - 1, cell + 1, above - 1, above, above + 1};
}

/// For every cell whether its points may belong to the rim.
std::vector<char> CellsOfRim(const CellRaster& raster)
{
    const auto isInner = [&](int cell) {
        return std::ranges::all_of(CellsAround(raster, cell), [&](int c) { return raster.isOccupied(c); });
    };
    const std::vector<char> outer = raster.outerCells();
    std::vector<char> rim = outer;
    for (int cell = 0; cell < raster.cellCount(); ++cell) {
        if (outer[cell] == 0) continue;
        for (const int beside : {cell - 1, cell + 1, cell - raster.columns(), cell + raster.columns()})
            rim[beside] = raster.isOccupied(beside) && !isInner(beside) ? 1 : 0;
    }
    return rim;
}

/// The same with all cells around the outer ones. With fewer the points would fall apart wherever the rim
/// passes on to another row of cells, and nobody could walk along them.
std::vector<char> CellsNearRim(const CellRaster& raster)
{
    const std::vector<char> outer = raster.outerCells();
    std::vector<char> near = outer;
    for (int cell = 0; cell < raster.cellCount(); ++cell) {
        if (outer[cell] == 0) continue;
        for (const int neighbour : CellsAround(raster, cell))
            near[neighbour] = 1;
    }
    return near;
}

/// Whether next to nothing lies beyond `p`, seen from its neighbours within `radius`.
bool IsOutermost(const RyGePoint2d& p, const std::vector<RyGePoint2d>& points,
                 const std::vector<std::size_t>& neighbours, double radius)
{
    constexpr double leastShareCovered = 0.7;
    RyGeVector2d outwards;
    for (const std::size_t i : neighbours)
        outwards += (p - points[i]).normalizeInPlace();
    outwards.normalizeInPlace();
    double beyond = -std::numeric_limits<double>::infinity();
    for (const std::size_t i : neighbours)
        beyond = std::max(beyond, outwards.dotProduct(points[i] - p));
    // A point with nothing at all beyond it is a stray one or the tip of a corner.
    return beyond > 0.0 && 1.0 - beyond / radius > leastShareCovered;
}

}  // namespace

std::vector<RyGePoint2d> GridBoundaryPoints(const std::vector<RyGePoint2d>& points, double spacing,
                                            KNNBase& neighbours, bool refine)
{
    constexpr double cellSizeInSpacings = 5.0, coincidenceLimit = 1e-6;
    if (!(spacing > 0.0) || !std::isfinite(spacing)) return {};
    const double cellSize = cellSizeInSpacings * spacing;
    const CellRaster raster(points, cellSize, 1);
    const std::vector<char> rim = refine ? CellsOfRim(raster) : CellsNearRim(raster);

    std::vector<RyGePoint2d> boundary;
    std::vector<char> taken(points.size());
    std::vector<std::size_t> around;
    const auto isTaken = [&](const RyGePoint2d& p) {
        return std::ranges::any_of(around, [&](std::size_t i) {
            return taken[i] != 0 && p.distanceTo(points[i]) < coincidenceLimit;
        });
    };
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (rim[raster.cellOf(points[i])] == 0) continue;
        if (refine) {
            around.clear();
            neighbours.ProduceFRKNN(i, cellSize, around, false);
            if (!IsOutermost(points[i], points, around, cellSize) || isTaken(points[i])) continue;
            taken[i] = 1;
        }
        boundary.push_back(points[i]);
    }
    return boundary;
}

}  // namespace Norvane::Ko::detail
