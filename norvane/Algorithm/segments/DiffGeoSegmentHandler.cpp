#include "norvane/Algorithm/segments/DiffGeoSegmentHandler.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <utility>

#include "norvane/core/data/ScannedSurface.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/grids/CellLists.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/operations/PointCloudSmoother.h"
#include "norvane/core/operations/PointSpacing.h"

using namespace Norvane::Ko;

namespace {

/// How a surface bends: like a ball, hardly in at least one direction, like a saddle, or sharply in one
/// direction and a little in the other.
enum class CurvatureClass : unsigned char { Ball, Flat, Saddle, Edge };

/// Takes the principal curvatures at a point, in 1 / (30 mean spacings): per metre for points 3 cm apart.
CurvatureClass ClassOfCurvatures(double k1, double k2)
{
    constexpr double threshold = 0.05;
    const double gaussian = k1 * k2, mean = (k1 + k2) / 2.0;
    // Where the neighbours don't determine a surface, it counts as flat.
    if (!std::isfinite(gaussian * mean)) return CurvatureClass::Flat;
    if (gaussian > threshold) return CurvatureClass::Ball;
    if (std::abs(gaussian * mean) < threshold) return CurvatureClass::Flat;
    return gaussian < -threshold ? CurvatureClass::Saddle : CurvatureClass::Edge;
}

/// Turns the places of regions into the points that these stand for.
void TakeInPoints(std::vector<detail::Region>& regions, const detail::ScannedSurface& surface)
{
    const detail::CellLists<std::size_t> points(surface.size(), surface.placeOfPoint(),
                                                [](std::size_t i) { return i; });
    for (detail::Region& region : regions) {
        detail::Region found;
        for (const std::size_t place : region)
            std::ranges::copy(points.of(place), std::back_inserter(found));
        region = std::move(found);
    }
}

}  // namespace

ErrorCode DiffGeoSegmentHandler::GrowRegionsByCurvatureClass(PCDataHandle& handle,
                                                             std::vector<detail::Region>& regions,
                                                             Progress& progress)
{
    constexpr double connectionRadius = 3.0, curvatureUnit = 30.0;  // in spacings
    Progress smoothing, fitting, growing;
    progress.createSubProgress(0.1, smoothing);
    std::vector<RyGePoint3d> smoothed;
    const ErrorCode result = PointCloudSmoother().SmoothPointsBilateral(handle, smoothed, smoothing);
    if (result != ErrorCode::Success) return result;

    PCDataBase& data = *GetPCData(handle);
    const double gap = detail::PointSpacing(data, detail::SpacingBy::six).mean();
    // Of an even scan with as many points to an area: those in lines are closer together than the lines.
    const double spacing = std::sqrt(gap * detail::MeanSpacing(data, detail::SpacingBy::six));
    detail::ScannedSurface surface(ToPoint3dVector(smoothed), spacing);
    progress.createSubProgress(0.8, fitting);
    std::vector<CurvatureClass> classes;
    for (const detail::Curvatures& own : surface.curvatures(fitting))
        classes.push_back(
            ClassOfCurvatures(curvatureUnit * spacing * own.max, curvatureUnit * spacing * own.min));
    if (classes.empty()) return ErrorCode::Cancelled;

    const auto findNeighbours = [&](std::size_t i, std::vector<std::size_t>& neighbours) {
        neighbours.clear();
        surface.index().ProduceFRKNN(i, connectionRadius * gap, neighbours, false);
    };
    const auto haveOneClass = [&](std::size_t i, std::size_t j) { return classes[i] == classes[j]; };
    progress.createSubProgress(0.1, growing);
    std::vector<detail::Region> found;
    const ErrorCode grown =
        detail::GrowRegions(surface.index().spatialOrder(), findNeighbours, haveOneClass, found, growing);
    if (grown != ErrorCode::Success) return grown;
    TakeInPoints(found, surface);
    std::ranges::move(found, std::back_inserter(regions));
    return ErrorCode::Success;
}
