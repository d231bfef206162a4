/*
 * Times three ways of clustering a scanned landscape: without examples, without examples but with
 * the ground filter as part of the call, and guided by example groups. The first and the last work
 * on given indices and need FilterGround on their data before the loop. The other hands the
 * options of the ground filter to the clustering call. In all three, one data object serves all
 * iterations.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <numeric>

#include "norvane/api/Lidar.h"
#include "tests/support/Landscape.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

LandscapeScan Hills(const benchmark::State& state)
{
    // The ground swings by 1 up and down along x, with a wave of about 314, and is level along y.
    return ScanLandscape(static_cast<std::size_t>(state.range(0)),
                         [](double x, double) { return std::sin(x / 50.0); });
}

std::vector<int> AllPoints(const LandscapeScan& scan)
{
    std::vector<int> indices(scan.points.size());
    std::iota(indices.begin(), indices.end(), 0);
    return indices;
}

/// Heights above the ground are what clusters differ in.
void FilterGround(TestData& data)
{
    // The result is dropped, since the call is made for what it leaves in the data.
    GroundFilteringResult ground;
    GroundFilteringEx(data.handle, ground, defaultGroundFilterOption(), nullptr);
}

void ClusterPoints(benchmark::State& state)
{
    const LandscapeScan scan = Hills(state);
    const std::vector<int> indices = AllPoints(scan);
    TestData data(scan.points);
    FilterGround(data);
    for (auto _ : state) {
        ClusterResult result;
        UnSupervisedClusteringEx(data.handle, indices, defaultCategoryClusteringOption(), result, nullptr);
        state.counters["score"] = result.score;
    }
}
BENCHMARK(ClusterPoints)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

void ClusterWhatStandsOnTheGround(benchmark::State& state)
{
    const LandscapeScan scan = Hills(state);
    TestData data(scan.points);
    for (auto _ : state) {
        ClusterResult result;
        UnSupervisedClusteringEx(data.handle, defaultGroundFilterOption(), defaultCategoryClusteringOption(),
                                 result, nullptr);
        state.counters["score"] = result.score;
    }
}
BENCHMARK(ClusterWhatStandsOnTheGround)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

void ClusterByExamples(benchmark::State& state)
{
    const LandscapeScan scan = Hills(state);
    const std::vector<int> indices = AllPoints(scan);
    std::vector<std::vector<int>> groups(2);
    // The first 1000 points serve as examples, ground in group 0 and all else in group 1. The scan
    // must therefore hold at least 1000 points.
    for (int i = 0; i < 1000; ++i)
        groups[scan.classes[i] == groundClass ? 0 : 1].push_back(i);
    TestData data(scan.points);
    FilterGround(data);
    for (auto _ : state) {
        SemiClusterResult result;
        SemiSupervisedClusteringEx(data.handle, indices, groups, {10, 2}, result, nullptr);
        state.counters["clusters"] = static_cast<double>(result.clusters.size());
    }
}
BENCHMARK(ClusterByExamples)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
