/*
 * Times two ways to split a hall into segments. Both have the same signature, so one function runs
 * either through a pointer. Each run loads the same points into new data: the time includes this,
 * and no run starts from data that another has worked on.
 */
#include "norvane/api/Segments.h"

#include <benchmark/benchmark.h>

#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

using Operation = ErrorCode (*)(PCDataHandle&, const SegmentOption&, std::vector<PCDataHandle>&,
                                IProgressCallback*);

void SegmentHall(benchmark::State& state, Operation segment)
{
    const std::vector<Point3d> points = ScanOfHall(static_cast<std::size_t>(state.range(0))).hostPoints();
    for (auto _ : state) {
        TestData data(points);
        NewData segments;
        segment(data.handle, defaultSegmentOption(), segments.handles, nullptr);
        state.counters["segments"] = static_cast<double>(segments.handles.size());
    }
}
BENCHMARK_CAPTURE(SegmentHall, byNormals, SegmentPoints)
    ->Arg(100000)
    ->Arg(1000000)
    ->Unit(benchmark::kMillisecond);
// Runs once for each size, whereas the library chooses the number of runs for the benchmark above.
BENCHMARK_CAPTURE(SegmentHall, byCurvatures, SegmentPoints_Diff)
    ->Arg(100000)
    ->Arg(1000000)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
