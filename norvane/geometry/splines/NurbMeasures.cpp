/*
 * Measures a NURBS curve: its length, its extremes along a direction, the point closest to a given
 * one, its bounds, and whether it is degenerate. Extremes and closest points are found span by
 * span, by turning the polynomial into Bezier points and asking for the turns of a height or a
 * distance. Bounds and the search for the closest point both use the fact that with positive
 * weights a curve stays within its control points. On a periodic curve, lengths and bounds take
 * account of a range that leads across the end.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "norvane/geometry/kernel/BBox.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/splines/BezierTurns.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

using namespace Norvane::Ko::detail;

// The period is set to the width of the knot range even when the curve isn't periodic, so only the
// returned value tells.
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
        // Equal points are skipped, so a leg is compared with the last one that had a length, even
        // across a run.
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
    // Each further coincident point costs one degree of smoothness. A cubic with distinct points
    // gets 2 and passes. With two equal points it gets 1 and is degenerate only if a leg turns
    // back, with three it gets 0 and always is. Degree 1 never gets above 0.
    const int smooth = degree_ - LongestCoincidentRun(points_, tol, turnsBack);
    return smooth < (turnsBack ? 2 : 1) ? CopyOf<RyGeImpEntity3d>(*this) : nullptr;
}

double RyGeImpNurbCurve3d::length(double fromParam, double toParam, double tol) const
{
    const double sweep = toParam - fromParam;
    // An infinite sweep can't be divided into periods, so it is left to the base class.
    if (!isPeriodic_ || !std::isfinite(sweep)) return RyGeImpSplineEnt3d::length(fromParam, toParam, tol);
    if (sweep < 0.0) return -length(toParam, fromParam, tol);

    // Whole periods are alike. The rest may lead across the end.
    const double lower = knotRange().lower, upper = knotRange().upper;
    // With a range of 0 to 4, the way from 3 to 13 has 2 whole turns and a rest of 2. The rest
    // runs from 3 to 5, so it is measured as 3 to 4 plus 0 to 1, and the full length is added
    // twice.
    const double turns = std::floor(sweep / (upper - lower)), rest = std::fmod(sweep, upper - lower);
    const double start = wrapParam(fromParam), end = start + rest;
    double sum = RyGeImpSplineEnt3d::length(start, std::min(end, upper), tol);
    if (end > upper) sum += RyGeImpSplineEnt3d::length(lower, end - upper + lower, tol);
    if (turns > 0.0) sum += turns * RyGeImpSplineEnt3d::length(lower, upper, tol);
    return sum;
}

// The way along a periodic curve may lead past the end of the range, so the result is brought back
// into it.
double RyGeImpNurbCurve3d::paramAtLength(double datumParam, double length, bool forward, double tol) const
{
    return wrapParam(RyGeImpCurve3d::paramAtLength(datumParam, length, forward, tol));
}

// Gives the span's polynomial between two parameters, which needn't be its knots, as Bezier
// points. Their coordinates are still multiplied by the weight.
InlineArray<WeightedPoint, 8> RyGeImpNurbCurve3d::bezierPoints(int span, double from, double to) const
{
    // Control point i has the start degree - i times and the end i times.
    InlineArray<double, 16> ends(2 * degree_);
    std::fill_n(ends.begin(), degree_, from);
    std::fill_n(ends.begin() + degree_, degree_, to);
    const RyGeEvalDataNurbCrv polynomial = spanFrom(span);
    InlineArray<WeightedPoint, 8> points;
    points.assign(order(), {});
    // A window of degree_ values moves on by one for each point. For degree 3, point 1 takes from,
    // from, to.
    for (int i = 0; i <= degree_; ++i)
        points[i] = RyGeEvalDataNurbCrv(polynomial).blossom(ends.begin() + i);
    return points;
}

std::vector<double> RyGeImpNurbCurve3d::findExtremes(int span, double from, double to,
                                                     const RyGeVector3d& direction) const
{
    InlineArray<WeightedPoint, 8> bezier = bezierPoints(span, from, to);
    // The height along the direction takes the place of x. It is still multiplied by the weight,
    // as the coordinates were.
    for (WeightedPoint& p : bezier)
        p.x = RyGeVector3d{p.x, p.y, p.z}.dotProduct(direction);
    std::vector<double> extremes;
    // A turn is a fraction of the way: between 2 and 4, a turn at 0.25 means the parameter 2.5.
    for (const double turn : TurnsOfHeight({bezier.begin(), bezier.end()}))
        extremes.push_back(std::lerp(from, to, turn));
    return extremes;
}

// One Newton step towards the place where the line to the point is perpendicular to the velocity.
// If the division has no finite result, the parameter stays. The step may leave the range, so the
// caller has to clamp it.
double RyGeImpNurbCurve3d::nextTowardsFoot(double param, const RyGePoint3d& point) const
{
    std::array<RyGeVector3d, 2> derivs;
    const RyGeVector3d between = evalPointAndDerivs(param, derivs) - point;
    const auto& [velocity, acceleration] = derivs;
    const double step =
        between.dotProduct(velocity) / (velocity.lengthSquared() + between.dotProduct(acceleration));
    return std::isfinite(step) ? param - step : param;
}

// Computes a lower bound of the distance for each span and searches only the spans whose bound is
// below the best distance so far. The start of the part is the first candidate, so there is a
// result even if no span is searched.
CurvePoint RyGeImpNurbCurve3d::closestPointWithin(const RyGeInterval& part, const RyGePoint3d& point) const
{
    // With positive weights, a polynomial stays within the box around its control points.
    const auto leastDistance = [&](int span) {
        BBox box;
        for (int i = span - degree_; i <= span; ++i) {
            // Without positive weights the box proves nothing, and a bound of 0 keeps the span in
            // the search.
            if (!(weightAt(i) > 0.0)) return 0.0;
            box.enclose(points_[i]);
        }
        return box.distanceTo(point);
    };

    CurvePoint closest = {part.lower, evalPoint(part.lower)};
    double distance = closest.point.distanceTo(point);
    const auto consider = [&](double param) {
        const CurvePoint candidate = {param, evalPoint(param)};
        // Only a strictly closer point replaces the best one, so a later step can't make the
        // result worse.
        if (!(candidate.point.distanceTo(point) < distance)) return;
        closest = candidate;
        distance = candidate.point.distanceTo(point);
    };
    const auto search = [&](int span, double from, double to) {
        // The start needn't be tried: it is either the start of the part or the end of the span
        // before.
        consider(to);
        InlineArray<WeightedPoint, 8> bezier = bezierPoints(span, from, to);
        // Moves the given point to the origin. As the coordinates contain the weight, the shift
        // has to as well: x = 6 with weight 2 lies at 3, and for a point at 1 it becomes 4, which
        // lies at 2.
        for (WeightedPoint& p : bezier)
            p = {p.x - p.w * point.x, p.y - p.w * point.y, p.z - p.w * point.z, p.w};
        for (const double turn : TurnsOfDistance({bezier.begin(), bezier.end()}))
            consider(std::lerp(from, to, turn));
    };

    // The polynomial that may come closest goes first, as it rules out most of the others.
    int first = -1;
    double least = HUGE_VAL;
    forEachSpan(part.lower, part.upper, [&](int span, double, double) {
        const double bound = leastDistance(span);
        if (bound < least) first = span;
        least = std::min(least, bound);
    });
    if (first < 0) return closest;
    search(first, std::max(knots_[first], part.lower), std::min(knots_[first + 1], part.upper));
    // The best distance shrinks along the way, so later spans are ruled out more easily.
    forEachSpan(part.lower, part.upper, [&](int span, double from, double to) {
        if (span != first && leastDistance(span) < distance) search(span, from, to);
    });

    // The turns are as exact as the polynomials of their distance. On a large curve the points aren't, yet.
    constexpr int steps = 2;
    // Each step starts from the best parameter found and goes through the same comparison, so one
    // that leads away is dropped.
    for (int step = 0; step < steps; ++step)
        consider(std::clamp(nextTowardsFoot(closest.parameter, point), part.lower, part.upper));
    return closest;
}

CurvePoint RyGeImpNurbCurve3d::getClosestPointToPoint(const RyGePoint3d& point, const RyGeTol&) const
{
    return closestPointWithin(interval_, point);
}

// Looks through the whole knot range, while getClosestPointToPoint stays within the interval of
// the curve. A point off the curve gets the parameter of the place closest to it.
double RyGeImpNurbCurve3d::paramOf(const RyGePoint3d& point, const RyGeTol&) const
{
    return closestPointWithin(knotRange(), point).parameter;
}

RyGeImpBoundBlock3d RyGeImpNurbCurve3d::boundBlockOverInterval(const RyGeInterval& interval,
                                                               bool oriented) const
{
    const RyGeInterval range = knotRange();
    RyGeInterval part(interval.boundedBelow ? std::max(interval.lower, range.lower) : range.lower,
                      interval.boundedAbove ? std::min(interval.upper, range.upper) : range.upper);
    // A periodic curve goes on beyond its range. For a range of 0 to 4 and an interval of 3 to 5,
    // clipping would lose the part from 0 to 1, so the whole range is taken.
    if (isPeriodic_ && (interval.lower < range.lower || interval.upper > range.upper)) part = range;
    const RyGeImpBoundBlock3d block = RyGeImpCurve3d::boundBlockOverInterval(part, oriented);
    // A curve without weights passes too, as the test holds for an empty list.
    const bool isWithinPoints =
        std::all_of(weights_.begin(), weights_.end(), [](double weight) { return weight > 0.0; });
    if (oriented || !isWithinPoints || isEmpty()) return block;

    RyGePoint3d min, max, minOfPoints, maxOfPoints;
    RyGeBoundBlockGetMinMax(block, min, max);
    RyGeBoundBlockGetMinMax(BoundBlockAround(points_, false), minOfPoints, maxOfPoints);
    // Both boxes contain the curve, so their common part does too and may be tighter. If x goes
    // from 0 to 5 in one and from -1 to 4 in the other, 0 to 4 remains.
    return {{std::max(min.x, minOfPoints.x), std::max(min.y, minOfPoints.y), std::max(min.z, minOfPoints.z)},
            RyGePoint3d{std::min(max.x, maxOfPoints.x), std::min(max.y, maxOfPoints.y),
                        std::min(max.z, maxOfPoints.z)}};
}
