#include "norvane/Algorithm/segments/GeometrySegmentHandler.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <span>
#include <utility>

#include "norvane/core/data/PointAccess.h"
#include "norvane/core/orientation/NormalAdjuster.h"

using namespace Norvane::Ko;

namespace {

/// A point with the plane of its surface.
struct SurfacePoint {
    RyGePoint3d position;
    RyGeVector3d normal;
    /// Mean squared distance of the points around from the plane.
    double thickness = 0.0;
    /// Squared distance of the farthest neighbour.
    double reach = 0.0;
    /// Whether the point lies in the plane of its neighbours. Beside an edge that may be the other face.
    bool isInPlaneAround = true;
};

/// The points in an order in which neighbours are close together in memory.
struct Surface {
    std::vector<SurfacePoint> points;
    detail::NeighbourLists neighbours;
};

std::vector<std::size_t> SpatialOrder(const PCDataBase& data)
{
    if (const auto* inMemory = dynamic_cast<const PCDataDefault*>(&data)) return inMemory->spatialOrder();
    std::vector<std::size_t> order(data.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    return order;
}

Surface ReadSurface(PCDataBase& data, const std::vector<std::size_t>& order)
{
    std::vector<int> places(order.size());
    for (std::size_t place = 0; place < order.size(); ++place)
        places[order[place]] = static_cast<int>(place);

    Surface surface = {{}, {data.size(), data.getK()}};
    surface.points.reserve(data.size());
    const detail::PointAccess positions(data);
    std::vector<std::size_t> neighbours;
    for (const std::size_t i : order) {
        SurfacePoint point = {positions[i], ToRyGeVector3d(data.normalAt(i))};
        neighbours.clear();
        data.getKNNOfIndex(i, neighbours);
        RyGeVector3d sum;
        for (const std::size_t j : neighbours) {
            const RyGeVector3d offset = positions[j] - point.position;
            sum += offset;
            point.reach = std::max(point.reach, offset.lengthSquared());
            surface.neighbours.add(places[j]);
        }
        surface.neighbours.endList();
        const double count = std::max<double>(neighbours.size(), 1.0), residual = data.fitResidualAt(i);
        const double height = sum.dotProduct(point.normal) / count;
        point.thickness = std::isnan(residual) ? std::numeric_limits<double>::infinity() : residual / count;
        point.isInPlaneAround = height * height < point.thickness;
        surface.points.push_back(point);
    }
    return surface;
}

/// The places of all points, by how thick the surface is there and then by their indices.
std::vector<std::size_t> FlattestFirst(const Surface& surface, const std::vector<std::size_t>& order)
{
    struct Seed {
        double thickness;
        std::size_t index, place;
    };
    std::vector<Seed> seeds;
    seeds.reserve(order.size());
    for (std::size_t place = 0; place < order.size(); ++place)
        seeds.push_back({surface.points[place].thickness, order[place], place});
    std::ranges::sort(seeds, {}, [](const Seed& seed) { return std::pair(seed.thickness, seed.index); });
    std::vector<std::size_t> places(seeds.size());
    std::ranges::transform(seeds, places.begin(), &Seed::place);
    return places;
}

/// Near an edge, planes fitted to the points around bend from one face to the other. So each point takes the
/// flattest plane in which it lies, its own or that of a neighbour.
void StraightenPlanes(Surface& surface)
{
    // A cosine. Points in the plane around them turn it less: where a scanner's line runs round a corner, the
    // plane of its beam would be the flattest of all.
    constexpr double sharpBend = 0.5;
    std::vector<SurfacePoint> straight = surface.points;
    for (std::size_t i = 0; i < straight.size(); ++i) {
        const SurfacePoint& own = surface.points[i];
        for (const int j : surface.neighbours.of(static_cast<int>(i))) {
            const SurfacePoint& other = surface.points[j];
            const double height = (own.position - other.position).dotProduct(other.normal);
            const double thickness = other.thickness + height * height;
            if (!(thickness < straight[i].thickness)) continue;
            if (own.isInPlaneAround && std::abs(own.normal.dotProduct(other.normal)) < sharpBend) continue;
            straight[i].normal = other.normal;
            straight[i].thickness = thickness;
        }
    }
    surface.points = std::move(straight);
}

/// Normals without length enclose no angle with any other.
bool NormalsWithinAngle(const RyGeVector3d& a, const RyGeVector3d& b, double cosine)
{
    // Parallel normals enclose an angle of 0 whatever rounding makes of them.
    constexpr double rounding = 1e-14;
    const double lengths = std::sqrt(a.lengthSquared() * b.lengthSquared());
    return lengths > 0.0 && std::abs(a.dotProduct(b)) >= (cosine - rounding) * lengths;
}

/// Whether a neighbour belongs to a face behind that of a point, such as the other side of a thin wall.
bool LiesBehind(const SurfacePoint& point, const SurfacePoint& neighbour)
{
    // In shares of the distance to the farthest neighbour, and in standard deviations of the surface: two
    // faces lie at least two of them apart.
    constexpr double steepest = 0.5, noise = 1.8;
    const double depth = (neighbour.position - point.position).dotProduct(point.normal);
    return depth * depth > steepest * steepest * point.reach &&
           depth * depth > noise * noise * std::min(point.thickness, neighbour.thickness);
}

}  // namespace

ErrorCode GeometrySegmentHandler::GrowRegionsByNormals(PCDataBase& data, double angle,
                                                       std::vector<detail::Region>& regions,
                                                       Progress& progress)
{
    const std::vector<std::size_t> order = SpatialOrder(data);
    Surface surface = ReadSurface(data, order);
    const std::vector<std::size_t> seeds = FlattestFirst(surface, order);
    // Two rounds reach as far as the neighbourhoods that an edge cuts.
    StraightenPlanes(surface);
    StraightenPlanes(surface);

    const auto findNeighbours = [&](std::size_t i, std::vector<std::size_t>& neighbours) {
        const std::span<const int> found = surface.neighbours.of(static_cast<int>(i));
        neighbours.assign(found.begin(), found.end());
    };
    const auto belongTogether = [&, cosine = std::cos(angle)](std::size_t i, std::size_t j) {
        const SurfacePoint &point = surface.points[i], &neighbour = surface.points[j];
        return NormalsWithinAngle(point.normal, neighbour.normal, cosine) && !LiesBehind(point, neighbour);
    };
    const std::size_t first = regions.size();
    const ErrorCode code = detail::GrowRegions(seeds, findNeighbours, belongTogether, regions, progress);
    for (detail::Region& region : std::span(regions).subspan(first))
        std::ranges::transform(region, region.begin(), [&](std::size_t place) { return order[place]; });
    return code;
}
