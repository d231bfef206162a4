#include "norvane/core/grids/PCSpace.h"

#include <algorithm>
#include <cmath>

#include "norvane/core/data/PointAccess.h"

using namespace Norvane::Ko;

namespace {

/// Cells along each axis when about `cellCount` of all cells hold points.
int CellsPerAxis(std::size_t cellCount)
{
    constexpr double shareWithPoints = 0.3;
    const double cells = std::floor(static_cast<double>(cellCount) / shareWithPoints);
    return static_cast<int>(std::pow(cells, 1.0 / 3.0) + 1.0);
}

/// The edge of the cube with as much surface as a box. Points lie on surfaces, so that cells of one size hold
/// as many points in the box as in the cube.
double EdgeOfCubeLike(const RyGeVector3d& sides)
{
    return std::sqrt((sides.x * sides.y + sides.y * sides.z + sides.z * sides.x) / 3.0);
}

}  // namespace

void PCSpace::BuildGrid(PCDataBase& data, int pointsPerCell)
{
    BuildGridWithin(detail::BoxOfPoints(detail::PointAccess(data), data.size()), data, pointsPerCell);
}

void PCSpace::BuildGridWithin(const BBox& box, PCDataBase& data, int pointsPerCell)
{
    build(box, data, pointsPerCell, [this](int n, const RyGeVector3d&) { ConstructGrid(n, n, n); });
}

void PCSpace::BuildCubesWithin(const BBox& box, PCDataBase& data, int pointsPerCell)
{
    build(box, data, pointsPerCell, [this](int n, const RyGeVector3d& sides) {
        // Between floor and ceiling there is always a layer that keeps them apart.
        constexpr int fewest = 3;
        const double edge = EdgeOfCubeLike(sides) / n;
        const auto cellsAlong = [&](double side) {
            return std::max(fewest, static_cast<int>(side / edge + 0.5));
        };
        ConstructGrid(cellsAlong(sides.x), cellsAlong(sides.y), cellsAlong(sides.z));
    });
}

template <class Construct>
void PCSpace::build(const BBox& box, PCDataBase& data, int pointsPerCell, const Construct& construct)
{
    BBox widened = box;
    widened.grow(detail::GridMarginFor(box.sides()));
    if (data.size() == 0 || pointsPerCell < 1 || !std::isfinite(widened.sides().length())) return;
    const detail::PointAccess points(data);

    construct(CellsPerAxis(data.size() / pointsPerCell), widened.sides());
    box_ = widened;
    int i = 0, j = 0, k = 0;
    fill(
        data.size(), [&](std::size_t p) { return GetGrid(points[p], i, j, k); },
        [&](std::size_t p) { return points[p]; });
}

void PCSpace::UpdateGrid(const RyGePoint3d& p)
{
    int i = 0, j = 0, k = 0;
    if (PCGrid* cell = GetGrid(p, i, j, k)) cell->PushBack(p);
}

BBox PCSpace::GetGridBox(int i, int j, int k) const
{
    const RyGeVector3d sides = box_.sides();
    const RyGeVector3d side = {sides.x / sizeX(), sides.y / sizeY(), sides.z / sizeZ()};
    const RyGePoint3d corner = box_.orOrigin().minimum + RyGeVector3d{i * side.x, j * side.y, k * side.z};
    return {corner, corner + side};
}
