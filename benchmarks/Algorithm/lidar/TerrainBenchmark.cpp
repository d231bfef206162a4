/*
 * Times the extraction of terrain points and the segmentation of a whole scene on the same hills.
 * Both make new data in each iteration; the first also checks its outcome against the known
 * classes.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "norvane/api/Lidar.h"
#include "tests/support/Landscape.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

LandscapeScan ScanHills(const benchmark::State& state)
{
    // Hills of 5 up and down, with slopes of up to 0.1 along x.
    return ScanLandscape(static_cast<std::size_t>(state.range(0)),
                         [](double x, double) { return 5.0 * std::sin(x / 50.0); });
}

/// With the time that each call takes from new data on, and how much it tells right.
void ExtractTerrain(benchmark::State& state)
{
    const LandscapeScan scan = ScanHills(state);
    for (auto _ : state) {
        TestData data(scan.points);
        TerrainExtractResult result;
        ExtractTerrainPoints(data.handle, {}, result, nullptr);
        // The result lists terrain points only, but the comparison needs a class for each point.
        // All therefore start as not ground, and the listed ones are changed; the indices refer to
        // the order of scan.points.
        std::vector<std::uint8_t> classes(scan.points.size(), nonGroundClass);
        for (const int i : result.terrainIndices)
            classes[i] = groundClass;
        const ClassShares right = CompareClasses(scan, classes);
        state.counters["ground"] = right.ground;
        state.counters["others"] = right.others;
    }
}
BENCHMARK(ExtractTerrain)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

void SegmentScene(benchmark::State& state)
{
    const LandscapeScan scan = ScanHills(state);
    for (auto _ : state) {
        TestData data(scan.points);
        ObjectSegmentResult result;
        SceneSegment(data.handle, {}, result, nullptr);
        state.counters["segments"] = static_cast<double>(result.segments.size());
    }
}
BENCHMARK(SegmentScene)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
