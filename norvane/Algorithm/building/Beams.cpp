#include "norvane/Algorithm/building/Beams.h"

#include <algorithm>
#include <cmath>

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
    bool runsAcross(const WallStretch& other) const
    {
        constexpr double halfSquare = 0.7;
        return std::abs(line.direction.dotProduct(other.line.direction)) < halfSquare;
    }
};

}  // namespace

void LeaveOutBeams(const std::vector<RyGePoint2d>& standing, double spacing, WallLines& lines)
{
    // Cupboards may hide nearly all of a wall. Points beside one lie in the same cells as its own.
    constexpr double leastStanding = 0.05, onWall = 2.0, besideWall = 8.0;
    const std::vector<WallStretch> walls(lines.walls.begin(), lines.walls.end());
    const auto isBeam = [&](const RyGeSegment2d& segment) {
        const WallStretch wall(segment);
        const auto count = std::ranges::count_if(standing, [&](const RyGePoint2d& p) {
            return wall.isNear(p, onWall * spacing) &&
                   std::ranges::none_of(walls, [&](const WallStretch& other) {
                       return other.runsAcross(wall) && other.isNear(p, besideWall * spacing);
                   });
        });
        return static_cast<double>(count) * spacing < leastStanding * wall.length;
    };
    std::erase_if(lines.walls, isBeam);
    std::erase_if(lines.openings, [&](const RyGeSegment2d& opening) {
        return std::ranges::none_of(lines.walls, [&](const RyGeSegment2d& wall) {
            return WallStretch(wall).isNear(opening.startPoint(), onWall * spacing);
        });
    });
}

}  // namespace Norvane::Ko::detail
