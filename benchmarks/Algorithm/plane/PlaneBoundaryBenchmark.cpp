/*
 * Times the boundary modes 0 to 4 on a flat, slightly noisy plate. The plane is fitted once ahead
 * of the loop, so the time covers the boundary step alone.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "norvane/Algorithm/plane/PlaneBoundary.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

void BoundaryOfPlate(benchmark::State& state, int mode)
{
    // The plate measures 4 x 3, so 12 / count is the area for one point and its root the spacing:
    // about 0.049 for 5000 points.
    const double spacing = std::sqrt(12.0 / static_cast<double>(state.range(0)));
    Scene scene(spacing, 0.002);
    scene.addRectangle({0, 0, 0}, {4, 0, 0}, {0, 3, 0});
    scene.shuffle();
    PlaneInfo plane;
    plane.points = scene.points();
    FitPlaneInfo(plane, plane.points);
    for (auto _ : state) {
        ExtractPlaneBoundaryByMethod(plane, spacing, mode);
        benchmark::DoNotOptimize(plane.boundaryPoints.data());
    }
}

// Shared by the registrations below, so that the modes are compared at equal sizes.
void SizesOfPlates(benchmark::internal::Benchmark* benchmark)
{
    for (const int count : {5000, 100000, 1000000})
        benchmark->Arg(count);
    benchmark->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(BoundaryOfPlate, curves, 0)->Apply(SizesOfPlates);
BENCHMARK_CAPTURE(BoundaryOfPlate, convexHull, 1)->Apply(SizesOfPlates);
BENCHMARK_CAPTURE(BoundaryOfPlate, concaveHull, 2)->Apply(SizesOfPlates);
BENCHMARK_CAPTURE(BoundaryOfPlate, rectangle, 3)->Apply(SizesOfPlates);
BENCHMARK_CAPTURE(BoundaryOfPlate, chain, 4)->Apply(SizesOfPlates);

}  // namespace
}  // namespace Norvane::Ko
