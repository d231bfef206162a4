#include "norvane/Algorithm/building/WallLines.h"

#include <algorithm>
#include <cstdint>
#include <numeric>
#include <ranges>
#include <span>
#include <utility>

#include "norvane/Algorithm/building/LineVotes.h"
#include "norvane/Algorithm/segments/RegionGrowing.h"
#include "norvane/core/fitting/LineFit2d.h"
#include "norvane/core/grids/FilledCells.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/numeric/LineInPlane.h"

namespace Norvane::Ko::detail {

namespace {

RyGeSegment2d Piece(const LineInPlane& line, double start, double end)
{
    return {line.at(start), line.at(end)};
}

FilledCells LayTiles(const std::vector<RyGePoint2d>& points, double side)
{
    RyGePoint2d corner;
    if (!points.empty()) corner = points.front();
    for (const RyGePoint2d& p : points)
        corner = {std::min(corner.x, p.x), std::min(corner.y, p.y)};
    const auto positionOf = [&](std::size_t i) -> const RyGePoint2d& { return points[i]; };
    return {std::views::iota(std::size_t{0}, points.size()), positionOf, corner, side};
}

/// The largest group of points that are connected over steps of at most `step`.
std::vector<RyGePoint2d> LargestPointCluster(const std::vector<RyGePoint2d>& points, double step)
{
    KNNProducer neighbours(&points);
    std::vector<std::size_t> seeds(points.size());
    std::iota(seeds.begin(), seeds.end(), 0);
    std::vector<Region> regions;
    GrowRegions(
        seeds,
        [&](std::size_t i, std::vector<std::size_t>& out) { neighbours.ProduceFRKNN(i, step, out, false); },
        [](std::size_t, std::size_t) { return true; }, regions, DummyProgress::instance());

    std::vector<RyGePoint2d> cluster;
    if (regions.empty()) return cluster;
    for (const std::size_t i : *std::ranges::max_element(regions, {}, &Region::size))
        cluster.push_back(points[i]);
    return cluster;
}

/// The stretches of a line in which points lie close enough to each other, and enough of them.
std::vector<LineStretch> RunsAlong(const LineInPlane& line, const std::vector<RyGePoint2d>& points,
                                   const WallLineOption& option)
{
    std::vector<double> places;
    for (const RyGePoint2d& p : points)
        places.push_back(line.placeOf(p));
    std::ranges::sort(places);

    std::vector<LineStretch> runs;
    for (auto first = places.begin(); first != places.end();) {
        const auto farApart = [&](double a, double b) { return b - a > option.gap; };
        const auto last = std::adjacent_find(first, places.end(), farApart);
        const auto next = last == places.end() ? last : last + 1;
        const LineStretch run = {*first, *std::prev(next)};
        if (run.end - run.start > option.minLength && next - first >= option.minPoints) runs.push_back(run);
        first = next;
    }
    return runs;
}

/// Turns the points of a line into walls, and narrow gaps between them into openings.
void SplitWallLine(const LineInPlane& line, const std::vector<RyGePoint2d>& points,
                   const WallLineOption& option, WallLines& lines)
{
    constexpr std::size_t fewestPoints = 5;
    if (points.size() < fewestPoints) return;
    const std::vector<LineStretch> runs = RunsAlong(line, points, option);
    if (runs.empty()) return;
    LineStretch wall = runs.front();
    for (const LineStretch& run : std::span(runs).subspan(1)) {
        if (run.start - wall.end < 2.0 * option.gap) {
            lines.openings.push_back(Piece(line, wall.end, run.start));
        } else {
            lines.walls.push_back(Piece(line, wall.start, wall.end));
            wall.start = run.start;
        }
        wall.end = run.end;
    }
    lines.walls.push_back(Piece(line, wall.start, wall.end));
}

/// The points near a line.
struct Row {
    LineInPlane line;
    std::vector<std::size_t> points;
    /// How many of them lie on the line but for noise.
    int onLine = 0;
};

/// Those that still count and lie less than `reach` from the line.
Row RowAt(const LineInPlane& line, double reach, const std::vector<RyGePoint2d>& points,
          const LineVotes& votes)
{
    constexpr double noise = 0.25;
    Row row = {line, {}};
    for (std::size_t i = 0; i < points.size(); ++i) {
        const double distance = line.distanceTo(points[i]);
        if (votes.isWithdrawn(i) || !(distance < reach)) continue;
        row.points.push_back(i);
        row.onLine += distance < noise * reach;
    }
    return row;
}

/// The points near a line, or near a better one through those at one of its ends: a line that runs aslant
/// from one face of a wall to the other has many votes, but each face has more points on it.
std::vector<std::size_t> PointsOfWall(const LineInPlane& line, double reach,
                                      const std::vector<RyGePoint2d>& points, const LineVotes& votes)
{
    constexpr double clearlyMore = 1.1;
    Row best = RowAt(line, reach, points, votes);
    for (bool isBetter = true; isBetter;) {
        isBetter = false;
        std::vector<RyGePoint2d> inOrder;
        for (const std::size_t i : best.points)
            inOrder.push_back(points[i]);
        std::ranges::sort(inOrder, {}, [&](const RyGePoint2d& p) { return best.line.placeOf(p); });
        const std::size_t quarter = inOrder.size() / 4;
        for (const auto& end : {std::span(inOrder).first(quarter), std::span(inOrder).last(quarter)}) {
            LineInPlane own;
            if (!FitLine2d(end, own.origin, own.direction)) continue;
            Row row = RowAt(own, reach, points, votes);
            if (row.onLine <= clearlyMore * best.onLine) continue;
            best = std::move(row);
            isBetter = true;
        }
    }
    return best.points;
}

/// Finds one line after the other by the votes of the points, and takes the points near it away.
ErrorCode HoughWallLines(const std::vector<RyGePoint2d>& points, const WallLineOption& option,
                         WallLines& lines, Progress& progress)
{
    const double reach = 2.0 * option.spacing;
    LineVotes votes(points, 3.0 * option.spacing);
    std::size_t used = 0;
    while (!progress.isCancelled()) {
        const std::size_t bin = votes.fullestBin();
        if (votes.votesIn(bin) < std::max(option.minPoints, 1)) return ErrorCode::Success;
        const std::vector<RyGePoint2d> voters = votes.votersOf(bin);
        votes.discard(bin);
        LineInPlane line;
        if (!FitLine2d(LargestPointCluster(voters, option.gap), line.origin, line.direction)) continue;

        const std::vector<std::size_t> near = PointsOfWall(line, reach, points, votes);
        std::vector<RyGePoint2d> pointsOfLine;
        for (const std::size_t i : near)
            pointsOfLine.push_back(points[i]);
        FitLine2d(pointsOfLine, line.origin, line.direction);
        SplitWallLine(line, pointsOfLine, option, lines);
        votes.withdraw(near);
        used += near.size();
        progress.setProgress(static_cast<double>(used) / static_cast<double>(points.size()));
    }
    return ErrorCode::Cancelled;
}

}  // namespace

ErrorCode ExtractWallLines(const std::vector<RyGePoint2d>& points, const WallLineOption& option,
                           WallLines& lines, Progress& progress)
{
    const FilledCells tiles = LayTiles(points, 8000.0 * option.spacing);
    Progress stage;
    for (const FilledCells::Cell& tile : tiles.cells()) {
        std::vector<RyGePoint2d> pointsInTile;
        for (const std::uint32_t i : tile.points)
            pointsInTile.push_back(points[i]);
        progress.createSubProgress(1.0 / static_cast<double>(tiles.cells().size()), stage);
        const ErrorCode code = HoughWallLines(pointsInTile, option, lines, stage);
        if (code != ErrorCode::Success) return code;
    }
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
