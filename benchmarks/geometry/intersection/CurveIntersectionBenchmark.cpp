/*
 * Times the search for crossings between two curves and of one curve with itself. Wave makes the
 * points, and Spline or Outline turns them into a smooth curve or a chain of segments, so that
 * both kinds meet the same shapes. The two curves of a pair differ only in the shift of their
 * waves. The number of crossings is reported beside the time, which shows whether a change altered
 * the result.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

namespace {

/// Waves that cross the x axis after every fifth point.
std::vector<RyGePoint3d> Wave(int count, double shift)
{
    std::vector<RyGePoint3d> points;
    for (int i = 0; i < count; ++i)
        points.push_back({0.2 * i, std::sin(0.2 * 3.14159 * i + shift), 0.0});
    return points;
}

RyGeImpNurbCurve3d Spline(const std::vector<RyGePoint3d>& points)
{
    const int count = static_cast<int>(points.size());
    // Builds the knots of a cubic curve with both ends repeated four times, three here and one
    // from the loop. Five points give 0 0 0 0 1 2 2 2 2, which is the required 5 + 3 + 1 = 9
    // knots. At least four points are needed.
    std::vector<double> knots(3, 0.0);
    for (int i = 0; i <= count - 3; ++i)
        knots.push_back(i);
    knots.insert(knots.end(), 3, count - 3);
    return {3, RyGeKnotVector(std::move(knots)), points};
}

RyGeImpCompositeCurve3d Outline(const std::vector<RyGePoint3d>& points)
{
    RyGeImpCompositeCurve3d outline;
    // Fewer than two points leave the outline empty.
    for (std::size_t i = 1; i < points.size(); ++i)
        outline.append(RyGeSegment3d(points[i - 1], points[i]));
    return outline;
}

void Intersect(benchmark::State& state, const RyGeImpCurve3d& a, const RyGeImpCurve3d& b)
{
    IntersectionRecordList list;
    for (auto _ : state)
        a.getIntersectionsWithCurve(b, {0, 0, 1}, list);
    state.counters["crossings"] = list.recordCount();
}

void TwoSplines(benchmark::State& state)
{
    const int count = static_cast<int>(state.range(0));
    Intersect(state, Spline(Wave(count, 0.3)), Spline(Wave(count, 2.0)));
}
BENCHMARK(TwoSplines)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

void TwoOutlines(benchmark::State& state)
{
    const int count = static_cast<int>(state.range(0));
    Intersect(state, Outline(Wave(count, 0.3)), Outline(Wave(count, 2.0)));
}
BENCHMARK(TwoOutlines)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

void ASplineWithItself(benchmark::State& state)
{
    const RyGeImpNurbCurve3d curve = Spline(Wave(static_cast<int>(state.range(0)), 0.3));
    IntersectionRecordList list;
    for (auto _ : state)
        curve.getOffsetSelfIntersections(0.0, {0, 0, 1}, list);
}
BENCHMARK(ASplineWithItself)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
