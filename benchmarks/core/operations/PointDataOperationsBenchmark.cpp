/*
 * Times the public point cloud operations on a scanned hall. Each benchmark wraps one call in a
 * lambda and gives it to TimeOperation, which makes a new data handle for each pass, runs the
 * lambda and reports the time it took by hand. The flag passed along decides whether the data are
 * prepared before the clock starts; where it is false, whatever the operation has to prepare
 * itself falls into its time. TwoSizes registers the benchmarks with the settings that this scheme
 * needs.
 */
#include <benchmark/benchmark.h>

#include <cstddef>
#include <vector>

#include "norvane/api/PointDataOperations.h"
#include "norvane/platform/Clock.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

/// Times `run` on fresh data, which is prepared beforehand if `prepare` says so.
template <class Run>
void TimeOperation(benchmark::State& state, bool prepare, Run run)
{
    const std::vector<Point3d> points = ScanOfHall(static_cast<std::size_t>(state.range(0))).hostPoints();
    for (auto _ : state) {
        PCDataHandle handle;
        PCDataFactory::getFactory().initializePCData(handle, points, prepare, nullptr);
        const ScopeDataHandle owner(handle);
        // The clock starts only after the handle is filled, so copying and preparing the points
        // stay out of the result.
        const double start = detail::SteadyMilliseconds();
        const ErrorCode code = run(handle);
        // The library expects seconds and the clock gives milliseconds: 250 ms are reported as
        // 0.25.
        state.SetIterationTime((detail::SteadyMilliseconds() - start) / 1000.0);
        if (code != ErrorCode::Success) {
            // This call only marks the run as failed; the loop has to be left by the break.
            state.SkipWithError("operation failed");
            break;
        }
    }
}

void TwoSizes(benchmark::internal::Benchmark* b)
{
    // UseManualTime makes the library take the times set in TimeOperation. Without it the making
    // of the data would be measured too.
    b->Arg(100000)->Arg(1000000)->UseManualTime()->Unit(benchmark::kMillisecond);
}

void InitializePointIndexOfHall(benchmark::State& state)
{
    TimeOperation(state, false, [](PCDataHandle& handle) { return InitializePointIndex(handle, nullptr); });
}
BENCHMARK(InitializePointIndexOfHall)->Apply(TwoSizes);

void GetNormalsOfHall(benchmark::State& state)
{
    TimeOperation(state, false, [](PCDataHandle& handle) {
        NormalEstimationResult result;
        return GetNormals(handle, result);
    });
}
BENCHMARK(GetNormalsOfHall)->Apply(TwoSizes);

void CalcOrientedNormalsOfHall(benchmark::State& state)
{
    TimeOperation(state, false, [](PCDataHandle& handle) {
        NormalEstimationResult result;
        return CalcNormals(handle, {1, 30, true}, result, nullptr);
    });
}
BENCHMARK(CalcOrientedNormalsOfHall)->Apply(TwoSizes);

void FastEstimateMeanDistanceOfHall(benchmark::State& state)
{
    TimeOperation(state, false, [](PCDataHandle& handle) {
        MeanDistanceResult result;
        return FastEstimateMeanDistance(handle, result);
    });
}
BENCHMARK(FastEstimateMeanDistanceOfHall)->Apply(TwoSizes);

void CheckPointIndexOfHall(benchmark::State& state)
{
    const std::vector<Point3d> points = ScanOfHall(static_cast<std::size_t>(state.range(0))).hostPoints();
    // The points are captured by reference, which holds because TimeOperation runs the lambda only
    // before it returns. They come from the same call that TimeOperation uses for its data.
    TimeOperation(state, true, [&](PCDataHandle& handle) {
        std::vector<int> indices;
        return CheckPointIndex(handle, points, indices);
    });
}
BENCHMARK(CheckPointIndexOfHall)->Apply(TwoSizes);

void CalcCurvaturesOfHall(benchmark::State& state)
{
    TimeOperation(state, true, [](PCDataHandle& handle) {
        CurvatureCalcOptions options;
        return CalcCurvatures(handle, options);
    });
}
// Fixes the run at one pass instead of letting the library repeat it until the time is steady.
BENCHMARK(CalcCurvaturesOfHall)->Apply(TwoSizes)->Iterations(1);

void RemoveOutliersOfHall(benchmark::State& state)
{
    TimeOperation(state, true, [](PCDataHandle& handle) {
        OutlierRemovalResult result;
        return RemovePCSparseOutliers(handle, {10, 1.5}, result, nullptr);
    });
}
BENCHMARK(RemoveOutliersOfHall)->Apply(TwoSizes);

void SmoothHall(benchmark::State& state)
{
    TimeOperation(state, true, [](PCDataHandle& handle) {
        SmoothOption option;
        SmoothedResult result;
        return SmoothPointCloud(handle, option, result, nullptr);
    });
}
BENCHMARK(SmoothHall)->Apply(TwoSizes);

void ExtractLineOfHall(benchmark::State& state)
{
    TimeOperation(state, false, [](PCDataHandle& handle) {
        Line line;
        return ExtractLine(handle, defaultLineOption(), line, nullptr);
    });
}
BENCHMARK(ExtractLineOfHall)->Apply(TwoSizes);

}  // namespace
}  // namespace Norvane::Ko
