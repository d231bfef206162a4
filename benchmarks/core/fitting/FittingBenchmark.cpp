/*
 * Times plane fits, curvatures and a singular value decomposition on generated points. Each
 * benchmark builds its input before the timed loop, so only the fitting is measured, and passes
 * the result to DoNotOptimize to keep the work from being dropped.
 */
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "norvane/core/fitting/HeightFieldFit.h"
#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/fitting/SingularValues.h"

namespace Norvane::Ko::detail {
namespace {

/// Points of a slightly rough, tilted surface around the origin.
std::vector<RyGePoint3d> Neighbourhood(std::size_t count)
{
    // The fixed seed gives the same points in each run, so timings can be compared.
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> value(-1.0, 1.0);
    std::vector<RyGePoint3d> points(count);
    for (RyGePoint3d& p : points) {
        p = {value(engine), value(engine), 0.0};
        // For x = 0.5 and y = -1 the height is 0.25, give or take 0.01.
        p.z = 0.3 * p.x + 0.1 * p.y * p.y + 0.01 * value(engine);
    }
    return points;
}

void FitPlaneToNeighbours(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = Neighbourhood(static_cast<std::size_t>(state.range(0)));
    for (auto _ : state) {
        PlaneFitRecord fit;
        FitPlane(fit, points.data(), points.size());
        benchmark::DoNotOptimize(fit);
    }
}
BENCHMARK(FitPlaneToNeighbours)->Arg(10)->Arg(100);

void FitPlaneRobustToNeighbours(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = Neighbourhood(static_cast<std::size_t>(state.range(0)));
    for (auto _ : state) {
        PlaneFitRecord fit;
        FitPlaneRobust(fit, {}, points);
        benchmark::DoNotOptimize(fit);
    }
}
BENCHMARK(FitPlaneRobustToNeighbours)->Arg(10)->Arg(100);

void CurvaturesOfNeighbours(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = Neighbourhood(static_cast<std::size_t>(state.range(0)));
    for (auto _ : state) {
        // A fresh record for each pass; the fit must come first, as the curvatures are computed
        // from the field.
        HeightFieldRecord field;
        FitLocalHeightField(field, {}, points.data(), points.size(), nullptr);
        ComputePrincipalCurvatures(field);
        benchmark::DoNotOptimize(field);
    }
}
BENCHMARK(CurvaturesOfNeighbours)->Arg(100)->Arg(1000);

void SingularValuesOfRows(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = Neighbourhood(static_cast<std::size_t>(state.range(0)));
    // Four values per point: its coordinates and a 1.
    std::vector<double> rows, columns(4 * points.size());
    for (const RyGePoint3d& p : points)
        rows.insert(rows.end(), {p.x, p.y, p.z, 1.0});
    std::vector<const double*> A;
    std::vector<double*> U;
    for (std::size_t i = 0; i < points.size(); ++i) {
        // These point into the vectors, which must not grow from here on.
        A.push_back(&rows[4 * i]);
        U.push_back(&columns[4 * i]);
    }
    // Sized for four columns: four singular values and a 4 by 4 matrix.
    double s[4], V[16];
    for (auto _ : state) {
        benchmark::DoNotOptimize(
            SingularValueDecompose(A.data(), static_cast<int>(A.size()), U.data(), s, V));
    }
}
BENCHMARK(SingularValuesOfRows)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko::detail
