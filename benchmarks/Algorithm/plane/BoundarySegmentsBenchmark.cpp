/*
 * Times how straight segments are drawn out of noisy outline points, once for each of three ways
 * to choose the points of a line. The generator has a fixed seed, so for a given size the three
 * get the same points, and their times and segment counts can be compared.
 */
#include "norvane/Algorithm/plane/BoundarySegments.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

namespace Norvane::Ko::detail {
namespace {

/// Points along the outline of an L-shaped building, in random order.
void SegmentsOfOutline(benchmark::State& state, PointsOfLine pointsOfLine)
{
    const RyGePoint2d corners[] = {{0, 0}, {20, 0}, {20, 8}, {12, 8}, {12, 15}, {0, 15}, {0, 0}};
    // The perimeter, 20 + 8 + 8 + 7 + 12 + 15. It must change with the corners, as the spacing
    // comes from it: 3000 points lie about 0.023 apart.
    constexpr double length = 70.0;
    BoundarySegmentOption option;
    option.spacing = length / static_cast<double>(state.range(0));
    option.pointsOfLine = pointsOfLine;
    std::mt19937 random(1);
    // The noise shrinks with the spacing, so larger inputs are finer and not just denser.
    std::normal_distribution<double> noise(0.0, 0.3 * option.spacing);
    std::vector<RyGePoint2d> points;
    for (std::size_t side = 0; side + 1 < std::size(corners); ++side) {
        const RyGeVector2d along = corners[side + 1] - corners[side];
        // `t` is a share of the side, hence the division by its length. The end corner is left to
        // the next side, which starts there.
        for (double t = 0.0; t < 1.0; t += option.spacing / along.length())
            points.push_back(corners[side] + t * along + RyGeVector2d{noise(random), noise(random)});
    }
    std::ranges::shuffle(points, random);
    for (auto _ : state) {
        const std::vector<RyGeSegment2d> segments = ExtractBoundarySegments(points, option);
        state.counters["segments"] = static_cast<double>(segments.size());
    }
}
BENCHMARK_CAPTURE(SegmentsOfOutline, all, PointsOfLine::all)
    ->Arg(3000)
    ->Arg(30000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SegmentsOfOutline, alongLine, PointsOfLine::alongLine)
    ->Arg(3000)
    ->Arg(30000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SegmentsOfOutline, connected, PointsOfLine::connected)
    ->Arg(3000)
    ->Arg(30000)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko::detail
