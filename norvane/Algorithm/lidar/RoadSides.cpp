#include "norvane/Algorithm/lidar/RoadSides.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "norvane/Algorithm/lidar/LineWidths.h"

namespace Norvane::Ko::detail {

namespace {

bool IsLongEnough(const RasterLine& line, double minLength)
{
    const std::size_t n = line.points.size();
    if (n < 2 || minLength > static_cast<double>(n)) return false;
    // The very last point may be one of another line, which ends this one.
    const LinePoint &first = line.points.front(), &last = line.points[n - 2];
    return !(minLength > std::hypot(last.row - first.row, last.column - first.column));
}

/// The mean of `valueOf`(cell) over the cells beside a line, `offset` cells away.
template <class ValueOf>
double MeanBeside(const RasterLine& line, double offset, const PlanGrid& grid, const ValueOf& valueOf)
{
    double sum = 0.0;
    for (const LinePoint& point : line.points) {
        sum +=
            valueOf(MirroredCell(point.row + offset * std::cos(point.angle),
                                 point.column + offset * std::sin(point.angle), grid.rows(), grid.columns()));
    }
    return sum / static_cast<double>(line.points.size());
}

/// Whether the ground is a band along a line, with most of it missing somewhere on both sides. Lines also run
/// where there happens to be more ground than beside them, as between trees on a meadow.
bool IsBand(const RasterLine& line, const CellPoints& cells, double sigma)
{
    constexpr double leastMissing = 2.0 / 3.0;
    // Twice as far as the edges of the widest roads.
    const int reach = static_cast<int>(std::ceil(3.5 * sigma));
    const auto groundAt = [&](double offset) {
        return MeanBeside(line, offset, cells.grid(),
                          [&](const RasterCell& cell) { return cells.groundShare(cell); });
    };
    // With small cells, many hold no points even on the road.
    const double filled = MeanBeside(
        line, 0.0, cells.grid(), [&](const RasterCell& cell) { return cells.hasPoints(cell) ? 1.0 : 0.0; });
    const double highest = groundAt(0.0) - leastMissing * filled;
    const auto endsTowards = [&](int direction) {
        for (int offset = 1; offset <= reach; ++offset) {
            if (groundAt(direction * offset) <= highest) return true;
        }
        return false;
    };
    return endsTowards(-1) && endsTowards(1);
}

/// Calls `follow`(i, tick) for every line that is a road, which asks `tick`() at each of its points whether
/// to stop. Empties `found` in that case.
template <class Follow>
ErrorCode FollowRoads(const std::vector<RasterLine>& lines, const CellPoints& cells,
                      const RoadLineOption& option, RoadLines& found, Progress& progress,
                      const Follow& follow)
{
    found = RoadLines(lines.size());
    std::vector<std::size_t> roads;
    std::size_t pointCount = 0, done = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (!IsLongEnough(lines[i], option.minLength)) continue;
        if (progress.isCancelled()) return ErrorCode::Cancelled;
        if (!IsBand(lines[i], cells, option.sigma)) continue;
        roads.push_back(i);
        pointCount += lines[i].points.size();
    }
    ProgressTicker ticker(progress, pointCount);
    bool isCancelled = false;
    const auto tick = [&] { return isCancelled = ticker.tick(done++); };
    for (std::size_t i = 0; i < roads.size() && !isCancelled; ++i)
        follow(roads[i], tick);
    if (!isCancelled) return ErrorCode::Success;
    found = RoadLines(lines.size());
    return ErrorCode::Cancelled;
}

/// The way along a line near one of its points.
struct Direction {
    double row = 0.0, column = 0.0;

    double length() const { return std::hypot(row, column); }
};

/// From `place`, which is at or near point `i`, to the point six further on, or to it from the point six
/// back. Lines too short for that, or that don't move there, have one direction throughout; without length
/// where they end at their start.
template <class Place>
Direction DirectionAt(const std::vector<LinePoint>& line, std::size_t i, const Place& place)
{
    constexpr std::size_t distance = 6;
    Direction direction;
    if (i >= distance) {
        const LinePoint& before = line[i - distance];
        direction = {place.row - before.row, place.column - before.column};
    } else if (i + distance < line.size()) {
        const LinePoint& after = line[i + distance];
        direction = {after.row - place.row, after.column - place.column};
    }
    if (direction.length() > 0.0) return direction;
    return {line.back().row - line.front().row, line.back().column - line.front().column};
}

/// The cell in which a side of the road was seen beside a point of its line, and how far from it.
struct CurbCandidate {
    RasterCell cell;
    double distance = 0.0;  // 0 for none
};
using CurbCandidates = std::vector<CurbCandidate>;

/// Closer to the line than this there is no curb.
constexpr double nearestCurb = 0.8;

/// Looks for curbs beside the points of lines.
class CurbFinder {
public:
    CurbFinder(const CellPoints& cells, double reach) : cells_(cells), reach_(reach) {}

    /// Looks to both sides of point `i` of a line, which lies in cell `centre`.
    void look(const std::vector<LinePoint>& line, std::size_t i, const RasterCell& centre, double height,
              CurbCandidate& first, CurbCandidate& second);

private:
    CurbCandidate walk(const RasterCell& centre, double height, int direction) const;
    bool isCurb(const RasterCell& cell, double roadHeight) const;

    const CellPoints& cells_;
    double reach_;
    std::vector<RasterCell> steps_;  // across the line at the last point
};

void CurbFinder::look(const std::vector<LinePoint>& line, std::size_t i, const RasterCell& centre,
                      double height, CurbCandidate& first, CurbCandidate& second)
{
    const Direction direction = DirectionAt(line, i, centre);
    const double length = direction.length();
    if (length == 0.0) return;
    CellsAlong(0.0, 0.0, -direction.column / length, direction.row / length, reach_, steps_);
    first = walk(centre, height, -1);
    second = walk(centre, height, 1);
}

/// The first curb beyond `nearestCurb`, or the last one before it.
CurbCandidate CurbFinder::walk(const RasterCell& centre, double height, int direction) const
{
    const PlanGrid& grid = cells_.grid();
    CurbCandidate curb;
    for (const RasterCell& step : steps_) {
        const RasterCell cell =
            MirroredCell(centre.row + direction * step.row, centre.column + direction * step.column,
                         grid.rows(), grid.columns());
        if (!isCurb(cell, height)) continue;
        curb = {cell, grid.cellSize() * std::hypot(cell.row - centre.row, cell.column - centre.column)};
        if (curb.distance > nearestCurb) break;
    }
    return curb;
}

/// Whether the heights around the lowest point of a cell differ by as much as a curb is high.
bool CurbFinder::isCurb(const RasterCell& cell, double roadHeight) const
{
    constexpr double radius = 0.1, lowestStep = 0.04, highestStep = 0.25;
    constexpr double highestAboveRoad = 0.4;  // walls and cars are higher
    const PCPoint* point = cells_.lowestIn(cell);
    if (point == nullptr) return false;
    double low = point->position.z, high = low;
    cells_.forEachWithin(*point, radius, [&](const PCPoint& neighbour) {
        const double z = neighbour.position.z;
        if (z - roadHeight >= highestAboveRoad) return;
        low = std::min(low, z);
        high = std::max(high, z);
    });
    return high - low >= lowestStep && high - low <= highestStep;
}

/// Drops candidates that jump sideways from the one before them, and those that are hardly beside the line.
void DropJumps(const std::vector<LinePoint>& line, const CellPoints& cells, CurbCandidates& curbs)
{
    constexpr double nearestKept = 1.0, widestJump = 0.3;
    const auto first =
        std::ranges::find_if(curbs, [](const CurbCandidate& curb) { return curb.distance > 0.0; });
    if (first == curbs.end()) return;
    RyGePoint3d lastPlace = *cells.placeOf(first->cell);
    double lastDistance = first->distance;
    for (std::size_t i = first - curbs.begin() + 1; i < curbs.size(); ++i) {
        CurbCandidate& curb = curbs[i];
        if (curb.distance <= nearestCurb) continue;
        if (curb.distance < nearestKept) {
            curb.distance = 0.0;
            continue;
        }
        const RyGePoint3d place = *cells.placeOf(curb.cell);
        const double dx = place.x - lastPlace.x, dy = place.y - lastPlace.y;
        const Direction along = DirectionAt(line, i, line[i]);
        const double aside =
            along.length() > 0.0 ? std::abs(along.row * dx - along.column * dy) / along.length() : 0.0;
        if (std::abs(curb.distance - lastDistance) > widestJump && aside > 0.5 * std::hypot(dx, dy)) {
            curb.distance = 0.0;
        } else {
            lastPlace = place;
            lastDistance = curb.distance;
        }
    }
}

void AppendCurbs(const CurbCandidates& curbs, const CellPoints& cells, RyArray<RyGePoint3d>& line)
{
    for (const CurbCandidate& curb : curbs) {
        if (curb.distance > nearestCurb) line.append(*cells.placeOf(curb.cell));
    }
}

}  // namespace

ErrorCode GridWiseRoadEdgeDetection(const CellPoints& cells, const std::vector<RasterLine>& lines,
                                    const RoadLineOption& option, RoadLines& found, Progress& progress)
{
    const auto appendPlace = [&](const auto& point, RyArray<RyGePoint3d>& line) {
        const PlanGrid& grid = cells.grid();
        const auto place = cells.placeOf(MirroredCell(point.row, point.column, grid.rows(), grid.columns()));
        if (place) line.append(*place);
        return place.has_value();
    };
    return FollowRoads(lines, cells, option, found, progress, [&](std::size_t i, const auto& tick) {
        const RasterLine& line = lines[i];
        for (std::size_t j = 0; j < line.points.size() && !tick(); ++j) {
            if (!appendPlace(line.points[j], found.centres[i])) continue;
            appendPlace(line.firstSide[j], found.firstSides[i]);
            appendPlace(line.secondSide[j], found.secondSides[i]);
        }
    });
}

ErrorCode GridWiseCurbDetection(const CellPoints& cells, const std::vector<RasterLine>& lines,
                                const RoadLineOption& option, RoadLines& found, Progress& progress)
{
    CurbFinder finder(cells, 5.0 * option.sigma);
    return FollowRoads(lines, cells, option, found, progress, [&](std::size_t i, const auto& tick) {
        const std::vector<LinePoint>& line = lines[i].points;
        CurbCandidates first(line.size()), second(line.size());
        for (std::size_t j = 0; j < line.size(); ++j) {
            if (tick()) return;
            const PlanGrid& grid = cells.grid();
            const RasterCell cell = MirroredCell(line[j].row, line[j].column, grid.rows(), grid.columns());
            const auto place = cells.placeOf(cell);
            if (!place) continue;
            found.centres[i].append(*place);
            finder.look(line, j, cell, place->z, first[j], second[j]);
        }
        DropJumps(line, cells, first);
        DropJumps(line, cells, second);
        AppendCurbs(first, cells, found.firstSides[i]);
        AppendCurbs(second, cells, found.secondSides[i]);
    });
}

}  // namespace Norvane::Ko::detail
