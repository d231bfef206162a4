#include "norvane/Algorithm/segments/DiffGeoSegmentHandler.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <numeric>
#include <tuple>
#include <utility>

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/PointCloudSmoother.h"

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

std::vector<CurvatureClass> ClassesOfPoints(const PCDataDefault& surface, double spacing)
{
    const double unit = 30.0 * spacing;
    std::vector<CurvatureClass> classes(surface.size());
    for (std::size_t i = 0; i < classes.size(); ++i)
        classes[i] = ClassOfCurvatures(unit * surface.maxCurvatureAt(i), unit * surface.minCurvatureAt(i));
    return classes;
}

/// The indices of enough points to tell the surfaces from: near a scanner, where thousands crowd together, as
/// many as elsewhere. `spacing` is the mean one. All where it is 0.
std::vector<std::size_t> WithoutCrowds(const std::vector<RyGePoint3d>& points, double spacing)
{
    // An even surface has a dozen points in such a cell, and an edge twice as many.
    constexpr std::size_t most = 24;
    std::vector<std::size_t> kept;
    if (!(spacing > 0.0)) {
        kept.resize(points.size());
        std::iota(kept.begin(), kept.end(), std::size_t{0});
        return kept;
    }
    const double cellSize = 4.0 * spacing;
    using Cell = std::tuple<double, double, double>;  // whole numbers of any size
    std::vector<std::pair<Cell, std::size_t>> places;
    places.reserve(points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        const RyGeVector3d d = points[i] - points.front();
        places.push_back(
            {{std::floor(d.x / cellSize), std::floor(d.y / cellSize), std::floor(d.z / cellSize)}, i});
    }
    std::ranges::sort(places);
    for (std::size_t first = 0, end = 0; first < places.size(); first = end) {
        while (end < places.size() && places[end].first == places[first].first)
            ++end;
        const std::size_t count = end - first, left = std::min(count, most);
        for (std::size_t k = 0; k < left; ++k)
            kept.push_back(places[first + k * count / left].second);
    }
    std::ranges::sort(kept);
    return kept;
}

/// Turns regions of `surface`, which holds the `kept` ones of `points`, into regions of all: each other point
/// joins the one nearest to it.
void TakeInOthers(std::vector<detail::Region>& regions, PCDataDefault& surface,
                  const std::vector<std::size_t>& kept, const std::vector<RyGePoint3d>& points)
{
    std::vector<std::size_t> regionOfKept(kept.size());
    for (std::size_t r = 0; r < regions.size(); ++r) {
        for (std::size_t& i : regions[r]) {
            regionOfKept[i] = r;
            i = kept[i];
        }
    }
    std::vector<std::size_t> nearest;
    auto next = kept.begin();
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (next != kept.end() && *next == i) {
            ++next;
        } else {
            nearest.clear();
            surface.getKNN(ToPoint3d(points[i]), nearest, true);
            regions[regionOfKept[nearest.front()]].push_back(i);
        }
    }
}

}  // namespace

ErrorCode DiffGeoSegmentHandler::GrowRegionsByCurvatureClass(PCDataHandle& handle,
                                                             std::vector<detail::Region>& regions,
                                                             Progress& progress)
{
    constexpr double curvatureRadius = 20.0, connectionRadius = 3.0;  // in spacings
    Progress smoothing, fitting, growing;
    progress.createSubProgress(0.1, smoothing);
    std::vector<RyGePoint3d> smoothed;
    const ErrorCode result =
        PointCloudSmoother().SmoothPointsBilateral(handle, smoothed, smoothing, 32.0, 32.0);
    if (result != ErrorCode::Success) return result;

    const double spacing = handle.getDensity(1000, 6);
    const std::vector<std::size_t> kept = WithoutCrowds(smoothed, spacing);
    std::vector<Point3d> keptPoints;
    for (const std::size_t i : kept)
        keptPoints.push_back(ToPoint3d(smoothed[i]));
    PCDataDefault surface(std::move(keptPoints));
    progress.createSubProgress(0.8, fitting);
    if (!surface.buildIndex(10)) return ErrorCode::Failed;
    const ErrorCode code = surface.computeCurvatures(curvatureRadius * spacing, fitting);
    if (code != ErrorCode::Success) return code;
    const std::vector<CurvatureClass> classes = ClassesOfPoints(surface, spacing);

    RyGePoint3d lastPlace = {NAN, NAN, NAN};
    const auto findNeighbours = [&](std::size_t i, std::vector<std::size_t>& neighbours) {
        neighbours.clear();
        // Thousands of points in one place would each find all the others.
        const RyGePoint3d& place = smoothed[kept[i]];
        if (place != lastPlace) surface.getRadiusNeighbours(i, connectionRadius * spacing, neighbours);
        lastPlace = place;
    };
    const auto haveOneClass = [&](std::size_t i, std::size_t j) { return classes[i] == classes[j]; };
    progress.createSubProgress(0.1, growing);
    std::vector<detail::Region> found;
    const ErrorCode grown =
        detail::GrowRegions(surface.spatialOrder(), findNeighbours, haveOneClass, found, growing);
    if (grown != ErrorCode::Success) return grown;
    TakeInOthers(found, surface, kept, smoothed);
    std::ranges::move(found, std::back_inserter(regions));
    return ErrorCode::Success;
}
