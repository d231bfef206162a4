/*
 * Times small queries on lines, segments and planes and counts the memory requests they cause. A
 * benchmark prepares random input and passes ForEach a query that takes a number; ForEach runs it
 * for all numbers below the argument and compares the allocation counter before and after. The
 * counter is raised by a malloc defined here, which stands in for the usual one in the whole
 * program.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <random>
#include <vector>

#include "norvane/geometry/lines/LinearEntityPairs.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/planes/PlaneIntersections.h"

using namespace Norvane::Ko::detail;

// Every request for memory passes through here, so that a benchmark can tell how many there were.
static long long allocations = 0;
// The entry point of glibc under its second name. Calling malloc from the replacement would call
// itself without end.
extern "C" void* __libc_malloc(std::size_t size);
extern "C" void* malloc(std::size_t size)
{
    ++allocations;
    return __libc_malloc(size);
}

namespace {

// The factor z scales the height: 0.0 puts all points into the plane z = 0. The fixed seed makes
// the points the same in each run.
std::vector<RyGePoint3d> RandomPoints(std::size_t n, double z = 1.0)
{
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> coordinate(-1.0, 1.0);
    std::vector<RyGePoint3d> points(n);
    for (RyGePoint3d& p : points)
        p = {coordinate(engine), coordinate(engine), z * coordinate(engine)};
    return points;
}

/// Runs `query` for the numbers 0 to n - 1 again and again.
template <class Query>
void ForEach(benchmark::State& state, Query query)
{
    // Read after the input is made, so that the vectors of the caller are not counted.
    const long long before = allocations;
    for (auto _ : state) {
        for (int i = 0; i < state.range(0); ++i)
            benchmark::DoNotOptimize(query(i));
    }
    // The average is taken over passes, not queries: with an argument of 1000 and one allocation
    // per query, the counter shows 1000.
    state.counters["allocations"] =
        benchmark::Counter(allocations - before, benchmark::Counter::kAvgIterations);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

template <class Object>
void DistanceToPoints(benchmark::State& state, const Object& object)
{
    const std::vector<RyGePoint3d> points = RandomPoints(state.range(0));
    ForEach(state, [&](int i) { return object.distanceToPoint(points[i]); });
}

void DistanceToLine(benchmark::State& state)
{
    DistanceToPoints(state, RyGeLine3d({0, 0, 0}, {1, 2, 3}));
}
void DistanceToSegment(benchmark::State& state)
{
    DistanceToPoints(state, RyGeSegment3d({0, 0, 0}, {0.5, 0.2, 0.3}));
}
void DistanceToPlane(benchmark::State& state)
{
    DistanceToPoints(state, RyGePlane({0, 0, 0}, RyGeVector3d{1, 2, 3}));
}

void IntersectSegments(benchmark::State& state)
{
    // Three extra points make sure that segment i + 2 exists: 1000 queries use 1003 points and
    // 1002 segments, and the last pair is 999 and 1001.
    const std::vector<RyGePoint3d> ends = RandomPoints(state.range(0) + 3, 0.0);
    std::vector<RyGeSegment2d> segments;
    for (std::size_t i = 0; i + 1 < ends.size(); ++i)
        segments.emplace_back(RyGePoint2d{ends[i].x, ends[i].y}, RyGePoint2d{ends[i + 1].x, ends[i + 1].y});
    RyGePoint3d point;
    // Segments i and i + 1 share an end point, so the partner is taken two further on.
    ForEach(state, [&](int i) { return RyGeLinearEntIntersect(segments[i], segments[i + 2], point); });
}

void MakeAndCopySegments(benchmark::State& state)
{
    const std::vector<RyGePoint3d> ends = RandomPoints(state.range(0) + 1);
    ForEach(state, [&](int i) {
        const RyGeSegment3d segment(ends[i], ends[i + 1]);
        const RyGeSegment3d copy = segment;
        return copy.direction().x;
    });
}

BENCHMARK(DistanceToLine)->Arg(1000)->Arg(100000);
BENCHMARK(DistanceToSegment)->Arg(1000)->Arg(100000);
BENCHMARK(DistanceToPlane)->Arg(1000)->Arg(100000);
BENCHMARK(IntersectSegments)->Arg(1000)->Arg(100000);
BENCHMARK(MakeAndCopySegments)->Arg(1000)->Arg(100000);

}  // namespace
