/*
 * Takes a direction from the longest segment and the size from the points alone: it measures them
 * along and across that direction and builds the four sides from the extremes.
 */
#include "norvane/Algorithm/plane/OutlineRectangle.h"

#include <algorithm>

namespace Norvane::Ko::detail {

namespace {

/// The unit direction of the longest segment; the x axis when there is none or it has no length.
RyGeVector2d DominantSegmentDirection(const std::vector<RyGeSegment2d>& segments)
{
    constexpr RyGeVector2d xAxis = {1.0, 0.0};
    const auto longest = std::ranges::max_element(segments, {}, RyGeCurveLength);
    // The test for the end comes first, since an empty list has no longest segment to look at.
    if (longest == segments.end() || longest->isPoint()) return xAxis;
    return (longest->endPoint() - longest->startPoint()).normalizeInPlace();
}

}  // namespace

std::vector<RyGeSegment2d> OutlineToOrientedRectangle(const std::vector<RyGePoint2d>& points,
                                                      const std::vector<RyGeSegment2d>& segments)
{
    if (points.empty()) return {};
    const RyGeVector2d u = DominantSegmentDirection(segments), v = {-u.y, u.x};
    const auto along = [&](const RyGePoint2d& p) { return p.asVector().dotProduct(u); };
    const auto across = [&](const RyGePoint2d& p) { return p.asVector().dotProduct(v); };
    const auto [left, right] = std::ranges::minmax_element(points, {}, along);
    const auto [bottom, top] = std::ranges::minmax_element(points, {}, across);

    // With u = (0, 1), v is (-1, 0). Points (0, 0) and (2, 5) then reach from 0 to 5 along and
    // from -2 to 0 across, so the first corner is 0 * u - 2 * v = (2, 0).
    const auto corner = [&](const RyGePoint2d& atSide, const RyGePoint2d& atHeight) {
        return RyGePoint2d{} + along(atSide) * u + across(atHeight) * v;
    };
    // Clockwise, as v is u turned left. Each side starts where the one before ends.
    const RyGePoint2d corners[] = {corner(*left, *bottom), corner(*left, *top), corner(*right, *top),
                                   corner(*right, *bottom)};
    return {{corners[0], corners[1]},
            {corners[1], corners[2]},
            {corners[2], corners[3]},
            {corners[3], corners[0]}};
}

}  // namespace Norvane::Ko::detail
