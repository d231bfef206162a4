/*
 * Buckets scattered points into a uniform grid whose cell size comes from the points themselves.
 * The mean reach to the nearest neighbours gives the step, the bounding box gives the origin and
 * size, and a last pass files each point's index under its cell. When no usable step comes out,
 * the grid goes back before any cell is allocated.
 */
#include "norvane/Algorithm/BSpline/ClassifyGrids.h"

#include <algorithm>
#include <cmath>

#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

/// Two dense groups of points far apart would otherwise ask for any number of cells.
constexpr double mostCells = 1e7;

/// The step, doubled until the grid has few enough cells; 0 when no step divides the extent.
double AffordableStep(double step, const RyGeVector2d& extent)
{
    if (!std::isfinite(extent.x / step) || !std::isfinite(extent.y / step)) return 0.0;
    // Doubling the step cuts the cells to about a quarter. An extent of 1e6 by 1e6 with step 1
    // ends at step 512, with about 3.8e6 cells.
    while ((extent.x / step + 3.0) * (extent.y / step + 3.0) > mostCells)
        step *= 2.0;
    return step;
}

}  // namespace

double MeanReach(const std::vector<RyGePoint2d>& points, int neighbourCount)
{
    if (points.size() < 2) return 0.0;
    KNNProducer index(&points);
    index.SetK(neighbourCount);

    double sum = 0.0;
    std::vector<std::size_t> nearest;
    for (const std::size_t i : index.spatialOrder()) {
        index.ProduceKNN(i, nearest, false);
        sum += points[i].distanceTo(points[nearest.back()]);
    }
    return sum / static_cast<double>(points.size());
}

OrderingGrid ClassifyGrids(const std::vector<RyGePoint2d>& points, int neighbourCount)
{
    OrderingGrid grid;
    const double reach = MeanReach(points, neighbourCount);
    // Written as a negation so that a NaN reach ends here too, not just 0.
    if (!(reach > 0.0)) return grid;

    RyGePoint2d low = points.front(), high = low;
    for (const RyGePoint2d& p : points) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y)};
    }
    grid.minPoint = low;
    grid.step = AffordableStep(reach, high - low);
    if (grid.step == 0.0) return grid;

    grid.gridX = grid.columnOf(high.x) + 2;
    grid.gridY = grid.rowOf(high.y) + 2;
    // The index at which the row after the last one would start is the number of cells.
    const std::size_t cellCount = grid.cell(0, grid.gridY);
    grid.sets.resize(cellCount);
    grid.status.resize(cellCount, GridStatus::Empty);
    for (std::size_t i = 0; i < points.size(); ++i) {
        const std::size_t cell = grid.cell(grid.columnOf(points[i].x), grid.rowOf(points[i].y));
        grid.sets[cell].push_back(i);
        grid.status[cell] = GridStatus::Boundary;
    }
    return grid;
}

}  // namespace Norvane::Ko::detail
