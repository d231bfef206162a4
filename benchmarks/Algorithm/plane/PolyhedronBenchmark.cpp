/*
 * Times three steps of turning scanned boxes into models: finding and snapping the edges between
 * known sides, merging coplanar sides, and the whole extraction from loose points. The first two
 * get the points already sorted by side, through the labels of the scene. The last starts from
 * shuffled points.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <utility>

#include "norvane/Algorithm/plane/PlaneIntersectionLines.h"
#include "norvane/Algorithm/plane/PlaneMerger.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

constexpr int houses = 5;

/// The outsides of boxes of 10 x 8 x 6.
Scene ScanOfHouses(std::size_t pointCount)
{
    // One box has 2 * (80 + 60 + 48) = 376, all five 1880. With 100,000 points the spacing is
    // sqrt(0.0188), about 0.14.
    constexpr double surface = 2 * (10 * 8 + 10 * 6 + 8 * 6);
    Scene scene(std::sqrt(houses * surface / static_cast<double>(pointCount)), 0.002);
    // The boxes are 10 long and start 15 apart, which leaves gaps of 5. Their fronts, backs,
    // bottoms and tops lie in common planes, so coplanar sides of different houses do occur.
    for (int i = 0; i < houses; ++i)
        scene.addBox({15.0 * i, 0, 0}, {15.0 * i + 10, 8, 6});
    return scene;
}

/// The points of each side of each house.
std::vector<std::vector<RyGePoint3d>> SidesOfHouses(std::size_t pointCount)
{
    const Scene scene = ScanOfHouses(pointCount);
    // The labels are used as indices without a check, so there must be a list for each of the 6 *
    // 5 sides.
    std::vector<std::vector<RyGePoint3d>> sides(6 * houses);
    for (std::size_t i = 0; i < scene.size(); ++i)
        sides[scene.labels()[i]].push_back(scene.points()[i]);
    return sides;
}

void EdgesOfHouses(benchmark::State& state)
{
    std::vector<PlaneInfo> planes;
    for (std::vector<RyGePoint3d>& points : SidesOfHouses(static_cast<std::size_t>(state.range(0)))) {
        // The reference holds until the next emplace_back, which may move the planes elsewhere.
        PlaneInfo& plane = planes.emplace_back();
        plane.points = std::move(points);
        FitPlaneInfo(plane, plane.points);
    }
    std::vector<LineInterval> edges;
    for (auto _ : state) {
        // The list outlives the loop for the counter, so it is emptied here, or edges would pile
        // up from run to run.
        edges.clear();
        // Estimated inside the loop, so it is part of the time. The limit for snapping below grows
        // with it.
        const double spacing = EstimatePointSpacing(planes);
        ComputePlaneIntersectionLines(planes, {.spacing = spacing}, edges, DummyProgress::instance());
        SnapPolyhedronEdges(edges, 6.0 * spacing);
    }
    state.counters["edges"] = static_cast<double>(edges.size());
}
BENCHMARK(EdgesOfHouses)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

void MergeSidesOfHouses(benchmark::State& state)
{
    const std::vector<std::vector<RyGePoint3d>> sides =
        SidesOfHouses(static_cast<std::size_t>(state.range(0)));
    std::vector<std::vector<RyGePoint3d>> groups;
    for (auto _ : state) {
        // Merging changes the groups in place, so each run needs a fresh copy. The time includes
        // making it.
        groups = sides;
        PlaneMerger::MergeCoplanarPlanes(groups, 0.01, 1.0, 0.01);
    }
    state.counters["planes"] = static_cast<double>(groups.size());
}
BENCHMARK(MergeSidesOfHouses)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

void ModelHouses(benchmark::State& state)
{
    Scene scene = ScanOfHouses(static_cast<std::size_t>(state.range(0)));
    scene.shuffle();
    const std::vector<Point3d> points = scene.hostPoints();
    AutoPlaneOption option = defaultAutoPlanePreciseOption();
    option.computeBoundary = true;
    for (auto _ : state) {
        // Made anew in each run, so that a run can't profit from what an earlier one prepared. Its
        // cost is in the time.
        TestData data(points);
        PlaneResult result;
        AutoExtractPlane_Precise(data.handle, option, result, nullptr);
        state.counters["planes"] = static_cast<double>(result.planes.size());
        state.counters["edges"] = static_cast<double>(result.edges.size());
    }
}
BENCHMARK(ModelHouses)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
