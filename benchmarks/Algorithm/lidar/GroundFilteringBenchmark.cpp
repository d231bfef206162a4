/*
 * Times two ground filters on the same wavy landscape and compares their classes with the known
 * ones.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "norvane/api/Lidar.h"
#include "tests/support/Landscape.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

/// With the time that each call takes from new data on, and how much it tells right.
void FilterGround(benchmark::State& state, GroundFilterMethod method)
{
    const LandscapeScan scan = ScanLandscape(static_cast<std::size_t>(state.range(0)),
                                             [](double x, double) { return std::sin(x / 50.0); });
    GroundFilterOption option = defaultGroundFilterOption();
    // The rest of the options stay at their defaults, so that a difference between the two
    // captures comes from the method.
    option.method = method;
    for (auto _ : state) {
        TestData data(scan.points);
        GroundFilteringResult result;
        GroundFilteringEx(data.handle, result, option, nullptr);
        // Two shares are needed to judge a filter: one that called everything ground would do well
        // on the ground and fail on the others. The comparison is part of the timed loop.
        const ClassShares right = CompareClasses(scan, result.pointClasses);
        state.counters["ground"] = right.ground;
        state.counters["others"] = right.others;
    }
}
BENCHMARK_CAPTURE(FilterGround, byNeighbours, GroundFilterMethod::Morphological)
    ->Arg(100000)
    ->Arg(1000000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FilterGround, bySurface, GroundFilterMethod::LinearPrediction)
    ->Arg(100000)
    ->Arg(1000000)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
