#include <benchmark/benchmark.h>

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

/// Normals of a scan as they come, and turned to one side of their surfaces.
void EstimateNormals(benchmark::State& state, bool orient)
{
    const std::vector<Point3d> points = ScanOfHall(static_cast<std::size_t>(state.range(0))).hostPoints();
    for (auto _ : state) {
        PCDataDefault data(points);
        data.prepare(DummyProgress::instance(), orient, 10, true);
        benchmark::DoNotOptimize(data.getNormals().data());
    }
}
BENCHMARK_CAPTURE(EstimateNormals, plain, false)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(EstimateNormals, oriented, true)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
