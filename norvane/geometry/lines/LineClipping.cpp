/*
 * Narrows the parameter range of a line with one pair of planes after another and turns what is
 * left into a segment, ray or line. The calls of keepBetween may come in any order, and an empty
 * range stays empty. Ask isEmpty before assignTo, which doesn't test for it.
 */
#include "norvane/geometry/lines/LineClipping.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/kernel/BoundBlock.h"

namespace Norvane::Ko::detail {

void LineClipping::keepBetween(double low, double high, const RyGePoint3d& base,
                               const RyGeVector3d& unitNormal, double tol)
{
    const double height = unitNormal.dotProduct(origin - base);
    const double rise = unitNormal.dotProduct(direction);
    if (std::abs(rise) <= RyGeDefaultTol.vectorTol * direction.length()) {
        // With from still at -infinity, to - from becomes NaN, which isEmpty also counts as empty.
        if (!(height >= low - tol && height <= high + tol)) to = from;
        return;
    }
    // With a negative rise the line meets high first: height 5, rise -1, low 0 and high 2 give 5
    // and 3, so it enters at 3.
    const auto [enter, leave] = std::minmax({(low - height) / rise, (high - height) / rise});
    from = std::max(from, enter);
    to = std::min(to, leave);
}

void LineClipping::assignTo(RyGeImpLinearEnt3d& line) const
{
    const bool boundedBelow = from > -infinity, boundedAbove = to < infinity;
    if (boundedBelow && boundedAbove) {
        line.setSegment(origin + from * direction, origin + to * direction);
    } else if (boundedBelow) {
        line.set(origin + from * direction, direction, true, false);
    } else if (boundedAbove) {
        line.set(origin + to * direction, -direction, true, false);
    } else {
        line.set(origin, direction, false, false);
    }
}

std::optional<RyGeInterval> IntervalNear(const RyGeImpLinearEnt3d& line, const BBox& box)
{
    constexpr double margin = 0.1;
    RyGeImpBoundBlock3d block(box.minimum, box.maximum);
    RyGeBoundBlockExtend(block, margin);
    RyGeImpLinearEnt3d segment;
    if (!ClipLinearEntToBoundBlock(block, line, segment, RyGeDefaultTol.pointTol)) return std::nullopt;
    const auto [interval, start, end] = segment.getIntervalWithEnds();
    // The clipped segment may have parameters of its own, so its ends are mapped back to those of
    // line.
    const auto [lower, upper] = std::minmax({line.paramOf(start), line.paramOf(end)});
    return RyGeInterval(lower, upper);
}

}  // namespace Norvane::Ko::detail
