/*
 * Grows a box in plane coordinates point by point, clips lines to it and counts the square cells
 * that cover it. The extremes that Empty leaves let operator|= treat the first point like any
 * later one. ToGrid works from the box as it stands, so the counts don't follow when the box grows
 * afterwards.
 */
#include "norvane/core/grids/Rect2d.h"

#include <algorithm>

#include "norvane/geometry/lines/LinearEntityPairs.h"

void Rect2d::Empty()
{
    min_ = {farthest, farthest};
    max_ = {-farthest, -farthest};
}

Rect2d& Rect2d::operator|=(const RyGePoint2d& p)
{
    min_ = {std::min(min_.x, p.x), std::min(min_.y, p.y)};
    max_ = {std::max(max_.x, p.x), std::max(max_.y, p.y)};
    return *this;
}

void Rect2d::Inflate(double distance)
{
    min_ -= {distance, distance};
    max_ += {distance, distance};
}

bool Rect2d::Contain(const RyGePoint2d& p) const
{
    return min_.x <= p.x && p.x <= max_.x && min_.y <= p.y && p.y <= max_.y;
}

/// Counter-clockwise from the lowest one.
RyGePoint2d Rect2d::corner(int i) const
{
    return {i == 0 || i == 3 ? min_.x : max_.x, i < 2 ? min_.y : max_.y};
}

RyGePoint3d Rect2d::Corner(const RyGePlane& plane, int i) const
{
    if (i < 0 || i > 3) return RyGeOrigin3d;
    const auto [u, v] = corner(i);
    return plane.evalPoint(u, v);
}

// The first crossing goes to `p1` and later ones to `p2`, so `p1` may be written even when the
// answer is false.
bool Rect2d::Trim(const RyGeLine2d& line, RyGePoint2d& p1, RyGePoint2d& p2) const
{
    if (IsEmpty()) return false;
    int found = 0;
    for (int i = 0; i < 4; ++i) {
        const RyGeSegment2d side(corner(i), corner((i + 1) % 4));
        RyGePoint3d crossing;
        if (!Norvane::Ko::detail::RyGeLinearEntIntersect(side, line, crossing)) continue;
        (found == 0 ? p1 : p2) = {crossing.x, crossing.y};
        // Two sides meet in a corner; a line that goes on from there crosses a third.
        if (++found > 1 && p1.distanceTo(p2) > RyGeDefaultTol.pointTol) break;
    }
    return found > 1;
}

void Rect2d::ToGrid(double size)
{
    constexpr double most = std::numeric_limits<int>::max();
    // The extra cell covers the far border: width 9 and size 3 give 4 columns, and a point on the
    // right side, at 9 / 3 = 3, falls into the last.
    const double columns = Width() / size + 1.0, rows = Height() / size + 1.0;
    // Negated as a whole so that NaN fails too. An empty box has a width of minus infinity and
    // fails at `columns >= 1.0`.
    if (!(size > 0.0 && columns >= 1.0 && columns <= most && rows >= 1.0 && rows <= most)) return;
    cellSize_ = size;
    columns_ = static_cast<int>(columns);
    rows_ = static_cast<int>(rows);
}

RyGePoint2d Rect2d::GridCenter(int i, int j) const
{
    return {min_.x + i * cellSize_ + cellSize_ / 2.0, min_.y + j * cellSize_ + cellSize_ / 2.0};
}
