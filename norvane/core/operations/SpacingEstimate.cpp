#include <algorithm>
#include <cmath>
#include <cstddef>
#include <tuple>
#include <utility>
#include <vector>

#include "norvane/api/PointDataOperations.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/PointAccess.h"
#include "norvane/core/grids/BoxWithoutStrays.h"
#include "norvane/core/operations/DataAccess.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// Square cells over the cloud as seen from above, `side` in each direction.
class DensityGrid {
public:
    DensityGrid(const BBox& box, int side)
        : side_(side),
          low_{box.minimum.x, box.minimum.y},
          width_{box.sides().x / (side - 1), box.sides().y / (side - 1)}
    {
    }

    std::size_t cellCount() const { return static_cast<std::size_t>(side_) * side_; }

    /// Cells are numbered by rows, from the lowest y on.
    std::size_t cellOf(const RyGePoint3d& p) const
    {
        return static_cast<std::size_t>(step(p.y, low_.y, width_.y)) * side_ + step(p.x, low_.x, width_.x);
    }

private:
    int step(double value, double low, double width) const
    {
        // Not a number without any extent: everything then lies in cell 0.
        const double cells = (value - low) / width;
        return cells > 0.0 ? static_cast<int>(std::min(cells, side_ - 1.0)) : 0;
    }

    int side_;
    Point2d low_, width_;
};

/// The points in a cell of the grid, `count` in all. Of those in one place, where scanners put what they
/// missed, only one: together they have no spacing.
std::vector<Point3d> PlacesIn(std::size_t cell, const DensityGrid& grid, const PointAccess& points,
                              std::size_t count)
{
    std::vector<Point3d> part;
    part.reserve(count);
    for (std::size_t i = 0; i < points.size(); ++i) {
        const RyGePoint3d p = points[i];
        if (grid.cellOf(p) == cell) part.push_back(ToPoint3d(p));
    }
    const auto coordinates = [](const Point3d& p) { return std::tie(p.x, p.y, p.z); };
    std::vector<Point3d> places = part;
    std::ranges::sort(places, {}, coordinates);
    places.erase(std::ranges::unique(places, {}, coordinates).begin(), places.end());
    return places.size() < part.size() ? places : part;
}

/// The points of the fullest among some `n` / 1000 cells.
std::vector<Point3d> DensestPart(PCDataBase& data)
{
    const PointAccess points(data);
    // Each cell that is full only of points in one place takes another pass. There is one for each station.
    constexpr int mostPasses = 10;
    const std::size_t n = points.size(), pointsPerCell = n < 1000 ? n / 2 : 1000;
    const int side = std::max(2, static_cast<int>(std::sqrt(static_cast<float>(n / pointsPerCell))));
    const DensityGrid grid(BoxWithoutStrays(data), side);
    std::vector<std::size_t> counts(grid.cellCount());
    for (std::size_t i = 0; i < n; ++i)
        ++counts[grid.cellOf(points[i])];

    std::vector<Point3d> densest;
    for (int pass = 0; pass < mostPasses; ++pass) {
        const auto fullest = std::ranges::max_element(counts);
        if (*fullest <= 2 * densest.size()) break;  // about as dense at most
        std::vector<Point3d> places = PlacesIn(fullest - counts.begin(), grid, points, *fullest);
        if (places.size() > densest.size()) densest = std::move(places);
        *fullest = 0;
    }
    return densest;
}

}  // namespace

ErrorCode FastEstimateMeanDistance(PCDataHandle& handle, MeanDistanceResult& result)
{
    constexpr std::size_t neighbourCount = 10;
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr) return ErrorCode::InvalidInput;
    if (data->size() < 2) return ErrorCode::Failed;

    PCDataDefault part(DensestPart(*data));
    // A single point has no spacing, nor have coordinates that are not numbers.
    if (!part.buildIndex(neighbourCount)) return ErrorCode::Failed;
    result.meanDistance = part.getDensity(1000, neighbourCount);
    return ErrorCode::Success;
}

ErrorCode EstimateLiDARType(PCDataHandle& handle, LiDARTypeResult& result)
{
    constexpr double sparseFrom = 0.5;
    MeanDistanceResult spacing;
    const ErrorCode code = FastEstimateMeanDistance(handle, spacing);
    if (code != ErrorCode::Success) return code;
    result.meanDistance = spacing.meanDistance;
    result.type = spacing.meanDistance > sparseFrom ? 1 : 0;
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
