/*
 * Times the bounds that enclose pieces of curves and the test whether two bounds are apart. One
 * benchmark samples a helix once and then computes its oriented bounds and tangent cone on each
 * pass. The other fills 1000 random bounds before the loop and times only the pair test.
 */
#include <benchmark/benchmark.h>

#include <array>
#include <cmath>
#include <random>
#include <vector>

#include "norvane/geometry/kernel/BoundRecord.h"
#include "norvane/geometry/kernel/DirectionCone.h"

namespace Norvane::Ko::detail {
namespace {

/// A helix of one turn, as the intersection code samples a curve.
SampleList SampleHelix(int steps)
{
    SampleList list;
    for (int i = 0; i <= steps; ++i) {
        const double t = 6.28 * i / steps;
        // Each sample holds six numbers, the point (cos t, sin t, t) followed by its derivative
        // (-sin t, cos t, 1).
        list.insertAfterCurrent(std::array{std::cos(t), std::sin(t), t, -std::sin(t), std::cos(t), 1.0});
    }
    return list;
}

void BoundCurvePiece(benchmark::State& state)
{
    const int steps = static_cast<int>(state.range(0));
    const SampleList list = SampleHelix(steps);
    for (auto _ : state) {
        BoundRecord bound;
        DirectionCone cone;
        benchmark::DoNotOptimize(ComputeOrientedBounds(list, 3, 0, list.tail(), 6.28 / steps, bound, 0.0));
        benchmark::DoNotOptimize(BuildTangentCone(list, 3, 0, list.tail(), cone));
    }
}
BENCHMARK(BoundCurvePiece)->Arg(8)->Arg(80);

/// Pairs of flat parallelepipeds (1) or of boxes (0), half of which meet.
void PairsOfBounds(benchmark::State& state)
{
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> unit(-1.0, 1.0);
    std::vector<BoundRecord> bounds(1000);
    for (BoundRecord& bound : bounds) {
        const auto vector = [&](double size) {
            return DoubleVector{size * unit(engine), size * unit(engine), size * unit(engine)};
        };
        // The three edges shrink from 1.0 over 0.5 to 0.1, which makes the shapes flat.
        const DoubleVector edges[] = {vector(1.0), vector(0.5), vector(0.1)}, corner = vector(0.5);
        if (state.range(0) == 0) {
            InitBoundRecordAsBox(bound, 3, corner.data(), (corner + edges[0]).data());
        } else {
            InitBoundRecordFromVectors(bound, corner, 3, edges);
        }
    }
    std::size_t i = 0;
    for (auto _ : state) {
        // The pairs run through the array with different strides: 0 with 1, 1 with 8, 200 with
        // 401. A bound is not paired with itself, since 6 * i + 1 is odd and so no multiple of
        // 1000.
        benchmark::DoNotOptimize(
            BoundRecord::isDisjoint(bounds[i % 1000], bounds[(i * 7 + 1) % 1000], 1e-10));
        ++i;
    }
}
BENCHMARK(PairsOfBounds)->Arg(0)->Arg(1);

}  // namespace
}  // namespace Norvane::Ko::detail
