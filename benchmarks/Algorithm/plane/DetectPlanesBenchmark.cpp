#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

#include "norvane/api/Planes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

struct Face {
    RyGePoint3d corner;
    RyGeVector3d normal;
};

/// A two-storey house of eight rooms with doors and windows, tables and chairs: 60 planes of more than a
/// square metre.
class House {
public:
    explicit House(double spacing) : scene_(spacing, 0.003)
    {
        for (int room = 0; room < 8; ++room) {
            const int column = room % 2, row = room / 2 % 2, storey = room / 4;
            // No two rooms are in line, so that all planes differ.
            const RyGePoint3d low = {5.2 * column + 0.03 * room, 4.2 * row + 0.04 * room,
                                     3.0 * storey + 0.05 * room};
            addRoom(low, low + RyGeVector3d{4.8, 3.9, 2.5 - 0.1 * (room % 4)});
            if (room < 6) addTable(low + RyGeVector3d{1.0, 1.0, 0.74});
        }
        addRoom({-0.4, -0.4, -0.3}, {10.9, 9.0, 6.4});
        scene_.addClutter(scene_.size() / 50, {0, 0, 0}, {10, 8, 6});
        scene_.shuffle();
    }

    const Scene& scene() const { return scene_; }
    const std::vector<Face>& faces() const { return faces_; }
    /// The face of a point, or none.
    int faceOf(std::size_t point) const
    {
        const auto face = faceOfLabel_.find(scene_.labels()[point]);
        return face == faceOfLabel_.end() ? -1 : face->second;
    }

private:
    /// A wall with an opening in the middle, made of the four pieces around it.
    void addWall(const RyGePoint3d& corner, const RyGeVector3d& along, const RyGeVector3d& up)
    {
        const RyGeVector3d a = 0.4 * along, b = 0.2 * along, c = 0.3 * up, d = 0.4 * up;
        addPiece(corner, a, up);
        addPiece(corner + a + b, a, up);
        addPiece(corner + a, b, c);
        addPiece(corner + a + c + d, b, c);
        faces_.push_back({corner, along.crossProduct(up).normalized()});
    }
    void addPiece(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2)
    {
        faceOfLabel_[scene_.addRectangle(corner, side1, side2)] = static_cast<int>(faces_.size());
    }
    void addRoom(const RyGePoint3d& low, const RyGePoint3d& high)
    {
        const RyGeVector3d x = {high.x - low.x, 0, 0}, y = {0, high.y - low.y, 0}, z = {0, 0, high.z - low.z};
        addWall(low, x, z);
        addWall(low + y, x, z);
        addWall(low, y, z);
        addWall(low + x, y, z);
        addPiece(low, x, y);
        faces_.push_back({low, {0, 0, 1}});
        addPiece(low + z, x, y);
        faces_.push_back({low + z, {0, 0, 1}});
    }
    void addTable(const RyGePoint3d& corner)
    {
        addPiece(corner, {1.2, 0, 0}, {0, 1.0, 0});
        faces_.push_back({corner, {0, 0, 1}});
        for (const double x : {0.05, 1.15})
            scene_.addCylinder(corner + RyGeVector3d{x, 0.1, -0.7}, {0, 0, 0.7}, 0.03);
    }

    Scene scene_;
    std::vector<Face> faces_;
    std::map<int, int> faceOfLabel_;
};

double DistanceFrom(const Face& face, const RyGePoint3d& p)
{
    return std::abs((p - face.corner).dotProduct(face.normal));
}

/// How the planes found compare with the house: the counters tell the faces found once, and the worst normal
/// (degrees), offset (mm) and share of a face's own points (percent).
void Judge(const House& house, const std::vector<Plane>& planes, benchmark::State& state)
{
    const std::vector<RyGePoint3d>& points = house.scene().points();
    std::vector<double> own(house.faces().size(), 0.0);
    for (std::size_t i = 0; i < points.size(); ++i) {
        const int face = house.faceOf(i);
        if (face < 0) continue;
        const auto isNear = [&](const Face& other) { return DistanceFrom(other, points[i]) <= 0.01; };
        own[face] += std::ranges::count_if(house.faces(), isNear) <= 1;
    }
    double once = 0.0, worstNormal = 0.0, worstOffset = 0.0, worstShare = 100.0;
    for (std::size_t f = 0; f < house.faces().size(); ++f) {
        const Face& face = house.faces()[f];
        std::vector<const Plane*> matches;
        for (const Plane& plane : planes) {
            const double sine = ToRyGeVector3d(plane.normal).crossProduct(face.normal).length();
            if (sine < 0.01 && DistanceFrom(face, ToRyGePoint3d(plane.centre)) < 0.01)
                matches.push_back(&plane);
        }
        if (matches.size() != 1) continue;
        ++once;
        const Plane& plane = *matches.front();
        const double sine = ToRyGeVector3d(plane.normal).crossProduct(face.normal).length();
        worstNormal = std::max(worstNormal, std::asin(sine) * 180.0 / std::numbers::pi);
        worstOffset = std::max(worstOffset, 1000.0 * DistanceFrom(face, ToRyGePoint3d(plane.centre)));
        const auto isOwn = [&](const Point3d& p) {
            const auto isNear = [&](const Face& other) {
                return DistanceFrom(other, ToRyGePoint3d(p)) <= 0.01;
            };
            return std::ranges::count_if(house.faces(), isNear) <= 1;
        };
        worstShare = std::min(worstShare, 100.0 * std::ranges::count_if(plane.points, isOwn) / own[f]);
    }
    state.counters["faces"] = static_cast<double>(house.faces().size());
    state.counters["found once"] = once;
    state.counters["planes"] = static_cast<double>(planes.size());
    state.counters["normal"] = worstNormal;
    state.counters["offset"] = worstOffset;
    state.counters["share"] = worstShare;
}

void PlanesOfHouse(benchmark::State& state)
{
    const double count = static_cast<double>(state.range(0));
    const House house(0.0193 * std::sqrt(3e6 / count));
    PCDataHandle handle;
    const ScopeDataHandle owner(handle);
    PCDataFactory::getFactory().initializePCData(handle, house.scene().hostPoints(), true, nullptr);
    PlaneDetectOption option = defaultPlaneDetectOption({0, 0, 1}, 0.01);
    option.filterSmallPlanes = true;
    option.useDirection = false;
    PlaneResult result;
    for (auto _ : state) {
        result = {};
        std::vector<PlaneEdge> edges;
        DetectPlanes(handle, option, result, edges, nullptr);
    }
    Judge(house, result.planes, state);
    state.counters["points"] = static_cast<double>(house.scene().size());
}
BENCHMARK(PlanesOfHouse)->Arg(100'000)->Arg(1'000'000)->Arg(3'000'000)->Unit(benchmark::kMillisecond);

PCDataHandle& PreparedHall(std::int64_t count)
{
    static PCDataHandle handle;
    if (handle.size() != static_cast<std::size_t>(count)) {
        PCDataFactory::getFactory().destroyPCData(handle);
        const Scene scene = ScanOfHall(static_cast<std::size_t>(count));
        PCDataFactory::getFactory().initializePCData(handle, scene.hostPoints(), true, nullptr);
    }
    return handle;
}

void PlanesWithEdgesAndRims(benchmark::State& state)
{
    PCDataHandle& handle = PreparedHall(state.range(0));
    for (auto _ : state) {
        PlaneResult result;
        AutoExtractPlane(handle, defaultAutoPlaneOption(), result, nullptr);
        state.counters["planes"] = static_cast<double>(result.planes.size());
    }
}
BENCHMARK(PlanesWithEdgesAndRims)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

void PickedPlane(benchmark::State& state)
{
    PCDataHandle& handle = PreparedHall(state.range(0));
    for (auto _ : state) {
        Plane plane;
        ExtractContiguousPlane(handle, {3, 3, 0}, defaultPlaneOption(), plane, nullptr);
        benchmark::DoNotOptimize(plane);
    }
}
BENCHMARK(PickedPlane)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
