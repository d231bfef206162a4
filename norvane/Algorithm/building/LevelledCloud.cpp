#include "norvane/Algorithm/building/LevelledCloud.h"

#include <algorithm>
#include <cmath>

#include "norvane/core/data/PointAccess.h"
#include "norvane/core/grids/BoxWithoutStrays.h"

namespace Norvane::Ko::detail {

namespace {

struct CellLayout {
    BBox box;
    double cellSize = 0.0;

    /// Whether the cells are so much larger than asked for that a building can't be made out.
    bool isMuchCoarserThan(double requested) const
    {
        constexpr double tooCoarse = 2.0, fewestLayers = 15.0;
        return cellSize > tooCoarse * requested ||
               (cellSize > requested && box.sides().z < fewestLayers * cellSize);
    }
};

/// The box with one more cell on each side, and the smallest cells from `cellSize` on, in steps of 2 %, of
/// which it takes no more than a grid holds. The grid itself would double them, and storeys would run into
/// each other.
CellLayout LayCells(const BBox& box, double cellSize)
{
    constexpr double step = 1.02, mostCells = 1e6;
    for (;; cellSize *= step) {
        BBox widened = box;
        widened.grow(cellSize);
        const RyGeVector3d sides = widened.sides();
        const auto cellsAlong = [&](double side) {
            return std::floor((side + 2.0 * gridMargin) / cellSize + 1.0);
        };
        if (!(cellsAlong(sides.x) * cellsAlong(sides.y) * cellsAlong(sides.z) > mostCells))
            return {widened, cellSize};
    }
}

}  // namespace

void LevelledCloud::buildGrid(double cellSize, PCXYZSpace& grid) const
{
    // Up to one point in 50 to each side lies on what the scanner saw out of the windows.
    constexpr StrayPoints views = {.oneIn = 50, .distance = 0.25};
    CellLayout layout = LayCells(box, cellSize);
    if (layout.isMuchCoarserThan(cellSize)) layout = LayCells(BoxWithoutStrays(*data, views), cellSize);
    grid.BuildGrid(*data, layout.box, layout.cellSize);
}

ErrorCode RotateCloudToUp(PCDataBase& data, const RyGeVector3d& up, LevelledCloud& cloud, Progress& progress)
{
    constexpr double shortest = 1e-12;
    const double length = up.length();
    if (!(length > shortest) || !std::isfinite(length)) return ErrorCode::InvalidInput;

    const PlaneFrame frame({}, up.normalized());
    const PointAccess points(data);
    std::vector<Point3d> turned(points.size());
    ProgressTicker ticker(progress, points.size());
    for (std::size_t i = 0; i < turned.size(); ++i) {
        if (ticker.tick(i)) return ErrorCode::Cancelled;
        const RyGePoint3d p = points[i];
        const RyGePoint2d place = frame.project(p);
        turned[i] = {place.x, place.y, frame.height(p)};
    }
    cloud.frame = frame;
    cloud.data = std::make_unique<PCDataDefault>(std::move(turned));
    cloud.box = BoxWithoutStrays(*cloud.data);
    return ErrorCode::Success;
}

double SpacingInBuilding(PCDataBase* data, std::size_t samples)
{
    if (data == nullptr || data->size() < 2) return 0.0;
    const double spacing = data->getDensity(samples, 5);
    return std::isfinite(spacing) ? spacing : 0.0;
}

}  // namespace Norvane::Ko::detail
