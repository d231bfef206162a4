#include "norvane/Algorithm/building/Beams.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <vector>

#include "norvane/core/numeric/LineInPlane.h"

namespace Norvane::Ko::detail {

namespace {

struct WallStretch {
    LineInPlane line;
    double length;

    explicit WallStretch(const RyGeSegment2d& wall)
    {
        const RyGeVector2d way = wall.endPoint() - wall.startPoint();
        length = way.length();
        line = {wall.startPoint(), 1.0 / length * way};
    }

    bool isNear(const RyGePoint2d& p, double reach) const
    {
        const double place = line.placeOf(p);
        return place > -reach && place < length + reach && line.distanceTo(p) < reach;
    }
    /// How far to the left of the wall a point abreast of it lies; 0 for others.
    double offsetOf(const RyGePoint2d& p) const
    {
        const double place = line.placeOf(p);
        const RyGeVector2d d = p - line.origin;
        return place > 0.0 && place < length ? d.y * line.direction.x - d.x * line.direction.y : 0.0;
    }
    bool runsAcross(const WallStretch& other) const
    {
        constexpr double halfSquare = 0.7;
        return std::abs(line.direction.dotProduct(other.line.direction)) < halfSquare;
    }
};

/// Those abreast of a wall, without its ends: they stand beside a wide opening, too.
std::vector<RyGePoint2d> InMiddleOf(const WallStretch& wall, const std::vector<RyGePoint2d>& points)
{
    constexpr double end = 0.15;
    std::vector<RyGePoint2d> middle;
    std::ranges::copy_if(points, std::back_inserter(middle), [&](const RyGePoint2d& p) {
        const double place = wall.line.placeOf(p) / wall.length;
        return end < place && place < 1.0 - end;
    });
    return middle;
}

}  // namespace

void LeaveOutBeams(const WallPoints& points, double spacing, WallLines& lines)
{
    // Furniture may stand below a beam. Points beside a wall lie in the same cells as its own.
    constexpr double mostStanding = 0.08, leastHanging = 0.65, onWall = 2.0, besideWall = 8.0;
    const std::vector<WallStretch> walls(lines.walls.begin(), lines.walls.end());
    const auto isBeam = [&](const RyGeSegment2d& segment) {
        const WallStretch wall(segment);
        const auto countOn = [&](const std::vector<RyGePoint2d>& some) {
            return static_cast<double>(std::ranges::count_if(some, [&](const RyGePoint2d& p) {
                return wall.isNear(p, onWall * spacing) &&
                       std::ranges::none_of(walls, [&](const WallStretch& other) {
                           return other.runsAcross(wall) && other.isNear(p, besideWall * spacing);
                       });
            }));
        };
        const double all = countOn(points.plan);
        // Nothing but the sides of windows lies beyond an outer wall.
        const auto hasWallsBeyond = [&](double side) {
            const auto count = std::ranges::count_if(points.plan, [&](const RyGePoint2d& p) {
                return side * wall.offsetOf(p) > besideWall * spacing;
            });
            return 2.0 * static_cast<double>(count) > all;
        };
        const double standing = countOn(points.standing);
        // Raw scans have few points on a beam, and many on the column that bears it.
        const bool isOnColumn = 2.0 * countOn(InMiddleOf(wall, points.standing)) > standing;
        const double onFullLine = isOnColumn ? std::max(all, wall.length / spacing) : all;
        return standing < mostStanding * onFullLine && countOn(points.hanging) > leastHanging * all &&
               hasWallsBeyond(1.0) && hasWallsBeyond(-1.0);
    };
    std::erase_if(lines.walls, isBeam);
    std::erase_if(lines.openings, [&](const RyGeSegment2d& opening) {
        return std::ranges::none_of(lines.walls, [&](const RyGeSegment2d& wall) {
            return WallStretch(wall).isNear(opening.startPoint(), onWall * spacing);
        });
    });
}

}  // namespace Norvane::Ko::detail
