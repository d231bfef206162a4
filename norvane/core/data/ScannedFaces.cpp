#include "norvane/core/data/ScannedFaces.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

#include "norvane/core/data/PointAccess.h"

namespace Norvane::Ko::detail {

namespace {

std::vector<std::size_t> SpatialOrder(const PCDataBase& data)
{
    if (const auto* inMemory = dynamic_cast<const PCDataDefault*>(&data)) return inMemory->spatialOrder();
    std::vector<std::size_t> order(data.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    return order;
}

ScannedFaces ReadFaces(PCDataBase& data)
{
    const std::vector<std::size_t> order = SpatialOrder(data);
    std::vector<int> places(order.size());
    for (std::size_t place = 0; place < order.size(); ++place)
        places[order[place]] = static_cast<int>(place);

    ScannedFaces faces = {{}, {data.size(), data.getK()}, order};
    faces.points.reserve(data.size());
    const PointAccess positions(data);
    std::vector<std::size_t> neighbours;
    for (const std::size_t i : order) {
        FacePoint point = {positions[i], ToRyGeVector3d(data.normalAt(i))};
        neighbours.clear();
        data.getKNNOfIndex(i, neighbours);
        RyGeVector3d sum;
        for (const std::size_t j : neighbours) {
            const RyGeVector3d offset = positions[j] - point.position;
            sum += offset;
            point.reach = std::max(point.reach, offset.lengthSquared());
            faces.neighbours.add(places[j]);
        }
        faces.neighbours.endList();
        const double count = std::max<double>(neighbours.size(), 1.0), residual = data.fitResidualAt(i);
        const double height = sum.dotProduct(point.normal) / count;
        const bool hasPlane = point.normal != RyGeVector3d();
        point.thickness =
            !hasPlane || std::isnan(residual) ? std::numeric_limits<double>::infinity() : residual / count;
        point.isInPlaneAround = hasPlane && height * height < point.thickness;
        faces.points.push_back(point);
    }
    return faces;
}

/// Near an edge, planes fitted to the points around bend from one face to the other. So each point takes the
/// flattest plane in which it lies, its own or that of a neighbour.
void StraightenPlanes(ScannedFaces& faces)
{
    // A cosine. Points in the plane around them turn it less: where a scanner's line runs round a corner, the
    // plane of its beam would be the flattest of all.
    constexpr double sharpBend = 0.5;
    std::vector<FacePoint> straight = faces.points;
    for (std::size_t i = 0; i < straight.size(); ++i) {
        const FacePoint& own = faces.points[i];
        for (const int j : faces.neighbours.of(static_cast<int>(i))) {
            const FacePoint& other = faces.points[j];
            const double height = (own.position - other.position).dotProduct(other.normal);
            const double thickness = other.thickness + height * height;
            if (!(thickness < straight[i].thickness)) continue;
            if (own.isInPlaneAround && std::abs(own.normal.dotProduct(other.normal)) < sharpBend) continue;
            straight[i].normal = other.normal;
            straight[i].thickness = thickness;
        }
    }
    faces.points = std::move(straight);
}

}  // namespace

ScannedFaces FindFaces(PCDataBase& data)
{
    ScannedFaces faces = ReadFaces(data);
    // Two rounds reach as far as the neighbourhoods that an edge cuts.
    StraightenPlanes(faces);
    StraightenPlanes(faces);
    return faces;
}

bool LiesBehind(const FacePoint& point, const FacePoint& neighbour)
{
    // In shares of the distance to the farthest neighbour, and in standard deviations of the surface: two
    // faces lie at least two of them apart.
    constexpr double steepest = 0.5, noise = 1.8;
    const double depth = (neighbour.position - point.position).dotProduct(point.normal);
    return depth * depth > steepest * steepest * point.reach &&
           depth * depth > noise * noise * std::min(point.thickness, neighbour.thickness);
}

}  // namespace Norvane::Ko::detail
