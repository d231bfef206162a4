/*
 * Handles what curves made of polynomial pieces have in common, and leaves degree and weights to
 * virtual methods. `knotRange` gives the valid parameters, and `setInterval` keeps the current
 * interval within them. Length, sampling, extremes, corners and boxes walk the pieces through
 * `forEachSpan`, which clips to the knots and skips stretches without length, so that each step
 * sees a single polynomial. Methods that change points, knots or the interval update everything
 * first and notify last.
 */
#include "norvane/geometry/splines/RyGeImpSplineEnt3d.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/kernel/PointSetStatistics.h"
#include "norvane/geometry/numeric/NumericIntegration.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

using namespace Norvane::Ko::detail;

RyGeInterval RyGeImpSplineEnt3d::knotRange() const
{
    if (isEmpty()) return {0.0, 0.0};
    // With 4 control points and 8 knots, 3 knots lie outside at either end, so the range runs from
    // knot 3 to knot 4.
    const int outer = outerKnots();
    return {knots_[outer], knots_[knots_.length() - 1 - outer]};
}

bool RyGeImpSplineEnt3d::isKindOf(int kind, bool signedKinds) const
{
    return isVariant(kind, EntityKind::spline, EntityKind::spline2d, signedKinds) ||
           RyGeImpCurve3d::isKindOf(kind, signedKinds);
}

bool RyGeImpSplineEnt3d::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    if (other.type(true) != type(true)) return false;
    const auto& spline = static_cast<const RyGeImpSplineEnt3d&>(other);
    const auto isSamePoint = [&tol](const RyGePoint3d& a, const RyGePoint3d& b) {
        return a.isEqualTo(b, tol);
    };
    // The form with four iterators answers false when the numbers of points differ, rather than
    // reading past the shorter array.
    return std::equal(points_.begin(), points_.end(), spline.points_.begin(), spline.points_.end(),
                      isSamePoint);
}

void RyGeImpSplineEnt3d::transformBy(const RyGeMatrix3d& transform)
{
    // Moving the control points moves the whole curve with them, so knots and interval can stay as
    // they are.
    for (RyGePoint3d& point : points_)
        point.setToProduct(transform, point);
    NotifyTransformed(*this, transform);
}

RyGeInterval RyGeImpSplineEnt3d::getInterval(bool toEnd, bool fromStart) const
{
    RyGeInterval result = interval_;
    if (toEnd) result.lower = knotRange().lower;
    if (fromStart) result.upper = knotRange().upper;
    return result;
}

void RyGeImpSplineEnt3d::setInterval(const RyGeInterval& interval, bool notify)
{
    RyGeInterval part = knotRange();
    part.tolerance = interval.tolerance;
    if (interval.boundedBelow) part.lower = std::max(interval.lower, part.lower);
    if (interval.boundedAbove) part.upper = std::min(interval.upper, part.upper);
    // With knots from 0 to 10, a request for 8 to 15 becomes 8 to 10, while 12 to 15 would give 12
    // to 10 and is dropped. The negated comparison drops NaN as well.
    if (!(part.lower <= part.upper)) return;
    interval_ = part;
    if (notify) NotifyIntervalChanged(*this);
}

void RyGeImpSplineEnt3d::resetInterval()
{
    interval_ = knotRange();
    NotifyIntervalChanged(*this);
}

void RyGeImpSplineEnt3d::reverseParam()
{
    const RyGeInterval range = knotRange();
    // Mirroring about the middle maps the range onto itself: between 0 and 10, an interval from 2
    // to 5 becomes 5 to 8.
    const double sum = range.lower + range.upper;
    knots_.mirror(sum);
    points_.reverse();
    interval_ = {sum - interval_.upper, sum - interval_.lower};
    NotifyModified(*this);
}

BBox RyGeImpSplineEnt3d::boxAround(double from, double to) const
{
    // With positive weights, a polynomial stays among its control points.
    BBox box;
    forEachSpan(from, to, [&](int span, double, double) {
        // On a cubic with 3 outer knots, the span at knot 3 is shaped by points 0 to 3.
        const int first = span - outerKnots();
        for (int i = first; i <= first + degree(); ++i) {
            box.enclose(points_[i]);
            // A weight that isn't positive lets the curve leave its control points, so the box
            // becomes unbounded rather than too small.
            if (!(weightAt(i) > 0.0)) box.grow(HUGE_VAL);
        }
    });
    return box;
}

bool RyGeImpSplineEnt3d::isClosed(const RyGeTol& tol) const
{
    return isEmpty() || RyGeImpCurve3d::isClosed(tol);
}

namespace {

/// No finer than the coordinates of the points farthest from the origin are rounded.
double TolNearPoints(const RyArray<RyGePoint3d>& points, const RyGeTol& tol)
{
    const BBox box = BoxOfPoints(points, points.logicalLength());
    return TolNear(box.minimum, box.maximum, tol).pointTol;
}

}  // namespace

bool RyGeImpSplineEnt3d::isPlanar(RyGeImpPlanarEnt& plane, const RyGeTol& tol) const
{
    // Control points in one plane hold the curve in it, so the curve itself needn't be evaluated.
    return !isEmpty() && IsPointSetPlanar(points_, plane, TolNearPoints(points_, tol));
}

bool RyGeImpSplineEnt3d::isLinear(RyGeImpLinearEnt3d& line, const RyGeTol& tol) const
{
    return !isEmpty() && FitLineToPoints(points_, line, TolNearPoints(points_, tol));
}

std::unique_ptr<RyGeImpEntity3d> RyGeImpSplineEnt3d::getDegenerateEntity(const RyGeTol& tol) const
{
    if (isEmpty()) return CopyOf<RyGeImpEntity3d>(*this);

    constexpr double nextToNothing = 1e-4;
    const RyGeInterval range = knotRange();
    const RyGePoint3d start = startPoint();
    // Both conditions count, because a closed curve also ends where it starts. With knots from 0
    // to 10 the interval may be at most 0.001 long.
    if (interval_.upper - interval_.lower <= nextToNothing * (range.upper - range.lower) &&
        start.isEqualTo(endPoint(), tol))
        return std::make_unique<RyGeImpPosition3d>(start,
                                                   is2d() ? -EntityKind::position2d : EntityKind::position);

    bool standsStill = false;
    // Covers the whole range of the knots, not just the interval.
    forEachSpan(range.lower, range.upper, [&](int, double from, double to) {
        for (const double knot : {from, to}) {
            RyGeVector3d velocity;
            evalPointAndDerivs(knot, {&velocity, 1});
            standsStill |= velocity.isEqualTo(RyGeZeroVector3d, tol);
        }
    });
    return standsStill ? CopyOf<RyGeImpEntity3d>(*this) : nullptr;
}

bool RyGeImpSplineEnt3d::extremeParamAlong(const RyGeVector3d& direction, double& param) const
{
    param = interval_.lower;
    double highest = evalPoint(param).asVector().dotProduct(direction);
    const auto consider = [&](double t) {
        const double height = evalPoint(t).asVector().dotProduct(direction);
        // The strict comparison keeps the first of several equally high parameters.
        if (!(height > highest)) return;
        highest = height;
        param = t;
    };
    forEachSpan(interval_.lower, interval_.upper, [&](int span, double from, double to) {
        // Turning points alone don't suffice: a piece that only rises is highest at its end.
        for (const double turn : findExtremes(span, from, to, direction))
            consider(turn);
        consider(to);
    });
    return true;
}

double RyGeImpSplineEnt3d::length(double fromParam, double toParam, double tol) const
{
    if (toParam < fromParam) return -length(toParam, fromParam, tol);
    double sum = 0.0;
    // The qualified call integrates one piece with the base method; a virtual call would come back
    // here without end.
    forEachSpan(fromParam, toParam,
                [&](int, double from, double to) { sum += RyGeImpCurve3d::length(from, to, tol); });
    return sum;
}

std::vector<CurveSample> RyGeImpSplineEnt3d::sampleByChordTolerance(double fromParam, double toParam,
                                                                    double chordTol) const
{
    const RyGeInterval range = knotRange();
    const auto [lowest, highest] = std::minmax(fromParam, toParam);
    double period;
    if (isPeriodic(period, false) && (lowest < range.lower || highest > range.upper)) {
        // Keeps the direction and goes around once at most: with a period of 10, 8 to 35 ends at
        // 18, and 8 to -20 ends at -2.
        const double end = fromParam + std::clamp(toParam - fromParam, -period, period);
        return RyGeImpCurve3d::sampleByChordTolerance(fromParam, end, chordTol);
    }

    const double lower = std::max(range.lower, lowest), upper = std::min(range.upper, highest);
    std::vector<CurveSample> samples;
    forEachSpan(lower, upper, [&](int, double from, double to) {
        const std::vector<CurveSample> piece = RyGeImpCurve3d::sampleByChordTolerance(from, to, chordTol);
        // Each later piece begins with the sample that ended the one before, so its first sample
        // is left out.
        samples.insert(samples.end(), piece.begin() + (samples.empty() ? 0 : 1), piece.end());
    });
    // Equal parameters visit no span, yet still give the sample of that one place.
    if (samples.empty()) return RyGeImpCurve3d::sampleByChordTolerance(lower, lower, chordTol);
    // The spans are walked upwards, so a request that runs downwards is turned around at the end.
    if (toParam < fromParam) std::reverse(samples.begin(), samples.end());
    return samples;
}

RyGeImpBoundBlock3d RyGeImpSplineEnt3d::boundBlock(bool oriented) const
{
    const std::unique_ptr<RyGeImpEntity3d> degenerate = getDegenerateEntity();
    if (!degenerate) return boundBlockOverInterval(interval_, oriented);
    RyArray<RyGePoint3d> points = points_;
    if (degenerate->isKindOf(EntityKind::position, false)) {
        points.removeAll();
        points.append(startPoint());
    }
    // A degenerate spline is bounded by its start point if it shrank to a position, otherwise by
    // all its control points, whatever the interval.
    return BoundBlockAround(points, oriented);
}

std::vector<double> RyGeImpSplineEnt3d::getStretches() const
{
    std::vector<double> ends = {interval_.lower};
    // Knots 0, 1 and 2 with an interval from 0.5 to 2 give 0.5, 1 and 2.
    forEachSpan(interval_.lower, interval_.upper, [&ends](int, double, double to) { ends.push_back(to); });
    return ends;
}

std::vector<double> RyGeImpSplineEnt3d::getBreakParams(const RyGeTol& tol) const
{
    std::vector<double> corners;
    forEachSpan(interval_.lower, interval_.upper, [&](int span, double knot, double) {
        // The start of the interval is no break. The multiplicity is checked first: only a knot
        // repeated at least as often as the degree, such as 3 times on a cubic, goes on to the
        // geometric test.
        if (knot > interval_.lower + interval_.tolerance && continuityAtKnot(span) <= 0 &&
            hasCornerAt(knot, tol))
            corners.push_back(knot);
    });
    return corners;
}
