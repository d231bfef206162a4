/*
 * Times the road filter on a made-up town, with and without the detection of curbs, from new data
 * in each iteration.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "norvane/api/Lidar.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

/// `count` points of a town, about 0.25 apart: streets 6 wide and 60 apart between pavements, and gardens
/// with few points on the ground.
std::vector<Point3d> Town(std::size_t count)
{
    constexpr double spacing = 0.25, period = 60.0;
    // Side of the square town: about 79 for 100,000 points and 250 for 1,000,000.
    const double size = spacing * std::sqrt(static_cast<double>(count));
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0.0, size), share(0.0, 1.0);
    std::vector<Point3d> points;
    while (points.size() < count) {
        const double x = place(random), y = place(random);
        // Distance to the nearest street centre, which lies at 30 in each period of 60. Adding
        // size keeps the second value from going negative, as 0.1 * x is at most a tenth of it.
        const double toStreet = std::min(std::abs(std::fmod(x + 0.1 * y, period) - period / 2.0),
                                         std::abs(std::fmod(y - 0.1 * x + size, period) - period / 2.0));
        // Drops nine in ten of the garden points; the loop goes on drawing until count is reached.
        if (toStreet > 5.0 && share(random) > 0.1) continue;
        // Streets lie 0.15 below all else, which makes the step of a curb 3 from the centre.
        points.push_back({x, y, toStreet < 3.0 ? 0.0 : 0.15});
    }
    return points;
}

void FindRoads(benchmark::State& state, bool curbs)
{
    const std::vector<Point3d> points = Town(static_cast<std::size_t>(state.range(0)));
    RoadNetworkFilterOption option;
    option.detectCurbs = curbs;
    for (auto _ : state) {
        TestData data(points);
        RoadFeatureResult result;
        RoadNetworkFilteringEx(data.handle, option, result, nullptr);
        state.counters["lines"] = result.lineCount;
        // The cast comes before the product, so that it cannot overflow an int.
        state.counters["cells"] = static_cast<double>(result.rasterRows) * result.rasterColumns;
    }
}
BENCHMARK_CAPTURE(FindRoads, edges, false)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FindRoads, curbs, true)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
