/*
 * Times single slices, a hundred slices at once, the points around a plane, and the rebuilding of
 * a profile from a section. All of them cut the same kind of hall, kept in one static handle, and
 * fetch it before their loops, so that scanning and preparing stay out of the time. Results are
 * made anew in each run.
 */
#include <benchmark/benchmark.h>

#include "norvane/api/Profiles.h"
#include "norvane/api/Slices.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

/// A scan of a hall, prepared once for all benchmarks of its size.
PCDataHandle& PreparedHall(std::size_t count)
{
    static PCDataHandle handle;
    // A change of size releases the old hall before the same handle is filled again, so two halls
    // aren't held at once. References from earlier calls then show the new data.
    if (handle.size() != count) {
        PCDataFactory::getFactory().destroyPCData(handle);
        PCDataFactory::getFactory().initializePCData(handle, ScanOfHall(count).hostPoints(), true, nullptr);
    }
    return handle;
}

void SingleSlice(benchmark::State& state)
{
    PCDataHandle& handle = PreparedHall(static_cast<std::size_t>(state.range(0)));
    for (auto _ : state) {
        SliceResult result;
        // The second argument of the benchmark is cast to the type of slice, here and in
        // HundredSlices.
        SlicePoints(handle, {{10, 6, 3}, {0, 0, 1}, static_cast<SliceType>(state.range(1))}, result, nullptr);
        benchmark::DoNotOptimize(result);
    }
}
// Each size is combined with each type, which makes four benchmarks.
BENCHMARK(SingleSlice)->ArgsProduct({{1'000'000, 10'000'000}, {0, 1}})->Unit(benchmark::kMillisecond);

void HundredSlices(benchmark::State& state)
{
    PCDataHandle& handle = PreparedHall(static_cast<std::size_t>(state.range(0)));
    for (auto _ : state) {
        std::vector<SliceResult> results;
        MultiSlicePoints(handle, {100, 0.06, {10, 6, 0}, {0, 0, 1}, static_cast<SliceType>(state.range(1))},
                         results, nullptr);
        benchmark::DoNotOptimize(results);
    }
}
BENCHMARK(HundredSlices)->ArgsProduct({{1'000'000, 10'000'000}, {0, 1}})->Unit(benchmark::kMillisecond);

void PointsAroundPlane(benchmark::State& state)
{
    PCDataHandle& handle = PreparedHall(static_cast<std::size_t>(state.range(0)));
    for (auto _ : state) {
        PointsFromSlicePlaneResult result;
        GetPointsFromSlicePlane(handle, {30.0, {10, 6, 3}, {0, 0, 1}}, result, nullptr);
        benchmark::DoNotOptimize(result);
    }
}
BENCHMARK(PointsAroundPlane)->Arg(1'000'000)->Arg(10'000'000)->Unit(benchmark::kMillisecond);

/// A thick slice, so that the section has a hundredth of the points.
void ProfileOfSection(benchmark::State& state)
{
    PCDataHandle& handle = PreparedHall(static_cast<std::size_t>(state.range(0)));
    SliceResult slice;
    // Cut once, ahead of the loop, so that the time covers the rebuilding alone.
    SlicePoints(handle, {{10, 6, 3}, {0, 0, 1}, SliceType::Projection}, slice, nullptr);
    // The identity, which leaves the axes of the section as they are.
    const double frame[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
    for (auto _ : state) {
        ProfileReconstructResult result;
        ProfileReconstruct(slice.points2d, frame, {}, {}, result, nullptr);
        benchmark::DoNotOptimize(result);
    }
    // The argument is the size of the hall, so this tells how many points the rebuilding really
    // got.
    state.counters["points"] = static_cast<double>(slice.points2d.size());
}
BENCHMARK(ProfileOfSection)->Arg(1'000'000)->Arg(10'000'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
