/*
 * Times the ordering of scattered points and the fitting of splines to them. The input is made and
 * shuffled before the timed loop, so that the code under test cannot lean on the order in which
 * points were generated. The counters are set anew in each iteration and end up with the value of
 * the last one.
 */
#include "norvane/Algorithm/BSpline/PointsOrdering.h"
#include "norvane/api/Splines.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <random>

namespace {

/// Points of a circle in random order.
std::vector<RyGePoint2d> Ring(std::size_t count)
{
    std::vector<RyGePoint2d> points;
    for (std::size_t i = 0; i < count; ++i) {
        const double t = 2.0 * std::numbers::pi * static_cast<double>(i) / static_cast<double>(count);
        points.push_back({10.0 * std::cos(t), 10.0 * std::sin(t)});
    }
    // The fixed seed keeps the order the same from run to run, so that timings can be compared.
    std::shuffle(points.begin(), points.end(), std::mt19937(1));
    return points;
}

// The method comes in as a member pointer, so that the grid and the walk run through the same loop
// on the same points.
void OrderRing(benchmark::State& state, bool (PointsOrdering::*order)())
{
    const std::vector<RyGePoint2d> points = Ring(static_cast<std::size_t>(state.range(0)));
    for (auto _ : state) {
        PointsOrdering ordering(points);
        (ordering.*order)();
        // Takes over the raw pointer, so that the points are freed at the end of the iteration.
        const std::unique_ptr<std::vector<RyGePoint2d>> ordered(ordering.GetOrderedPoint());
        state.counters["ordered"] = static_cast<double>(ordered->size());
    }
}
BENCHMARK_CAPTURE(OrderRing, grid, &PointsOrdering::Order)
    ->Arg(20'000)
    ->Arg(200'000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OrderRing, walk, &PointsOrdering::MLSOrdering)
    ->Arg(20'000)
    ->Arg(200'000)
    ->Unit(benchmark::kMillisecond);

void FitCurve(benchmark::State& state)
{
    std::vector<Norvane::Ko::Point2d> points;
    for (const RyGePoint2d& p : Ring(static_cast<std::size_t>(state.range(0))))
        points.push_back({p.x, p.y});
    for (auto _ : state) {
        Norvane::Ko::BSpline curve;
        Norvane::Ko::ExtractSpline(points, Norvane::Ko::defaultSplineOption(), curve, nullptr);
        state.counters["control points"] = static_cast<double>(curve.weights.size());
    }
}
BENCHMARK(FitCurve)->Arg(20'000)->Arg(200'000)->Unit(benchmark::kMillisecond);

/// Waves of 250 points each.
void FitStrokes(benchmark::State& state)
{
    std::vector<Norvane::Ko::Point2d> points;
    for (int i = 0; i < state.range(0); ++i) {
        // In a wave x runs from 0 to 6.225, just short of a full period. Neighbouring waves are 6
        // apart in y and swing by 1, so their extremes stay 4 apart. 20,000 points make 80 waves.
        const double x = 0.025 * (i % 250);
        points.push_back({x, 6.0 * (i / 250) + std::sin(x)});
    }
    std::shuffle(points.begin(), points.end(), std::mt19937(1));
    for (auto _ : state) {
        std::vector<Norvane::Ko::BSpline> curves;
        Norvane::Ko::FitSplines(points, Norvane::Ko::defaultSplineOption(), curves, nullptr);
        state.counters["curves"] = static_cast<double>(curves.size());
    }
}
BENCHMARK(FitStrokes)->Arg(20'000)->Arg(200'000)->Unit(benchmark::kMillisecond);

}  // namespace
