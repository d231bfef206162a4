/*
 * Searches for the places where a curve comes closest to a point, a line or another curve. Against
 * a point or a line, the other side is reduced to a function giving the foot opposite a place on
 * the curve and the foot's velocity; the distance then depends on one parameter, and its turning
 * points are roots of a slope. Against another curve, a coarse grid of samples and the curves'
 * ends give starting pairs, which Newton's iteration and a damped descent then improve. Pairs
 * compete by distance, so a search that strays does no harm to the result.
 */
#include "norvane/geometry/curves/ClosestPoints.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/lines/RyGeImpLinearEnt3d.h"
#include "norvane/geometry/numeric/NmFunc.h"

using namespace Norvane::Ko::detail;

namespace Norvane::Ko::detail {

namespace {

/// How the distance between a curve and an object changes along the curve.
class DistanceAlongCurve {
public:
    // Both arguments are kept by reference, so the foot function must live in the caller for as
    // long as this object is used.
    DistanceAlongCurve(const RyGeImpCurve3d& curve, const FootFunction& footOn)
        : curve_(curve), footOn_(footOn)
    {
    }

    double distance(double t)
    {
        // The three questions share one evaluated place, so asking for distance and slope at the
        // same parameter costs one evaluation.
        moveTo(t);
        return at_.point.distanceTo(foot_.point);
    }
    /// Half the derivative of the squared distance.
    double slope(double t)
    {
        // The foot's own velocity is missing here on purpose: a foot on a line moves at right
        // angles to the way between the points, and a fixed one doesn't move, so its product with
        // that way is zero.
        moveTo(t);
        return (at_.point - foot_.point).dotProduct(at_.derivatives[0]);
    }
    double slopeDerivative(double t)
    {
        moveTo(t);
        const auto& [velocity, acceleration, unused] = at_.derivatives;
        // Product rule on the slope. Here the foot's velocity does count: along a straight curve
        // parallel to the line both velocities are equal and the derivative is zero.
        return (velocity - foot_.velocity).dotProduct(velocity) +
               (at_.point - foot_.point).dotProduct(acceleration);
    }

    NmFuncC1 slopeFunction(double from, double to)
    {
        // The lambdas hold this object by pointer, so the returned function must not outlive it.
        return {[this](double t) { return slope(t); }, [this](double t) { return slopeDerivative(t); }, from,
                to};
    }
    /// Where the distance is smallest or greatest, in ascending order.
    std::vector<double> findTurns(double from, double to, const RyGeTol& tol)
    {
        // The range is searched in 18 pieces for zeros of the slope. These include the greatest
        // distances, so callers have to compare or test what they get.
        constexpr int pieces = 18;
        return slopeFunction(from, to).findAllRoots(pieces, tol.pointTol);
    }

private:
    void moveTo(double t)
    {
        // A record that already holds the point and two derivatives at exactly this parameter is
        // used again; otherwise curve and foot are renewed together, so they belong to the same
        // place.
        if (at_.known > 2 && at_.parameter == t) return;
        at_.moveTo(t);
        curve_.evaluate(2, at_);
        foot_ = footOn_(at_.point, at_.derivatives[0]);
    }

    const RyGeImpCurve3d& curve_;
    const FootFunction& footOn_;
    RyGeCurveEvalRecord at_;
    MovingFoot foot_;
};

}  // namespace

FootFunction FootAtPoint(const RyGePoint3d& point)
{
    // The point is captured by reference and must outlive the function. Its velocity is zero
    // because it stays put wherever the curve goes.
    return [&point](const RyGePoint3d&, const RyGeVector3d&) { return MovingFoot{point, {}}; };
}

FootFunction FootOnLine(const RyGeImpLinearEnt3d& line)
{
    return [&line](const RyGePoint3d& point, const RyGeVector3d& velocity) {
        const CurvePoint foot = line.getClosestPointToPoint(point);
        const RyGeInterval interval = line.getInterval();
        // At or beyond a bounded end the foot stays at that end while the curve moves on, so it
        // gets no velocity. A line that is a mere point is treated likewise, which also avoids
        // dividing by a zero length below.
        const bool isFixed = (interval.boundedBelow && foot.parameter <= interval.lower) ||
                             (interval.boundedAbove && foot.parameter >= interval.upper) || line.isPoint();
        if (isFixed) return MovingFoot{foot.point, {}};
        const RyGeVector3d& d = line.direction();
        // The foot moves with the part of the velocity along the line; dividing by the squared
        // length allows a direction of any length. With d = (2, 0, 0) and velocity (3, 4, 0) this
        // is 6 / 4 * d = (3, 0, 0).
        return MovingFoot{foot.point, velocity.dotProduct(d) / d.lengthSquared() * d};
    };
}

// Compares the ends of all stretches with the turning points within them. The ends are needed
// because the distance can be smallest at a corner or at an end without its slope being zero
// there. There must be at least one stretch end, since the smallest candidate is taken without a
// check.
CurvePoint ClosestPointToObject(const RyGeImpCurve3d& curve, const FootFunction& footOn, const RyGeTol& tol)
{
    DistanceAlongCurve along(curve, footOn);
    const std::vector<double> ends = curve.getStretches();
    std::vector<double> candidates = ends;
    for (std::size_t i = 1; i < ends.size(); ++i) {
        // A corner has the direction of what lies behind it.
        const double to = std::nextafter(ends[i], ends[i - 1]);
        const std::vector<double> turns = along.findTurns(ends[i - 1], to, tol);
        candidates.insert(candidates.end(), turns.begin(), turns.end());
    }

    const double closest =
        *std::min_element(candidates.begin(), candidates.end(),
                          [&along](double a, double b) { return along.distance(a) < along.distance(b); });
    return {closest, curve.evalPoint(closest)};
}

// Drops a foot from each bounded end of either curve onto the other one and keeps the closest of
// these up to four pairs, the earliest of equals. The result is empty when neither curve is
// bounded. The first place of a pair is on `a`, whichever curve the end belongs to.
std::optional<CurvePointPair> ClosestPointsAtCurveEnds(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b,
                                                       const RyGeTol& tol)
{
    std::optional<CurvePointPair> closest;
    const auto consider = [&closest](const CurvePointPair& pair) {
        if (!closest || pair.distance() < closest->distance()) closest = pair;
    };
    const auto [intervalA, startA, endA] = a.getIntervalWithEnds();
    const auto [intervalB, startB, endB] = b.getIntervalWithEnds();
    if (intervalA.boundedBelow) consider({{intervalA.lower, startA}, b.getClosestPointToPoint(startA, tol)});
    if (intervalA.boundedAbove) consider({{intervalA.upper, endA}, b.getClosestPointToPoint(endA, tol)});
    if (intervalB.boundedBelow) consider({a.getClosestPointToPoint(startB, tol), {intervalB.lower, startB}});
    if (intervalB.boundedAbove) consider({a.getClosestPointToPoint(endB, tol), {intervalB.upper, endB}});
    return closest;
}

// Finds where the curve passes closest to the line through `point` along `direction`, which is the
// foot as seen in that direction. Without a clear minimum between the two parameters the closer of
// them is the answer.
double ProjectedFootInSpan(const RyGeImpCurve3d& curve, const RyGePoint3d& point, double from, double to,
                           const RyGeVector3d& direction, double tol)
{
    const RyGeImpLinearEnt3d lineOfSight(point, direction, false, false);
    const FootFunction footOn = FootOnLine(lineOfSight);
    DistanceAlongCurve along(curve, footOn);
    // The factor (to - from) lets the span run backwards. With slopes -3 at 0 and 1 at 2, the span
    // from 0 to 2 gives -6 and 2, and the span from 2 to 0 gives -2 and 6: a minimum lies between
    // in both cases.
    const bool hasMinimum = (to - from) * along.slope(from) <= -tol && (to - from) * along.slope(to) >= tol;
    double param = along.distance(to) < along.distance(from) ? to : from;
    if (hasMinimum) along.slopeFunction(from, to).findRootBetween(param, from, to, tol);
    return param;
}

double RefineClosestPointParam(const RyGeImpCurve3d& curve, const RyGePoint3d& point, double start,
                               const RyGeInterval& interval, double tol)
{
    const FootFunction footOn = FootAtPoint(point);
    DistanceAlongCurve along(curve, footOn);
    // The square is minimised rather than the distance itself, which has a kink where the curve
    // runs through the point.
    const NmFuncC1 squaredDistance([&along](double t) { return along.distance(t) * along.distance(t); },
                                   [&along](double t) { return 2.0 * along.slope(t); });
    double param = start, smallest;
    // The tolerance is squared like the distance, but kept from falling below 1e-16: 1e-6 becomes
    // 1e-12, while 1e-10 would become 1e-20 and is raised.
    squaredDistance.minimize(interval.lower, param, interval.upper, smallest, std::max(1e-16, tol * tol));
    return param;
}

namespace {

/// Moves `param` into the interval; true when it lay outside or at an end.
bool CutTo(const RyGeInterval& interval, double& param)
{
    const bool isOutside = param <= interval.lower || param >= interval.upper;
    param = std::max(interval.lower, std::min(param, interval.upper));
    return isOutside;
}

}  // namespace

// Improves a pair within the two intervals. The iteration looks for a zero gradient, which a
// saddle or a greatest distance has as well, and returns its last place, not its best. The caller
// therefore has to compare the result with the pair it started from.
CurvePointPair RefineClosestPointsOfCurves(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b,
                                           const CurvePointPair& start, const RyGeInterval& intervalA,
                                           const RyGeInterval& intervalB, double tol)
{
    constexpr int mostSteps = 44, mostCuts = 4;
    RyGeCurveEvalRecord onA, onB;
    const auto moveTo = [&](double s, double t) {
        onA.moveTo(s);
        onB.moveTo(t);
        a.evaluate(2, onA);
        b.evaluate(2, onB);
    };
    moveTo(start.onThis.parameter, start.onOther.parameter);

    // Newton's iteration towards a zero gradient of the squared distance.
    int cuts = 0;
    for (int step = 0; step < mostSteps; ++step) {
        // The points are copied because moveTo overwrites both records, and the old ones are
        // needed afterwards to see how far the step went.
        const RyGePoint3d oldA = onA.point, oldB = onB.point;
        const RyGeVector3d between = oldA - oldB;
        const RyGeVector3d &velocityA = onA.derivatives[0], &velocityB = onB.derivatives[0];
        // Second derivatives of half the squared distance: `aa` and `bb` along either curve, `ab`
        // mixed. The slopes below are the negative gradient, so solving the two equations gives
        // the step directly.
        const double aa = velocityA.lengthSquared() + onA.derivatives[1].dotProduct(between);
        const double bb = velocityB.lengthSquared() - onB.derivatives[1].dotProduct(between);
        const double ab = -velocityA.dotProduct(velocityB);
        const double slopeA = -velocityA.dotProduct(between), slopeB = velocityB.dotProduct(between);
        const double determinant = aa * bb - ab * ab;
        double s = onA.parameter + (slopeA * bb - slopeB * ab) / determinant;
        double t = onB.parameter + (slopeB * aa - slopeA * ab) / determinant;
        // Parallel straight curves make the determinant zero and the quotients infinite or
        // undefined; the pair then stays at the last place evaluated.
        if (!std::isfinite(s) || !std::isfinite(t)) break;

        // Counts parameters that were cut or landed on an end. One curve pressing against its end
        // stops the iteration at the fifth such step, two at once at the third, and that last step
        // isn't taken.
        cuts += CutTo(intervalA, s) + CutTo(intervalB, t);
        if (cuts > mostCuts) break;
        moveTo(s, t);
        const bool rests = onA.point.distanceTo(oldA) < tol && onB.point.distanceTo(oldB) < tol;
        if (rests || onA.point.distanceTo(oldB) < tol) break;
    }
    return {{onA.parameter, onA.point}, {onB.parameter, onB.point}};
}

namespace {

/// Samples of a curve at equal steps of the parameter, from end to end.
struct CurveGrid {
    static constexpr int steps = 29;
    RyGeInterval interval;
    double period = 0.0;
    double step;
    std::array<CurvePoint, steps + 1> samples;

    explicit CurveGrid(const RyGeImpCurve3d& curve) : interval(curve.getInterval())
    {
        // From here on, a period of zero stands for a curve that isn't periodic, so the shifts by
        // a period below leave its parameters alone.
        if (!curve.isPeriodic(period, false)) period = 0.0;
        step = (interval.upper - interval.lower) / steps;
        for (int i = 0; i <= steps; ++i) {
            // The last sample takes the upper end itself, since the sum of 29 rounded steps could
            // miss it.
            const double t = i == steps ? interval.upper : interval.lower + i * step;
            samples[i] = {t, curve.evalPoint(t)};
        }
    }

    double length() const
    {
        // Sums the chords between samples, so the result is at most the true length of the curve.
        double sum = 0.0;
        for (int i = 1; i <= steps; ++i)
            sum += samples[i].point.distanceTo(samples[i - 1].point);
        return sum;
    }
    /// Where the curve may come closer than at `sample`: across the ends when it is periodic.
    RyGeInterval around(const CurvePoint& sample) const
    {
        // Three steps to either side. With an interval from 0 to 29, the sample at 1 gives -2 to 4
        // on a periodic curve and 0 to 4 on another.
        const double from = sample.parameter - 3.0 * step, to = sample.parameter + 3.0 * step;
        if (period > 0.0) return {from, to};
        return {std::max(from, interval.lower), std::min(to, interval.upper)};
    }
    /// Where a search may lead: once around a periodic curve in either direction.
    RyGeInterval reach() const { return {interval.lower - period, interval.upper + period}; }
    /// The parameter of the same point between the ends.
    double bringInside(double t) const
    {
        // One shift suffices, as a search reaches no further than a period beyond either end. With
        // ends 0 and 6 and period 6, -0.5 becomes 5.5 and 6.25 becomes 0.25.
        if (t < interval.lower) return t + period;
        return t > interval.upper ? t - period : t;
    }
};

/// The pairs of samples that are closer than those beside them on either curve.
std::vector<CurvePointPair> ClosePairs(const CurveGrid& a, const CurveGrid& b)
{
    // Squared distances, with a border that is far away.
    constexpr int count = CurveGrid::steps + 1;
    // The border spares the samples at the ends a special case: their missing neighbours are
    // infinitely far. It also shifts the indices, so grid[i][j] belongs to samples i - 1 and j -
    // 1.
    std::array<std::array<double, count + 2>, count + 2> grid;
    for (auto& row : grid)
        row.fill(HUGE_VAL);
    for (int i = 0; i < count; ++i) {
        for (int j = 0; j < count; ++j)
            grid[i + 1][j + 1] = (a.samples[i].point - b.samples[j].point).lengthSquared();
    }
    std::vector<CurvePointPair> pairs;
    for (int i = 1; i <= count; ++i) {
        for (int j = 1; j <= count; ++j) {
            // Compared with the four direct neighbours, not the diagonal ones, so curves that run
            // side by side may yield a whole diagonal of pairs.
            const double d = grid[i][j];
            // Of equal ones side by side the first counts.
            if (d < grid[i - 1][j] && d < grid[i][j - 1] && d <= grid[i + 1][j] && d <= grid[i][j + 1])
                pairs.push_back({a.samples[i - 1], b.samples[j - 1]});
        }
    }
    return pairs;
}

/// A place on each of two curves, with two derivatives.
struct PlacesOnCurves {
    RyGeCurveEvalRecord onA, onB;

    PlacesOnCurves(const RyGeImpCurve3d& a, double s, const RyGeImpCurve3d& b, double t)
    {
        onA.moveTo(s);
        onB.moveTo(t);
        a.evaluate(2, onA);
        b.evaluate(2, onB);
    }
    RyGeVector3d between() const { return onA.point - onB.point; }
};

/// The next parameters of a damped Newton iteration towards the smallest distance. Nothing where only a
/// stronger damping leads there.
std::optional<std::pair<double, double>> StepTowardsEachOther(const PlacesOnCurves& at, double damping,
                                                              const RyGeInterval& reachA,
                                                              const RyGeInterval& reachB)
{
    // A parameter is held when it is at an end and the distance falls only beyond that end: a
    // positive slope asks for a smaller parameter, a negative one for a greater.
    const auto isHeldAtEnd = [](const RyGeInterval& reach, double param, double slope) {
        return slope > 0.0 ? param <= reach.lower : param >= reach.upper;
    };
    const double s = at.onA.parameter, t = at.onB.parameter;
    const RyGeVector3d &velocityA = at.onA.derivatives[0], &velocityB = at.onB.derivatives[0];
    const RyGeVector3d between = at.between();
    const double slopeA = velocityA.dotProduct(between), slopeB = -velocityB.dotProduct(between);
    // Damping enlarges the part that comes from the velocities. Two parallel lines at unit speed,
    // 1 apart lengthwise, have a determinant of zero without it; with 0.01 it is 1.01 * 1.01 - 1 =
    // 0.0201, and one step reduces the offset to about 0.005.
    const double aa = (1.0 + damping) * velocityA.lengthSquared() + at.onA.derivatives[1].dotProduct(between);
    const double bb = (1.0 + damping) * velocityB.lengthSquared() - at.onB.derivatives[1].dotProduct(between);
    const bool isOneHeld = isHeldAtEnd(reachA, s, slopeA) || isHeldAtEnd(reachB, t, slopeB);
    // When one parameter can't move, the mixed term is dropped so that the other takes its own
    // step, slope divided by second derivative. Otherwise its step would count on a movement that
    // the clamping below takes back.
    const double ab = isOneHeld ? 0.0 : -velocityA.dotProduct(velocityB);
    const double determinant = aa * bb - ab * ab;
    // Both values positive means that the step leads downhill; near a saddle or a greatest
    // distance they aren't. Written as a negation, the test turns away undefined numbers too.
    if (!(aa > 0.0 && determinant > 0.0)) return std::nullopt;
    return std::pair(std::clamp(s + (slopeB * ab - slopeA * bb) / determinant, reachA.lower, reachA.upper),
                     std::clamp(t + (slopeA * ab - slopeB * aa) / determinant, reachB.lower, reachB.upper));
}

/// A pair closer together, by steps that never lead apart. They leave a saddle of the distance, on which
/// Newton's iteration may rest, and follow two curves side by side to where they meet.
CurvePointPair DescendTowardsEachOther(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b,
                                       const CurvePointPair& start, const RyGeInterval& reachA,
                                       const RyGeInterval& reachB)
{
    constexpr int mostSteps = 40;
    constexpr double nextToNothing = 1e-9;  // of the squared distance
    PlacesOnCurves at(a, start.onThis.parameter, b, start.onOther.parameter);
    // The infinite gain lets the loop begin. Later it ends when an accepted step has gained no
    // more than a billionth of the squared distance: at a squared distance of 4, no more than
    // 4e-9.
    double damping = 0.01, gain = HUGE_VAL;
    for (int i = 0; i < mostSteps && gain > nextToNothing * at.between().lengthSquared(); ++i) {
        if (const auto step = StepTowardsEachOther(at, damping, reachA, reachB)) {
            const PlacesOnCurves next(a, step->first, b, step->second);
            const double closer = at.between().lengthSquared() - next.between().lengthSquared();
            // A step counts when it brings the points strictly closer, so the result is never
            // farther apart than the start. Success weakens the damping, which brings the next
            // step nearer to a plain Newton step.
            if (closer > 0.0) {
                gain = closer;
                at = next;
                damping *= 0.1;
                continue;
            }
        }
        // Nothing came of this attempt, so the next one starts from the same place with a shorter
        // step. Failed attempts count towards the 40 as well.
        damping *= 10.0;
    }
    return {{at.onA.parameter, at.onA.point}, {at.onB.parameter, at.onB.point}};
}

}  // namespace

}  // namespace Norvane::Ko::detail

CurvePoint RyGeImpCurve3d::getClosestPointToPoint(const RyGePoint3d& point, const RyGeTol& tol) const
{
    // The foot function refers to `point` and is a temporary; both last until the search returns.
    return ClosestPointToObject(*this, FootAtPoint(point), tol);
}

namespace {

/// Whether the way from `point` to the curve at `param` has no part along the curve, but for what the
/// rounding of the parameter makes of it. It has one where the search has only closed in on a cusp.
bool IsPerpendicularFoot(const RyGeImpCurve3d& curve, const RyGePoint3d& point, double param,
                         const RyGeTol& tol)
{
    // Eight units of rounding at the size of the parameter: about 1.8e-12 for a parameter of 1000.
    const double rounding = 8.0 * std::numeric_limits<double>::epsilon() * std::abs(param);
    std::array<RyGeVector3d, 2> derivs;
    const RyGePoint3d foot = curve.evalPointAndDerivs(param, derivs);
    const auto& [velocity, acceleration] = derivs;
    const double speed = velocity.length();
    // Where the curve all but stops, as at a cusp, the velocity has no dependable direction to be
    // perpendicular to, so such a place is refused.
    if (!(speed > std::max(tol.vectorTol, rounding * acceleration.length()))) return false;

    const double along = std::abs((point - foot).dotProduct(velocity)) / speed;
    // The angle by which the direction turns per unit of the parameter. On a circle of radius 2
    // with the angle as parameter it is 4 / 4 = 1; for a point 3 away, the part along the curve
    // then changes by at most 2 + 3 * 1 = 5 per unit.
    const double turning = velocity.crossProduct(acceleration).length() / (speed * speed);
    const double change = speed + foot.distanceTo(point) * turning;
    return along <= TolNear(foot, point, tol).pointTol + rounding * change;
}

}  // namespace

// Of all perpendicular feet, takes the one whose parameter is nearest to the value `param` has on
// entry, not the one nearest to the point; places of greatest distance qualify too. Without a foot
// it returns false and leaves `param` as it was.
bool RyGeImpCurve3d::getPerpendicularFoot(const RyGePoint3d& point, double& param, const RyGeTol& tol) const
{
    const FootFunction footOn = FootAtPoint(point);
    DistanceAlongCurve along(*this, footOn);

    // A corner is no foot: the search comes close to it from either side.
    std::vector<double> corners = getBreakParams(tol);
    std::erase_if(corners, [&](double corner) { return !hasCornerAt(corner, tol, true); });
    const std::vector<double> ends = getStretches();
    // Stretches that meet at a corner are searched from 1e-10 beside it. The search by halves
    // needs the corners in ascending order and finds a stretch end only when it equals a corner
    // exactly.
    const auto gapAt = [&corners](double end) {
        constexpr double besideCorner = 1e-10;
        return std::binary_search(corners.begin(), corners.end(), end) ? besideCorner : 0.0;
    };
    const double turn = isClosed(tol) ? ends.back() - ends.front() : std::numeric_limits<double>::infinity();
    // On a closed curve the shorter way round counts: with parameters 0 to 10 and a start of 9.5,
    // a foot at 0.5 is 1 away, not 9. The start is copied because `param` is overwritten while the
    // search goes on.
    const auto distanceFromStart = [turn, start = param](double t) {
        return std::min(std::abs(t - start), turn - std::abs(t - start));
    };
    double nearest = std::numeric_limits<double>::infinity();
    for (std::size_t i = 1; i < ends.size(); ++i) {
        const double from = ends[i - 1] + gapAt(ends[i - 1]), to = ends[i] - gapAt(ends[i]);
        for (const double turnPoint : along.findTurns(from, to, tol)) {
            const double distance = distanceFromStart(turnPoint);
            if (!(distance < nearest) || !IsPerpendicularFoot(*this, point, turnPoint, tol)) continue;
            nearest = distance;
            param = turnPoint;
        }
    }
    return nearest < std::numeric_limits<double>::infinity();
}

// The general search for two curves. A line is handled exactly along one parameter; otherwise the
// ends set the distance to beat, then the close pairs of the grids are refined, and at last a
// large curve is searched from places on a small one.
CurvePointPair RyGeImpCurve3d::getClosestPointsToCurve(const RyGeImpCurve3d& other, const RyGeTol& tol) const
{
    if (other.isKindOf(EntityKind::linearEntity, false)) {
        const auto& line = static_cast<const RyGeImpLinearEnt3d&>(other);
        const CurvePoint onThis = ClosestPointToObject(*this, FootOnLine(line), tol);
        return {onThis, line.getClosestPointToPoint(onThis.point, tol)};
    }

    // Curves of many pieces go about it piece by piece.
    if (IsAnsweredBy(other, *this)) return other.getClosestPointsToCurve(*this, tol).swapped();

    // The refinement misses pairs of which only one point is an end.
    const CurveGrid gridA(*this), gridB(other);
    // When neither curve has a bounded end, the first samples serve as a pair to start from.
    CurvePointPair closest = ClosestPointsAtCurveEnds(*this, other, tol)
                                 .value_or(CurvePointPair{gridA.samples[0], gridB.samples[0]});
    const auto consider = [&closest](const CurvePointPair& pair) {
        if (pair.distance() < closest.distance()) closest = pair;
    };
    const auto bringInside = [&](CurvePointPair pair) {
        pair.onThis.parameter = gridA.bringInside(pair.onThis.parameter);
        pair.onOther.parameter = gridB.bringInside(pair.onOther.parameter);
        return pair;
    };
    const auto considerAround = [&](const CurvePointPair& pair) {
        // The refinement may step across the ends of a periodic curve, so its parameters are
        // brought back before they are compared. The pair it started from is considered as well,
        // because the iteration can end farther apart.
        consider(bringInside(RefineClosestPointsOfCurves(*this, other, pair, gridA.around(pair.onThis),
                                                         gridB.around(pair.onOther), tol.pointTol)));
        consider(pair);
    };
    for (const CurvePointPair& pair : ClosePairs(gridA, gridB)) {
        // Nothing can improve on curves that already meet within the tolerance.
        if (closest.distance() <= tol.pointTol) break;
        considerAround(pair);
        // The descent may wander far from the sample, even once around a periodic curve; what it
        // finds is refined again in its new surroundings.
        considerAround(
            bringInside(DescendTowardsEachOther(*this, other, pair, gridA.reach(), gridB.reach())));
    }
    // All places of the grid on a large curve may be far from a small one.
    const double lengthA = gridA.length(), lengthB = gridB.length();
    // A curve no longer than 29 tolerances is little more than a point, so the search from its
    // samples is skipped.
    const double nearlyNothing =
        CurveGrid::steps * TolNear(closest.onThis.point, closest.onOther.point, tol).pointTol;
    // One average step on the larger curve is then longer than the whole small curve: with lengths
    // 1 and 30, a step is about 1.03. The small curve can thus slip between two samples.
    const bool isSmall = lengthB > CurveGrid::steps * lengthA;
    if (std::min(lengthA, lengthB) <= nearlyNothing || !(isSmall || lengthA > CurveGrid::steps * lengthB))
        return closest;
    constexpr int stride = 3;
    for (int i = stride; i < CurveGrid::steps && closest.distance() > tol.pointTol; i += stride) {
        // Samples 3, 6 and so on up to 27 of the small curve, nine in all, are dropped onto the
        // large one by a search for a single point, which doesn't depend on the large curve's
        // grid.
        const CurvePoint& place = (isSmall ? gridA : gridB).samples[i];
        if (isSmall)
            considerAround({place, other.getClosestPointToPoint(place.point, tol)});
        else
            considerAround({getClosestPointToPoint(place.point, tol), place});
    }
    return closest;
}
