/*
 * Times the segmentation of objects on a level plain. SegmentObjects passes the indices of all
 * points and reuses one data object, while FilterGroundAndSegmentObjects makes new data in each
 * iteration and leaves the ground to the call.
 */
#include <benchmark/benchmark.h>

#include <numeric>

#include "norvane/api/Lidar.h"
#include "tests/support/Landscape.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

LandscapeScan ScanPlain(const benchmark::State& state)
{
    return ScanLandscape(static_cast<std::size_t>(state.range(0)), [](double, double) { return 0.0; });
}

/// Of data that is prepared already.
void SegmentObjects(benchmark::State& state)
{
    const LandscapeScan scan = ScanPlain(state);
    TestData data(scan.points);
    std::vector<int> indices(scan.points.size());
    std::iota(indices.begin(), indices.end(), 0);
    LiDARDataSegmentResult warmUp;
    // An untimed first call, so that whatever it prepares and keeps in the data is not charged to
    // the loop. Without it, the mean would depend on the number of iterations.
    LiDARObjectSegmentEx(data.handle, indices, {}, warmUp, nullptr);
    for (auto _ : state) {
        LiDARDataSegmentResult result;
        LiDARObjectSegmentEx(data.handle, indices, {}, result, nullptr);
        state.counters["objects"] = static_cast<double>(result.objects.size());
    }
}
BENCHMARK(SegmentObjects)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

/// With the time that the call takes from new data on.
void FilterGroundAndSegmentObjects(benchmark::State& state)
{
    const LandscapeScan scan = ScanPlain(state);
    for (auto _ : state) {
        // Has to stay inside the loop, or later iterations could profit from what an earlier call
        // left in the data.
        TestData data(scan.points);
        LiDARDataSegmentResult result;
        LiDARDataSegmentEx(data.handle, {}, {}, result, nullptr);
        state.counters["objects"] = static_cast<double>(result.objects.size());
    }
}
BENCHMARK(FilterGroundAndSegmentObjects)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
