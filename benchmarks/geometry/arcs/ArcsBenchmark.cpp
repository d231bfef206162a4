/*
 * Times distances from elliptical arcs to points and segments, and crossings of a circle with
 * lines and other circles. PointsAround supplies random numbers from a fixed seed, which the
 * benchmarks read as points, as ends of segments or as the numbers that define a line or circle.
 * Results are added up over a pass and handed to the library, so that no call can be left out. The
 * speed is reported in items, one for each shape tested.
 */
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "norvane/geometry/arcs/ArcIntersections.h"
#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/lines/Lines.h"

namespace Norvane::Ko::detail {
namespace {

std::vector<RyGePoint3d> PointsAround(double extent, std::size_t count)
{
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> coordinate(-extent, extent);
    std::vector<RyGePoint3d> points(count);
    for (RyGePoint3d& p : points)
        p = {coordinate(engine), coordinate(engine), coordinate(engine)};
    return points;
}

/// `state.range(0)` points to an arc whose shorter radius is `state.range(1)` percent of the longer one.
void DistancesToPoints(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = PointsAround(4.0, state.range(0));
    // The second argument is a percentage of the longer radius 3.0: 100 gives 3.0 and thus a
    // circle, 50 gives 1.5, and 1 gives a very flat ellipse with 0.03.
    const RyGeImpEllipArc3d arc({}, {1, 0, 0}, {0, 1, 0}, 3.0, 0.03 * state.range(1), 0.0, 4.0);
    for (auto _ : state) {
        double sum = 0.0;
        for (const RyGePoint3d& p : points)
            sum += arc.distanceToPoint(p);
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(DistancesToPoints)->ArgsProduct({{1000, 100000}, {100, 50, 1}});

void CrossingsWithLines(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = PointsAround(2.0, state.range(0));
    const RyGeCircularArc2d circle({0, 0}, 1.5);
    for (auto _ : state) {
        int count = 0;
        // One random point supplies three of the four numbers of a line. The fixed 1.0 keeps the
        // second pair from becoming zero.
        for (const RyGePoint3d& p : points)
            count += IntersectEllipArcLine(circle, RyGeLine2d({p.x, p.y}, {p.z, 1.0})).count;
        benchmark::DoNotOptimize(count);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(CrossingsWithLines)->Arg(1000)->Arg(100000);

void CrossingsWithCircles(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = PointsAround(2.0, state.range(0));
    const RyGeCircularArc2d circle({0, 0}, 1.5);
    for (auto _ : state) {
        int count = 0;
        for (const RyGePoint3d& p : points)
            count += IntersectEllipArcs(circle, RyGeCircularArc2d({p.x, p.y}, p.z)).count;
        benchmark::DoNotOptimize(count);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(CrossingsWithCircles)->Arg(1000)->Arg(100000);

/// The closest points of an arc and segments in its plane (0) or anywhere (1).
void ClosestPointsToSegments(benchmark::State& state)
{
    std::vector<RyGePoint3d> points = PointsAround(4.0, 1000);
    // Setting z to zero moves the segments into the plane of the arc, which is spanned by the x
    // and y axes.
    if (state.range(0) == 0) {
        for (RyGePoint3d& p : points)
            p.z = 0.0;
    }
    const RyGeImpEllipArc3d arc({}, {1, 0, 0}, {0, 1, 0}, 3.0, 1.0, 0.0, 4.0);
    for (auto _ : state) {
        double sum = 0.0;
        // Neighbouring points are joined into a chain, so 1000 points give 999 segments, the
        // number used for the items below.
        for (std::size_t i = 1; i < points.size(); ++i)
            sum += arc.distanceToCurve(RyGeSegment3d(points[i - 1], points[i]));
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * (points.size() - 1));
}
BENCHMARK(ClosestPointsToSegments)->Arg(0)->Arg(1);

}  // namespace
}  // namespace Norvane::Ko::detail
