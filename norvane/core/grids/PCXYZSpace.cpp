/*
 * Derives the side of cubic cells from the wanted number of points per cell, then leaves laying
 * and filling them to `build`.
 */
#include "norvane/core/grids/PCXYZSpace.h"

#include <algorithm>
#include <cmath>

#include "norvane/core/data/PointAccess.h"

using namespace Norvane::Ko;

namespace {

/// The size of the cells when about `cellCount` of them hold points.
double CellSizeFor(const RyGeVector3d& sides, std::size_t cellCount)
{
    constexpr double shareWithPoints = 0.3;
    const double shortest = std::min({sides.x, sides.y, sides.z});
    const auto ratio = [&](double side) { return std::floor(side / shortest + 0.5); };
    const double cells = std::floor(static_cast<double>(cellCount) / shareWithPoints);
    // Sides of 10, 20 and 10 with 60 filled cells want 200 in all. The box holds about 1 * 2 * 1
    // cubes of side 10, so each gets 100 cells, 5 along its side, and the size is 2. With fewer
    // cells than cubes, the shortest side itself is the size.
    const double cellsPerCube = std::floor(cells / (ratio(sides.x) * ratio(sides.y) * ratio(sides.z)));
    return shortest / std::floor(std::pow(cellsPerCube, 1.0 / 3.0) + 1.0);
}

}  // namespace

void PCXYZSpace::BuildGrid(PCDataBase& data, int pointsPerCell)
{
    BuildGridWithin(detail::BoxOfPoints(detail::PointAccess(data), data.size()), data, pointsPerCell);
}

void PCXYZSpace::BuildGridWithin(const BBox& box, PCDataBase& data, int pointsPerCell)
{
    // This comes first because the count is a divisor below.
    if (pointsPerCell < 1) return;
    BBox widened = box;
    widened.grow(detail::GridMarginFor(box.sides()));
    // The size follows from all points of the data, even those outside the box, which end up in no
    // cell.
    build(detail::PointAccess(data), data.size(), widened,
          CellSizeFor(widened.sides(), data.size() / pointsPerCell));
}
