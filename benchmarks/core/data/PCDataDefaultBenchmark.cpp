#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

/// The counter is the most memory that the whole process has held so far, so run this one alone.
void MemoryOfPreparedPoints(benchmark::State& state)
{
    const std::vector<Point3d> points = ScanOfHall(static_cast<std::size_t>(state.range(0))).hostPoints();
    for (auto _ : state) {
        PCDataDefault data(points);
        data.prepare(DummyProgress::instance(), false, 10, true);
        benchmark::DoNotOptimize(data.getNormals().data());
    }
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    state.counters["peak GB"] = static_cast<double>(usage.ru_maxrss) / 1e6;
}
BENCHMARK(MemoryOfPreparedPoints)->Arg(10'000'000)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
