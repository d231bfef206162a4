/*
 * Times the work of cubic spline curves and polylines: evaluation, closest points, length, fitting
 * and raising the degree. Curves, polylines and query points are made before the timed loop, from
 * engines with fixed seeds, so that runs work on the same input and can be compared. The arguments
 * at each registration set the size of that input. Most benchmarks also report the items they
 * processed, which turns times into rates that can be compared between sizes.
 */
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

namespace Norvane::Ko::detail {
namespace {

/// A cubic through space with `spans` polynomials, one for each unit of its parameter.
RyGeImpNurbCurve3d WindingCurve(int spans, bool isRational)
{
    // The fixed seed makes calls with the same arguments return the same curve.
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> offset(-0.5, 0.5);
    // The end knots occur four times each, so the curve begins at its first control point and ends
    // at its last. For two spans the knots are 0 0 0 0 1 2 2 2 2.
    std::vector<double> knots(3, 0.0), weights;
    for (int i = 0; i <= spans; ++i)
        knots.push_back(i);
    knots.insert(knots.end(), 3, spans);
    std::vector<RyGePoint3d> points;
    // A cubic needs four knots more than it has control points. Two spans give nine knots and so
    // five points, which is spans + 3.
    for (int i = 0; i < spans + 3; ++i) {
        points.push_back({i + offset(engine), offset(engine), offset(engine)});
        // Weights lie between 0.5 and 1.5: they must stay positive, or the denominator of the
        // curve could vanish. They come from the same engine as the points, so from the second
        // point on a rational curve has other control points than a plain one.
        if (isRational) weights.push_back(1.0 + offset(engine));
    }
    return {3, RyGeKnotVector(knots), points, weights};
}

/// Points and two derivatives of a curve of `state.range(0)` polynomials, rational with `state.range(1)`.
void Evaluate(benchmark::State& state)
{
    const RyGeImpNurbCurve3d curve = WindingCurve(state.range(0), state.range(1) != 0);
    constexpr int count = 1000;
    RyGeCurveEvalRecord at;
    for (auto _ : state) {
        for (int i = 0; i < count; ++i) {
            // Takes the middle of each of 1000 equal steps, which keeps clear of the knots. With
            // 10 polynomials the parameter runs from 0.005 to 9.995; with 1000 it is 0.5, 1.5 and
            // so on, one value in each polynomial.
            at.moveTo(state.range(0) * (i + 0.5) / count);
            curve.evaluate(2, at);
            // Without this the compiler could drop an evaluation whose result is never used.
            benchmark::DoNotOptimize(at.point);
        }
    }
    state.SetItemsProcessed(state.iterations() * count);
}
// Runs each of the two sizes both plain and rational, four cases in all.
BENCHMARK(Evaluate)->ArgsProduct({{10, 1000}, {0, 1}});

/// Points beside a curve that is `length` long.
std::vector<RyGePoint3d> PointsAlong(double length)
{
    std::mt19937 engine(2);
    // The control points of a winding curve stay within 0.5 of the x axis in y and z. Points up to
    // 1 away in each of these therefore fall close to the curve as well as well beside it.
    std::uniform_real_distribution<double> along(0.0, length), across(-1.0, 1.0);
    std::vector<RyGePoint3d> points(1000);
    for (RyGePoint3d& p : points)
        p = {along(engine), across(engine), across(engine)};
    return points;
}

void ClosestPoints(benchmark::State& state)
{
    const RyGeImpNurbCurve3d curve = WindingCurve(state.range(0), state.range(1) != 0);
    const std::vector<RyGePoint3d> points = PointsAlong(state.range(0));
    for (auto _ : state) {
        for (const RyGePoint3d& p : points)
            benchmark::DoNotOptimize(curve.getClosestPointToPoint(p));
    }
    state.SetItemsProcessed(state.iterations() * points.size());
}
BENCHMARK(ClosestPoints)->ArgsProduct({{10, 1000}, {0, 1}});

// Gives a polyline that follows the same curve at a chosen fineness. The gap between a chord and
// its arc shrinks with the square of the chord, so a tolerance 100 times finer calls for about ten
// times the vertices.
std::vector<RyGePoint3d> VerticesAlongWindingCurve(double chordTolerance)
{
    std::vector<RyGePoint3d> vertices;
    for (const CurveSample& sample : WindingCurve(10, false).sampleByChordTolerance(0, 10, chordTolerance))
        vertices.push_back(sample.point);
    return vertices;
}

void ClosestPointsOnPolyline(benchmark::State& state)
{
    // The argument is the reciprocal of the tolerance: 1000 stands for 0.001. It isn't the number
    // of vertices.
    const std::vector<RyGePoint3d> vertices = VerticesAlongWindingCurve(1.0 / state.range(0));
    const RyGeImpPolyline3d polyline(vertices);
    const std::vector<RyGePoint3d> points = PointsAlong(10);
    for (auto _ : state) {
        for (const RyGePoint3d& p : points)
            benchmark::DoNotOptimize(polyline.getClosestPointToPoint(p));
    }
    // An item is one pair of a query point and a vertex. A search that skips parts of the polyline
    // shows as a rate that rises with the number of vertices.
    state.SetItemsProcessed(state.iterations() * points.size() * vertices.size());
}
BENCHMARK(ClosestPointsOnPolyline)->Arg(1000)->Arg(100000);

void ClosestPairOfCurves(benchmark::State& state)
{
    const RyGeImpNurbCurve3d curve = WindingCurve(state.range(0), false);
    RyGeImpNurbCurve3d other = curve;
    // Control points keep within 0.5 of zero in y, and a curve without weights stays in their
    // hull. After a shift by 2 the curves are at least 1 apart, so the search never ends early at
    // a crossing.
    other.translateBy({0.3, 2.0, 0.5});
    for (auto _ : state)
        benchmark::DoNotOptimize(curve.getClosestPointsToCurve(other));
}
BENCHMARK(ClosestPairOfCurves)->Arg(10)->Arg(100);

void ClosestPairOfPolylines(benchmark::State& state)
{
    const std::vector<RyGePoint3d> vertices = VerticesAlongWindingCurve(1.0 / state.range(0));
    const RyGeImpPolyline3d polyline(vertices);
    RyGeImpPolyline3d other = polyline;
    other.translateBy({0.3, 2.0, 0.5});
    for (auto _ : state)
        benchmark::DoNotOptimize(polyline.getClosestPointsToCurve(other));
    // Counts the vertices of one polyline, not pairs, so a search that compared all pairs would
    // show as a falling rate.
    state.SetItemsProcessed(state.iterations() * vertices.size());
}
BENCHMARK(ClosestPairOfPolylines)->Arg(1000)->Arg(10000000);

void Length(benchmark::State& state)
{
    const RyGeImpNurbCurve3d curve = WindingCurve(state.range(0), false);
    for (auto _ : state)
        benchmark::DoNotOptimize(RyGeCurveLength(curve));
}
BENCHMARK(Length)->Arg(10)->Arg(1000);

/// A curve through `state.range(0)` points that may pass them at a small distance.
void ThroughFitPoints(benchmark::State& state)
{
    // A winding curve has three control points more than spans, so 1000 - 3 spans yield the 1000
    // points to fit.
    const RyGeImpNurbCurve3d path = WindingCurve(state.range(0) - 3, false);
    // Reads the control points as one block that starts at the address of the first, which
    // requires them to lie side by side in memory.
    const RyGeImpFitData3d data({&path.controlPointAt(0), static_cast<std::size_t>(state.range(0))},
                                KnotParametrization::chordLength, {0.01, 1e-12});
    for (auto _ : state)
        benchmark::DoNotOptimize(RyGeImpNurbCurve3d(data).controlPointCount());
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(ThroughFitPoints)->Arg(1000)->Arg(100000);

void ElevateDegree(benchmark::State& state)
{
    const RyGeImpNurbCurve3d curve = WindingCurve(state.range(0), false);
    for (auto _ : state) {
        // Raising the degree changes the curve in place. Each pass needs a fresh copy, or the
        // degree would grow from pass to pass; the time of the copy is part of the result.
        RyGeImpNurbCurve3d higher = curve;
        higher.elevateDegree(1);
        benchmark::DoNotOptimize(higher.controlPointCount());
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(ElevateDegree)->Arg(100)->Arg(10000);

}  // namespace
}  // namespace Norvane::Ko::detail
