#include "norvane/Algorithm/building/LevelledCloud.h"

#include <cmath>

#include "norvane/core/data/PointAccess.h"
#include "norvane/core/grids/BoxWithoutStrays.h"

namespace Norvane::Ko::detail {

void LevelledCloud::buildGrid(double cellSize, PCXYZSpace& grid) const
{
    BBox widened = box;
    widened.grow(cellSize);
    grid.BuildGrid(*data, widened, cellSize);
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
