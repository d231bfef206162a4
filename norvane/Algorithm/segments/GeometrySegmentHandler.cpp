/*
 * Grows smooth regions over the neighbour graph of the points, starting at the flattest ones.
 * FindFaces supplies normals, neighbours and an order of the points; seeds, neighbours and
 * comparisons all speak of places in that order, not of point indices. GrowRegions appends regions
 * of places, which are turned into point indices before the method returns.
 */
#include "norvane/Algorithm/segments/GeometrySegmentHandler.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>
#include <utility>

#include "norvane/core/data/ScannedFaces.h"

using namespace Norvane::Ko;

namespace {

/// The places of all points, by the residuals of their planes and then by their indices.
std::vector<std::size_t> FlattestFirst(const PCDataBase& data, const std::vector<std::size_t>& order)
{
    struct Seed {
        double residual;
        std::size_t index, place;
    };
    std::vector<Seed> seeds;
    seeds.reserve(order.size());
    for (const std::size_t i : order) {
        const double residual = data.fitResidualAt(i);
        // NaN would break the strict ordering that the sort needs. As infinity, such points become
        // seeds last.
        seeds.push_back(
            {std::isnan(residual) ? std::numeric_limits<double>::infinity() : residual, i, seeds.size()});
    }
    // Equal residuals fall back on the point index, so ties don't depend on how `order` arranges
    // the points.
    std::ranges::sort(seeds, {}, [](const Seed& seed) { return std::pair(seed.residual, seed.index); });
    std::vector<std::size_t> places(seeds.size());
    std::ranges::transform(seeds, places.begin(), &Seed::place);
    return places;
}

/// Normals without length enclose no angle with any other.
bool NormalsWithinAngle(const RyGeVector3d& a, const RyGeVector3d& b, double cosine)
{
    // Parallel normals enclose an angle of 0 whatever rounding makes of them.
    constexpr double rounding = 1e-14;
    const double lengths = std::sqrt(a.lengthSquared() * b.lengthSquared());
    // An angle of 0 gives a cosine of 1, which a computed 0.9999999999999999 still passes thanks
    // to the margin.
    return lengths > 0.0 && std::abs(a.dotProduct(b)) >= (cosine - rounding) * lengths;
}

}  // namespace

ErrorCode GeometrySegmentHandler::GrowRegionsByNormals(PCDataBase& data, double angle,
                                                       std::vector<detail::Region>& regions,
                                                       Progress& progress)
{
    const detail::ScannedFaces faces = detail::FindFaces(data);
    const auto findNeighbours = [&](std::size_t i, std::vector<std::size_t>& neighbours) {
        const std::span<const int> found = faces.neighbours.of(static_cast<int>(i));
        neighbours.assign(found.begin(), found.end());
    };
    const auto belongTogether = [&, cosine = std::cos(angle)](std::size_t i, std::size_t j) {
        const detail::FacePoint &point = faces.points[i], &neighbour = faces.points[j];
        return NormalsWithinAngle(point.normal, neighbour.normal, cosine) && !LiesBehind(point, neighbour);
    };
    const std::size_t first = regions.size();
    const ErrorCode code = detail::GrowRegions(FlattestFirst(data, faces.order), findNeighbours,
                                               belongTogether, regions, progress);
    // Regions that the caller brought along hold indices already and must not be translated again.
    // After a cancellation this still runs, for the regions finished before it.
    for (detail::Region& region : std::span(regions).subspan(first))
        std::ranges::transform(region, region.begin(), [&](std::size_t place) { return faces.order[place]; });
    return code;
}
