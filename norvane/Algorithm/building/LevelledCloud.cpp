#include "norvane/Algorithm/building/LevelledCloud.h"

#include <algorithm>
#include <cmath>

#include "norvane/core/data/PointAccess.h"
#include "norvane/core/grids/BoxWithoutStrays.h"
#include "norvane/core/operations/PointSpacing.h"

namespace Norvane::Ko::detail {

namespace {

struct CellLayout {
    BBox box;
    double cellSize = 0.0;

    /// Whether the cells are too large to make out a building.
    bool isTooCoarse(double spacing) const
    {
        constexpr double largestInSpacings = 8.0, fewestLayers = 15.0;
        return cellSize > largestInSpacings * spacing || box.sides().z < fewestLayers * cellSize;
    }
};

/// The box with one more cell on each side, and the smallest cells from `cellSize` on, in steps of 2 %, of
/// which it takes no more than `mostCells`. The grid itself would double them, and storeys would run into
/// each other.
CellLayout LayCells(const BBox& box, double cellSize, double mostCells)
{
    constexpr double step = 1.02;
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

void LevelledCloud::buildGrid(double spacing, double cellSizeInSpacings, PCXYZSpace& grid) const
{
    const double cellSize = cellSizeInSpacings * spacing;
    // Few buildings need the many cells, which take over 100 MB.
    constexpr double usualCells = 1e6, mostCells = 4e6;
    CellLayout layout = LayCells(box, cellSize, usualCells);
    if (layout.cellSize > cellSize && layout.isTooCoarse(spacing)) {
        layout = LayCells(box, cellSize, mostCells);
        grid.AllowCells(mostCells);
    }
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
    const double spacing = MeanSpacing(*data, SpacingBy::five, samples);
    return std::isfinite(spacing) ? spacing : 0.0;
}

double LargestSpacingInBuilding(PCDataBase& data, double spacing, double share)
{
    constexpr double samplingError = 1.2;
    const double largest =
        PointSpacing(data, SpacingBy::five).around(std::min(share, PointSpacing::nearlyAll));
    return largest > samplingError * spacing ? largest : spacing;
}

}  // namespace Norvane::Ko::detail
