#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "norvane/Algorithm/plane/BoundaryTrace.h"

namespace Norvane::Ko::detail {
namespace {

/// A band of points that winds up and down, as streets and rims with many bays do.
void WindingBand(benchmark::State& state)
{
    constexpr std::size_t neighbours = 25;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> share(0.0, 1.0);
    std::vector<RyGePoint2d> points;
    for (int i = 0; i < state.range(0); ++i) {
        const double along = 0.01 * i;
        points.push_back({along, 5.0 * std::sin(0.05 * along) + 5.0 * share(random)});
    }
    std::vector<RyGePoint2d> polygon;
    for (auto _ : state)
        benchmark::DoNotOptimize(TraceBoundaryPolygon(points, neighbours, polygon));
    state.counters["corners"] = static_cast<double>(polygon.size());
}
BENCHMARK(WindingBand)->Arg(100000)->Arg(400000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko::detail
