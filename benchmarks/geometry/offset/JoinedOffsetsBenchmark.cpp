/*
 * Times the offset of closed, notched curves, once as a polygon and once as a spline through
 * Offset. The curves have bays that the offset has to cope with, and a pass whose result is not
 * exactly one curve is reported as an error.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>

#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

namespace {

/// A closed way around the origin with as many points as bays allow, two for each.
std::vector<RyGePoint3d> Bays(int count)
{
    std::vector<RyGePoint3d> points;
    for (int i = 0; i <= count; ++i) {
        // The radius switches between count and count + 2, and the remainder brings the last point
        // back to angle 0. The way closes only for an even count: with 400, points 0 and 400 both
        // have radius 400.
        const double angle = 2.0 * std::numbers::pi * (i % count) / count, radius = count + 2.0 * (i % 2);
        points.push_back({radius * std::cos(angle), radius * std::sin(angle), 0.0});
    }
    return points;
}

void Offset(benchmark::State& state, const RyGeImpCurve3d& curve, double distance)
{
    for (auto _ : state) {
        if (curve.getJoinedOffsetCurves(distance, {0, 0, 1}).size() != 1)
            state.SkipWithError("not one curve");
    }
    state.SetComplexityN(state.range(0));
}

void JoinedOffsetOfPolygon(benchmark::State& state)
{
    Offset(state, RyGeImpPolyline3d(Bays(state.range(0))), 2.0);
}
BENCHMARK(JoinedOffsetOfPolygon)->Arg(400)->Arg(4000)->Unit(benchmark::kMillisecond);

void JoinedOffsetOfSpline(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = Bays(state.range(0));
    std::vector<double> knots;
    for (std::size_t i = 0; i < points.size(); ++i)
        knots.push_back(static_cast<double>(i));
    Offset(state, RyGeImpNurbCurve3d(3, RyGeKnotVector(knots), points), 2.0);
}
BENCHMARK(JoinedOffsetOfSpline)->Arg(40)->Arg(400)->Unit(benchmark::kMillisecond);

}  // namespace
