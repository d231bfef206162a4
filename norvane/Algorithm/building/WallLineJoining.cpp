/*
 * Joins wall segments that run beside each other. They become lines sorted by angle; each one not
 * yet merged gathers its parallel neighbours further on in the list, and the longest of that group
 * is stretched over those that overlap it. The `isMerged` marks are set through pointers into the
 * list, so it must not grow or be reordered meanwhile.
 */
#include "norvane/Algorithm/building/WallLineJoining.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "norvane/core/numeric/LineInPlane.h"

namespace Norvane::Ko::detail {

namespace {

struct WallLine {
    /// From the start of the wall to its end.
    LineInPlane line;
    double length;
    /// Degrees from the x axis, below 180.
    double angle;
    bool isMerged = false;

    // The segment must have a length above zero, or there is no direction to divide out.
    explicit WallLine(const RyGeSegment2d& segment)
    {
        const RyGeVector2d way = segment.endPoint() - segment.startPoint();
        length = way.length();
        line = {segment.startPoint(), 1.0 / length * way};
        // Opposite directions share an angle: (1, 1) and (-1, -1) give 45, (1, -1) gives 135. For
        // an upright wall the quotient is infinite and the angle 90.
        angle = std::atan(way.y / way.x) * 180.0 / std::numbers::pi;
        if (angle < 0.0) angle += 180.0;
    }

    RyGePoint2d start() const { return line.origin; }
    RyGePoint2d end() const { return line.at(length); }
    LineStretch projectedOnto(const LineInPlane& other) const
    {
        const auto [first, last] = std::minmax({other.placeOf(start()), other.placeOf(end())});
        return {first, last};
    }
};

/// `first` and the lines after it that run beside it and aren't merged yet.
std::vector<WallLine*> LinesBeside(std::vector<WallLine>& lines, std::size_t first, double maxDistance,
                                   double angleTolerance)
{
    std::vector<WallLine*> group = {&lines[first]};
    for (std::size_t i = first + 1; i < lines.size(); ++i) {
        // Never negative, thanks to the sorting. Angles of 1 and 179 degrees differ by 178, yet
        // are only 2 apart as directions.
        const double turn = lines[i].angle - lines[first].angle;
        const bool isParallel = turn < angleTolerance || turn > 180.0 - angleTolerance;
        if (!lines[i].isMerged && isParallel && lines[i].line.distanceTo(lines[first].start()) < maxDistance)
            group.push_back(&lines[i]);
    }
    return group;
}

/// The longest line of the group, prolonged by those that overlap it. They count as merged.
RyGeSegment2d MergeGroup(const std::vector<WallLine*>& group)
{
    WallLine& longest = **std::ranges::max_element(group, {}, &WallLine::length);
    // Set here because the loop skips this line: its own ends lie at 0 and `length`, not between
    // them.
    longest.isMerged = true;
    LineStretch whole = {0.0, longest.length};
    for (WallLine* line : group) {
        const LineStretch part = line->projectedOnto(longest.line);
        const auto isInside = [&](double place) { return 0.0 < place && place < longest.length; };
        // On a longest line of 10, a part from 8 to 13 makes the whole 0 to 13. One from 11 to 15
        // stays out, even then.
        if (!isInside(part.start) && !isInside(part.end)) continue;
        line->isMerged = true;
        whole = {std::min(whole.start, part.start), std::max(whole.end, part.end)};
    }
    return {longest.line.at(whole.start), longest.line.at(whole.end)};
}

}  // namespace

void MergeCollinearWallLines(std::vector<RyGeSegment2d>& segments, double maxDistance, double angleTolerance)
{
    std::vector<WallLine> lines;
    for (const RyGeSegment2d& segment : segments) {
        if (segment.startPoint().distanceTo(segment.endPoint()) > 0.0) lines.emplace_back(segment);
    }
    std::ranges::stable_sort(lines, {}, &WallLine::angle);

    segments.clear();
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (lines[i].isMerged) continue;
        const RyGeSegment2d merged = MergeGroup(LinesBeside(lines, i, maxDistance, angleTolerance));
        // It may lie beside a longer line without overlapping it.
        if (!lines[i].isMerged) segments.emplace_back(lines[i].start(), lines[i].end());
        segments.push_back(merged);
    }
}

}  // namespace Norvane::Ko::detail
