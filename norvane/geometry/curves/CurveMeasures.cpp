/*
 * Lengths, extremes, areas and bounding blocks are all obtained from point and derivative
 * evaluation alone, so they hold for any kind of curve. Lengths and areas are integrals, and
 * walking a given length inverts the length integral step by step. Extremes, areas and blocks go
 * stretch by stretch along `getStretches()`, whose values are used as ascending parameters. Blocks
 * are also kept as objects linked to the curve, so that a second request for the same interval
 * finds the first result.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "norvane/geometry/curves/CurveSampling.h"
#include "norvane/geometry/curves/RyGeImpCurve3d.h"
#include "norvane/geometry/kernel/BBox.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/kernel/BoundRecord.h"
#include "norvane/geometry/numeric/NmFunc.h"
#include "norvane/geometry/numeric/NumericIntegration.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

using namespace Norvane::Ko::detail;

// Integrates the speed. The result is signed: it is negative when `toParam` lies below
// `fromParam`, and `paramAtLength` relies on that.
double RyGeImpCurve3d::length(double fromParam, double toParam, double tol) const
{
    RyGeCurveEvalRecord at;
    const auto speed = [this, &at](double t) {
        at.moveTo(t);
        evaluate(1, at);
        return at.derivatives[0].length();
    };
    return IntegrateFunction(speed, fromParam, toParam, tol).value;
}

namespace {

/// The last parameter on the way from `datumParam`: the end of the curve, or a full turn on a periodic one.
double EndOfWalk(const RyGeImpCurve3d& curve, double datumParam, bool upwards)
{
    // Stands for infinity, so that the length up to the end can still be computed as a number.
    constexpr double farAway = 1e11;
    double period;
    if (curve.isPeriodic(period, false)) return upwards ? datumParam + period : datumParam - period;
    const RyGeInterval interval = curve.getInterval();
    if (upwards) return interval.boundedAbove ? interval.upper : farAway;
    return interval.boundedBelow ? interval.lower : -farAway;
}

}  // namespace

double RyGeImpCurve3d::paramAtLength(double datumParam, double length, bool forward, double tol) const
{
    // From here on the sign gives the direction, so a negative `length` walks against `forward`.
    double missing = forward ? length : -length;
    if (!(std::abs(missing) >= tol) || !std::isfinite(missing)) return datumParam;

    const double end = EndOfWalk(*this, datumParam, missing > 0.0);
    const double toEnd = this->length(datumParam, end, tol);
    double period;
    const bool isBeyondTurn = std::abs(missing) > std::abs(toEnd) && isPeriodic(period, false);
    // `fmod` keeps the sign of `missing`, so the direction survives: with a turn of 10, a walk of
    // -23 leaves -3. A remainder of about zero means whole turns and gives the end of one turn,
    // not the datum.
    if (isBeyondTurn) missing = std::fmod(missing, toEnd);
    const bool isWholeTurns = isBeyondTurn && std::abs(missing) < tol;
    if (isWholeTurns || std::abs(missing - toEnd) < tol) return end;
    // A walk that leads past the end of a curve that isn't periodic is refused by returning the
    // datum.
    if (!(std::abs(missing) < std::abs(toEnd))) return datumParam;

    // Newton's iteration for the length that is missing at `param`, kept between the ends. It halves the
    // range when it is slow.
    double param = datumParam, low = std::min(datumParam, end), high = std::max(datumParam, end);
    bool isSlow = false;
    while (std::abs(missing) >= tol) {
        (missing > 0.0 ? low : high) = param;
        RyGeVector3d velocity;
        evalPointAndDerivs(param, {&velocity, 1});
        // The length grows by the speed per unit of parameter, hence the division. At zero speed
        // the quotient is infinite, fails the range test below and is replaced by the midpoint.
        double next = param + missing / velocity.length();
        if (isSlow || !(next > low && next < high)) next = std::midpoint(low, high);
        if (!(next > low && next < high)) break;  // as close as numbers allow
        const double before = std::abs(missing);
        // Only the step just taken is measured, not the whole way from the datum. Overshooting
        // makes `missing` negative, and the next round then lowers `high`.
        missing -= this->length(param, next, tol);
        // A step that fails to halve the rest is followed by one bisection, after which Newton's
        // step gets another chance.
        isSlow = !isSlow && std::abs(missing) > 0.5 * before;
        param = next;
    }
    return param;
}

bool RyGeImpCurve3d::extremeParamAlong(const RyGeVector3d& direction, double& param) const
{
    RyGeCurveEvalRecord at;
    // The function and its derivative are asked for at the same parameters, so one evaluation
    // serves both.
    const auto moveTo = [this, &at](double t) {
        if (at.known > 2 && at.parameter == t) return;
        at.moveTo(t);
        evaluate(2, at);
    };
    NmFuncC1 rise(
        [&](double t) {
            moveTo(t);
            return at.derivatives[0].dotProduct(direction);
        },
        [&](double t) {
            moveTo(t);
            return at.derivatives[1].dotProduct(direction);
        });

    constexpr int pieces = 18;
    // Inside a stretch the highest point has a derivative of zero along `direction`; at a joint or
    // an end it need not, so those are considered separately. Roots that are low points do no
    // harm, since heights are compared. On a tie the first parameter stays.
    const std::vector<double> ends = getStretches();
    double highest = -std::numeric_limits<double>::infinity();
    const auto consider = [&](double t) {
        const double height = evalPoint(t).asVector().dotProduct(direction);
        if (!(height > highest)) return;
        highest = height;
        param = t;
    };
    consider(ends.front());
    for (std::size_t i = 1; i < ends.size(); ++i) {
        rise.lower = ends[i - 1];
        rise.upper = ends[i];
        for (const double turn : rise.findAllRoots(pieces, RyGeDefaultTol.pointTol))
            consider(turn);
        consider(ends[i]);
    }
    // Tells whether the curve is bounded, not whether `param` was set.
    return getInterval().isBounded();
}

bool RyGeImpCurve3d::chordArea(double fromParam, double toParam, double& area, const RyGeTol& tol) const
{
    // Swapping the two parameters doesn't change the result. The sign of the area comes from the
    // direction of the curve about the plane's normal.
    const auto [from, to] = std::minmax(fromParam, toParam);
    const RyGeInterval interval = getInterval();
    RyGeImpPlanarEnt plane;
    if (!(from >= interval.lower && to <= interval.upper) || !isPlanar(plane, tol)) return false;

    // What a line from the middle of the chord to the curve sweeps over.
    const RyGePoint3d start = evalPoint(from), end = evalPoint(to), middle = start + 0.5 * (end - start);
    // Its ends may lie at the origin, where nothing is rounded, and the rest far from it. Those of a closed
    // curve are one place, and so may be its middle.
    const std::vector<double> ends = getStretches();
    constexpr double besideMiddle = 0.4;
    BBox reach;
    reach.enclose(evalPoint(ends.front()));
    for (std::size_t i = 1; i < ends.size(); ++i) {
        reach.enclose(evalPoint(std::lerp(ends[i - 1], ends[i], besideMiddle)));
        reach.enclose(evalPoint(ends[i]));
    }
    const double rounding = TolNear(reach.minimum, reach.maximum, {.pointTol = 0.0}).pointTol;
    RyGeCurveEvalRecord at;
    const auto sweep = [&](double t) {
        at.moveTo(t);
        evaluate(1, at);
        const RyGeVector3d& velocity = at.derivatives[0];
        // Half of this product is the area swept per unit of parameter. The chord runs through
        // `middle` and so adds nothing itself. For a half circle of radius 1 the rate is 1 per
        // radian, which gives pi / 2.
        const double rate = PlaneNormal(plane).dotProduct((at.point - middle).crossProduct(velocity));
        // A straight side through the middle sweeps over nothing, and noise has no integral.
        return std::abs(rate) > rounding * velocity.length() ? 0.5 * rate : 0.0;
    };
    // The area is no more exact than what rounding adds along the curve. Most are over a tenth of the box.
    const double size = reach.sides().length();
    const double accuracy =
        std::max(TolNear(reach.minimum, reach.maximum, tol).pointTol, 10.0 * rounding / size);
    area = 0.0;
    bool converged = true;
    for (std::size_t i = 1; i < ends.size(); ++i) {
        // Skips stretches outside the range and clips the others: with ends 0, 4 and 10 and a
        // range from 5 to 8, only 5 to 8 is integrated.
        if (!(ends[i] > from && ends[i - 1] < to)) continue;
        const Integral part =
            IntegrateFunction(sweep, std::max(from, ends[i - 1]), std::min(to, ends[i]), accuracy);
        area += part.value;
        // Of what sweeps over next to nothing, rounding is all that is left.
        converged &= part.converged || part.error <= accuracy * size;
    }
    return converged;
}

namespace {

/// Encloses the samples of a stretch of a curve, as many as it takes.
RyGeImpBoundBlock3d BoundBlockOfStretch(const RyGeImpCurve3d& curve, double from, double to)
{
    SampleList samples;
    RyGeCurveEvalRecord at;
    BoundRecord bounds;
    // The samples are kept from round to round, and the step passed on is the average one: 9
    // samples from 0 to 4 give 0.5.
    do {
        SampleCurveToList(curve, at, from, to, 3, samples, 0, samples.tail());
    } while (!ComputeOrientedBounds(samples, 3, 0, samples.tail(), (to - from) / (samples.count() - 1),
                                    bounds, 0.0));
    return RyGeBoundBlockFromBoundRecord(bounds);
}

/// One block around those of all stretches.
RyGeImpBoundBlock3d BoundBlockOfSamples(const RyGeImpCurve3d& curve, const RyGeInterval& interval)
{
    std::vector<double> ends = curve.getStretches();
    // Only joints strictly inside are kept, so that no stretch has zero length.
    std::erase_if(ends, [&](double end) { return !(end > interval.lower && end < interval.upper); });
    if (ends.empty()) return BoundBlockOfStretch(curve, interval.lower, interval.upper);

    ends.push_back(interval.upper);
    RyArray<RyGePoint3d> corners;
    double from = interval.lower;
    for (const double to : ends) {
        const RyGeImpBoundBlock3d block = BoundBlockOfStretch(curve, from, to);
        // The bits of `corner` choose the sides to add: 5 is binary 101, so sides 0 and 2. A block
        // is convex, so whatever encloses its corners encloses all of it.
        for (int corner = 0; corner < 8; ++corner) {
            RyGePoint3d p = block.base();
            for (int side = 0; side < 3; ++side)
                if (corner >> side & 1) p += block.sides()[side];
            corners.append(p);
        }
        from = to;
    }
    return FitBoundBlockToPoints(corners, 0.0);
}

// Returns a pointer into the linked object, which keeps ownership, or null when no linked block
// has an equal interval.
const RyGeImpBoundBlock3d* FindCachedIntervalBoundBlock(const RyGeImpCurve3d& curve,
                                                        const RyGeInterval& interval)
{
    constexpr int rule = RelationRule::boundBlockOfCurve;
    for (RyGeObjectLink* link = FindLink(curve, rule); link != nullptr; link = FindLink(curve, rule, link)) {
        const auto& cached = static_cast<const RyGeIntervalBoundBlock&>(link->other(curve));
        if (RyGeIntervalEquals(cached.interval(), interval)) return &cached.boundBlock();
    }
    return nullptr;
}

}  // namespace

RyGeImpBoundBlock3d RyGeImpCurve3d::boundBlock(bool oriented) const
{
    const auto [interval, start, end] = getIntervalWithEnds();
    if (!hasShrunkToPoint()) return boundBlockOverInterval(interval, oriented);
    // Where one end is unbounded, the other one takes its place.
    return {interval.boundedBelow ? start : end, interval.boundedAbove ? end : start};
}

RyGeImpBoundBlock3d RyGeImpCurve3d::boundBlockOverInterval(const RyGeInterval& interval, bool oriented) const
{
    const RyGeImpBoundBlock3d* cached = FindCachedIntervalBoundBlock(*this, interval);
    RyGeImpBoundBlock3d block = cached != nullptr ? *cached : BoundBlockOfSamples(*this, interval);
    // What is kept is the oriented block without margin. It can therefore serve both values of
    // `oriented`, and the margin is added once to each answer instead of piling up. The link must
    // be made before `kept` gives up its pointer.
    if (cached == nullptr) {
        auto kept = std::make_unique<RyGeIntervalBoundBlock>(block, interval);
        LinkObjects(*this, *kept, RelationRule::boundBlockOfCurve);
        ReleaseIfUnowned(std::move(kept));
    }
    if (!oriented) {
        // This box surrounds the oriented block, not the curve itself, so it can be looser: a thin
        // block of length 10 at 45 degrees gives sides of about 7.1.
        RyGePoint3d min, max;
        RyGeBoundBlockGetMinMax(block, min, max);
        block = RyGeImpBoundBlock3d(min, max);
    }
    AddBoundBlockMargin(block);
    return block;
}
