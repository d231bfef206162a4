#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <map>
#include <vector>

#include "norvane/api/Shapes.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/fitting/HeightFieldFit.h"
#include "norvane/core/numeric/Quantile.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/operations/PointSpacing.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

PrimitiveSurfaceType ClassifyCurvaturePair(double k1, double k2, double flatRadius)
{
    const auto isFlat = [&](double k) { return std::abs(k) < 1.0 / flatRadius; };
    const auto isBent = [&](double k) { return std::abs(k) > 1.0 / flatRadius; };
    if (isFlat(k1) && isFlat(k2)) return PrimitiveSurfaceType::Flat;
    if (isBent(k1) && isBent(k2))
        return k1 * k2 > 0.0 ? PrimitiveSurfaceType::Dome : PrimitiveSurfaceType::Saddle;
    if ((isFlat(k1) && isBent(k2)) || (isBent(k1) && isFlat(k2))) return PrimitiveSurfaceType::Cylindrical;
    return PrimitiveSurfaceType::Unknown;
}

/// The points within `radius` of point `i`, merged in cells: where a scanner set them in lines or they crowd
/// on one side, all places count alike.
std::vector<MergedPoint> PlacesAround(PCDataDefault& data, std::size_t i, double radius)
{
    constexpr double cellsInRadius = 5.0;
    const RyGePoint3d centre = ToRyGePoint3d(data.pointAt(i));
    std::vector<std::size_t> around;
    data.getRadiusNeighbours(i, radius, around);
    std::map<std::array<int, 3>, MergedPoint> cells;
    for (const std::size_t k : around) {
        const RyGeVector3d offset = ToRyGePoint3d(data.pointAt(k)) - centre;
        const auto cellOf = [&](double x) {
            return static_cast<int>(std::floor(cellsInRadius * x / radius));
        };
        MergedPoint& cell =
            cells.try_emplace({cellOf(offset.x), cellOf(offset.y), cellOf(offset.z)}, MergedPoint{{}, 0.0})
                .first->second;
        cell.position += offset;
        cell.count += 1.0;
    }
    std::vector<MergedPoint> places;
    for (const auto& [cell, sum] : cells)
        places.push_back({centre + 1.0 / sum.count * sum.position.asVector()});
    return places;
}

/// How uncertain curvatures are that were fitted to these places: a standard deviation.
double UncertaintyOf(const HeightFieldRecord& field, const std::vector<MergedPoint>& places, double radius)
{
    // For places spread evenly over a disc, it is sqrt(72) / radius^2 times that of the mean height. The
    // median doesn't mind the far side of a pipe.
    constexpr double deviationsInMedian = 0.6745;
    std::vector<double> off;
    for (const MergedPoint& place : places)
        off.push_back(std::abs(field.heightOver(place.position)));
    return std::sqrt(72.0 / static_cast<double>(off.size())) * MedianOf(off) /
           (deviationsInMedian * radius * radius);
}

PrimitiveSurfaceType ClassifyLocalSurface(PCDataDefault& data, std::size_t i, double radius)
{
    constexpr double nearlyAll = 3.0;  // standard deviations
    // Fewer points tell too little of how a surface bends.
    constexpr double fewestSpacings = 6.0;
    std::vector<std::size_t> around;
    data.getRadiusNeighbours(i, radius, around);
    if (around.empty()) return PrimitiveSurfaceType::Unknown;
    radius = std::max(radius, fewestSpacings * MeanSpacing(data, SpacingBy::six, 100));
    const std::vector<MergedPoint> places = PlacesAround(data, i, radius);
    HeightFieldRecord field;
    FitLocalHeightField(field, ToRyGePoint3d(data.pointAt(i)), places, nullptr);
    ComputePrincipalCurvatures(field);
    const double noise = nearlyAll * UncertaintyOf(field, places, radius);
    const auto certain = [&](double curvature) { return std::abs(curvature) > noise ? curvature : 0.0; };
    // What turns by 20 degrees from side to side is bent in any unit.
    constexpr double flatRadius = 6.0;
    return ClassifyCurvaturePair(certain(field.k1), certain(field.k2),
                                 std::max(flatRadius, flatRadius * radius));
}

}  // namespace

ErrorCode QuadricShapeExtract(PCDataHandle& handle, const Point3d& point, double radius, QuadricOption,
                              PrimitiveSurfaceType& type, void*, IProgressCallback*)
{
    constexpr double radiusFactor = 10.0;
    constexpr std::size_t neighbourCount = 10;
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr || data->size() < 2) return ErrorCode::Failed;
    if (!data->isIndexBuilt()) data->buildIndex(neighbourCount);
    const std::size_t nearest = data->getNearestPointIndex(point);
    if (nearest >= data->size()) return ErrorCode::Failed;
    auto* inMemory = dynamic_cast<PCDataDefault*>(data);
    type = inMemory != nullptr ? ClassifyLocalSurface(*inMemory, nearest, radiusFactor * radius)
                               : PrimitiveSurfaceType::Unknown;
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
