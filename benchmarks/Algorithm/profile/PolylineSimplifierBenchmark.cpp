/*
 * Times the simplification of a zigzag whose swings shrink from point to point, a hard case for a
 * method that splits at the farthest point.
 */
#include <benchmark/benchmark.h>

#include "norvane/Algorithm/profile/PolylineSimplifier.h"

namespace {

/// Each split cuts off a single point at the start.
void SimplifyZigzag(benchmark::State& state)
{
    const auto count = static_cast<int>(state.range(0));
    hull::PolylineSimplifier simplifier;
    // The height changes sign at each step and loses one in size: a count of 4 gives -4, 3, -2, 1.
    for (int i = 0; i < count; ++i)
        simplifier.points.push_back({1.0 * i, 1.0 * (i % 2 == 0 ? i - count : count - i)});
    simplifier.tolerance = 1e-6;
    for (auto _ : state)
        benchmark::DoNotOptimize(simplifier.DP());
}
BENCHMARK(SimplifyZigzag)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

}  // namespace
