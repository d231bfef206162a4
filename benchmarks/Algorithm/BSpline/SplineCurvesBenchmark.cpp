/*
 * Times three stages of B-spline work on ordered points: fitting a closed least squares curve,
 * finding the closest parameters on it, and building and solving a fairing system. The points come
 * from Waves, and the fits ask for half as many control points. ClosestParameters and FairingStep
 * make their curve before the timed loop, so that the cost of the fit stays out of their figures.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>

#include "norvane/Algorithm/BSpline/ClosestParameter.h"
#include "norvane/Algorithm/BSpline/ControlPointSystem.h"
#include "norvane/Algorithm/BSpline/FairingTerm.h"
#include "norvane/Algorithm/BSpline/LeastSquaresCurve.h"

namespace BSplineAux {
namespace {

/// Ordered points on a closed curve with five waves, and half as many control points.
std::vector<RyGePoint2d> Waves(int count)
{
    std::vector<RyGePoint2d> points;
    for (int i = 0; i < count; ++i) {
        // The radius swings between 90 and 110. As i stops short of count, the angle never reaches
        // a full turn and the first point is not repeated at the end.
        const double angle = 2.0 * std::numbers::pi * i / count,
                     radius = 100.0 + 10.0 * std::sin(5.0 * angle);
        points.push_back({radius * std::cos(angle), radius * std::sin(angle)});
    }
    return points;
}

void LeastSquaresCurve(benchmark::State& state)
{
    const auto points = Waves(static_cast<int>(state.range(0)));
    for (auto _ : state)
        benchmark::DoNotOptimize(
            SplineCurveLeastSquares(points, 4, static_cast<int>(points.size()) / 2, true));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(LeastSquaresCurve)->Arg(3'000)->Arg(30'000)->Unit(benchmark::kMillisecond);

void ClosestParameters(benchmark::State& state)
{
    const auto points = Waves(static_cast<int>(state.range(0)));
    const auto curve = SplineCurveLeastSquares(points, 4, static_cast<int>(points.size()) / 2, true);
    for (auto _ : state) {
        // Made anew in each iteration, so its setup is timed together with the queries.
        const ClosestParameter closest(*curve);
        for (const RyGePoint2d& point : points)
            benchmark::DoNotOptimize(closest.closestParam({point.x + 0.01, point.y}));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(ClosestParameters)->Arg(3'000)->Arg(30'000)->Unit(benchmark::kMillisecond);

/// What one step of a fit costs once its matrix is there.
void FairingStep(benchmark::State& state)
{
    const auto points = Waves(static_cast<int>(state.range(0)));
    const auto curve = SplineCurveLeastSquares(points, 4, static_cast<int>(points.size()) / 2, true);
    for (auto _ : state) {
        // The diagonal is changed below, so each iteration has to start from a new matrix.
        auto matrix = ControlPointSystem(*curve, 2);
        std::vector<double> b(matrix.size());
        SplineCurveFairingMatrix(*curve, 1.0, matrix, b);
        // Read before the loop below touches the diagonal, so that all entries grow by the same
        // amount, in proportion to the scale of the matrix.
        const double damping = 1e-4 * matrix(0, 0);
        for (int i = 0; i < matrix.size(); ++i)
            matrix(i, i) += damping;
        if (!matrix.factorize()) state.SkipWithError("not positive definite");
        matrix.solve(b);
        benchmark::DoNotOptimize(b.data());
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(FairingStep)->Arg(3'000)->Arg(30'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace BSplineAux
