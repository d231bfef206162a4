#include <benchmark/benchmark.h>

#include <cmath>

#include "norvane/Algorithm/plane/PlaneBoundary.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

void BoundaryOfPlate(benchmark::State& state, BoundaryMethod method)
{
    const auto count = static_cast<double>(state.range(0));
    Scene scene(std::sqrt(12.0 / count), 0.002);
    scene.addRectangle({0, 0, 0}, {4, 0, 0}, {0, 3, 0});
    scene.shuffle();
    PlaneInfo plane;
    plane.points = scene.points();
    FitPlaneInfo(plane, plane.points);
    for (auto _ : state) {
        ExtractPlaneBoundary(plane, method);
        benchmark::DoNotOptimize(plane.boundaryPoints.data());
    }
}
BENCHMARK_CAPTURE(BoundaryOfPlate, grid, BoundaryMethod::Grid)
    ->Arg(5000)
    ->Arg(100000)
    ->Arg(1000000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(BoundaryOfPlate, concave, BoundaryMethod::ConcaveHull)
    ->Arg(5000)
    ->Arg(100000)
    ->Arg(1000000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(BoundaryOfPlate, convex, BoundaryMethod::ConvexHull)
    ->Arg(5000)
    ->Arg(100000)
    ->Arg(1000000)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
