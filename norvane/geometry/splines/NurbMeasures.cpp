#include <algorithm>
#include <cmath>

#include "norvane/geometry/curves/ClosestPoints.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

using namespace Norvane::Ko::detail;

bool RyGeImpNurbCurve3d::isPeriodic(double& period, bool) const
{
    const RyGeInterval range = knotRange();
    period = range.upper - range.lower;
    return isPeriodic_;
}

namespace {

/// The largest number of consecutive points that are equal. `turnsBack` tells whether a leg between others
/// runs back along the one before it.
int LongestCoincidentRun(const RyArray<RyGePoint3d>& points, const RyGeTol& tol, bool& turnsBack)
{
    int run = 1, longest = 1;
    RyGeVector3d previous;
    turnsBack = false;
    for (int i = 1; i < points.logicalLength(); ++i) {
        if (points[i].isEqualTo(points[i - 1], tol)) {
            longest = std::max(longest, ++run);
            continue;
        }
        const RyGeVector3d leg = points[i] - points[i - 1];
        turnsBack |= previous.isCodirectionalWithin(-leg);
        previous = leg;
        run = 1;
    }
    return longest;
}

}  // namespace

std::unique_ptr<RyGeImpEntity3d> RyGeImpNurbCurve3d::getDegenerateEntity(const RyGeTol& tol) const
{
    if (auto degenerate = RyGeImpSplineEnt3d::getDegenerateEntity(tol)) return degenerate;
    bool turnsBack;
    const int smooth = degree_ - LongestCoincidentRun(points_, tol, turnsBack);
    return smooth < (turnsBack ? 2 : 1) ? CopyOf<RyGeImpEntity3d>(*this) : nullptr;
}

double RyGeImpNurbCurve3d::length(double fromParam, double toParam, double tol) const
{
    const double sweep = toParam - fromParam;
    if (!isPeriodic_ || !std::isfinite(sweep)) return RyGeImpSplineEnt3d::length(fromParam, toParam, tol);
    if (sweep < 0.0) return -length(toParam, fromParam, tol);

    // Whole periods are alike. The rest may lead across the end.
    const double lower = knotRange().lower, upper = knotRange().upper;
    const double turns = std::floor(sweep / (upper - lower)), rest = std::fmod(sweep, upper - lower);
    const double start = wrapParam(fromParam), end = start + rest;
    double sum = RyGeImpSplineEnt3d::length(start, std::min(end, upper), tol);
    if (end > upper) sum += RyGeImpSplineEnt3d::length(lower, end - upper + lower, tol);
    if (turns > 0.0) sum += turns * RyGeImpSplineEnt3d::length(lower, upper, tol);
    return sum;
}

double RyGeImpNurbCurve3d::paramAtLength(double datumParam, double length, bool forward, double tol) const
{
    return wrapParam(RyGeImpCurve3d::paramAtLength(datumParam, length, forward, tol));
}

namespace {

/// Grows with every point that it is given.
struct Box {
    RyGePoint3d min = {HUGE_VAL, HUGE_VAL, HUGE_VAL}, max = {-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};

    void add(const RyGePoint3d& p)
    {
        min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
    }
    double distanceTo(const RyGePoint3d& p) const
    {
        const auto beyond = [](double low, double x, double high) {
            return std::max({low - x, 0.0, x - high});
        };
        return RyGeVector3d{beyond(min.x, p.x, max.x), beyond(min.y, p.y, max.y), beyond(min.z, p.z, max.z)}
            .length();
    }
};

}  // namespace

CurvePoint RyGeImpNurbCurve3d::closestPointWithin(const RyGeInterval& part, const RyGePoint3d& point,
                                                  const RyGeTol& tol) const
{
    // With positive weights, a polynomial stays within the box around its control points.
    const auto leastDistance = [&](double param) {
        Box box;
        const int knot = spanAt(param);
        for (int i = knot - degree_; i <= knot; ++i) {
            if (!(weightAt(i) > 0.0)) return 0.0;
            box.add(points_[i]);
        }
        return box.distanceTo(point);
    };

    CurvePoint closest = {part.lower, evalPoint(part.lower)};
    double distance = closest.point.distanceTo(point);
    const auto search = [&](double from, double to) {
        const CurvePoint found = ClosestPointToObject(*this, {from, to}, FootAtPoint(point), tol);
        if (!(found.point.distanceTo(point) < distance)) return;
        closest = found;
        distance = found.point.distanceTo(point);
    };

    // The polynomial that may come closest goes first, as it rules out most of the others.
    RyGeInterval first;
    double least = HUGE_VAL;
    forEachSpan(part.lower, part.upper, [&](double from, double to) {
        const double bound = leastDistance(from);
        if (bound < least) first = {from, to};
        least = std::min(least, bound);
    });
    if (first.isBounded()) search(first.lower, first.upper);
    forEachSpan(part.lower, part.upper, [&](double from, double to) {
        if (from != first.lower && leastDistance(from) < distance) search(from, to);
    });
    return closest;
}

CurvePoint RyGeImpNurbCurve3d::getClosestPointToPoint(const RyGePoint3d& point, const RyGeTol& tol) const
{
    return closestPointWithin(interval_, point, tol);
}

double RyGeImpNurbCurve3d::paramOf(const RyGePoint3d& point, const RyGeTol& tol) const
{
    return closestPointWithin(knotRange(), point, tol).parameter;
}

RyGeImpBoundBlock3d RyGeImpNurbCurve3d::boundBlockOverInterval(const RyGeInterval& interval,
                                                               bool oriented) const
{
    const RyGeInterval range = knotRange();
    RyGeInterval part(interval.boundedBelow ? std::max(interval.lower, range.lower) : range.lower,
                      interval.boundedAbove ? std::min(interval.upper, range.upper) : range.upper);
    if (isPeriodic_ && (interval.lower < range.lower || interval.upper > range.upper)) part = range;
    const RyGeImpBoundBlock3d block = RyGeImpCurve3d::boundBlockOverInterval(part, oriented);
    const bool isWithinPoints =
        std::all_of(weights_.begin(), weights_.end(), [](double weight) { return weight > 0.0; });
    if (oriented || !isWithinPoints || isEmpty()) return block;

    Box box;
    for (const RyGePoint3d& point : points_)
        box.add(point);
    constexpr double margin = 1e-8;
    constexpr RyGeVector3d all = {margin, margin, margin};
    RyGePoint3d min, max;
    RyGeBoundBlockGetMinMax(block, min, max);
    box = {box.min - all, box.max + all};
    min = {std::max(min.x, box.min.x), std::max(min.y, box.min.y), std::max(min.z, box.min.z)};
    max = {std::min(max.x, box.max.x), std::min(max.y, box.max.y), std::min(max.z, box.max.z)};
    return {min, max};
}
