/*
 * Changes the knots of a NURBS curve without changing its shape where it remains: inserts knots,
 * trims, splits, and switches between the clamped and the periodic form. It all rests on
 * changeKnots, which computes every control point anew by evaluating the blossom of the old
 * polynomials at the new knots. It leaves the interval, the periodic flag, the fit data and the
 * notification to its callers, so each of them has to bring these up to date as needed.
 */
#include <algorithm>
#include <cmath>

#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

using namespace Norvane::Ko::detail;

// The parameters have to ascend, since equal ones are counted as a run. The blossom takes degree_
// values, so count is either degree_ or one more, which raises the degree by one.
WeightedPoint RyGeImpNurbCurve3d::blossomAt(int span, const double* params, int count) const
{
    if (count == degree_) return spanFrom(span).blossom(params);

    // Of a higher degree, it is the mean over all ways to leave out one parameter.
    WeightedPoint mean{};
    // Leaving out either of two equal parameters gives the same result, so it is computed once and
    // weighted. For 0, 0, 1 and degree 2, the blossom at 0, 1 counts 2/3 and the one at 0, 0
    // counts 1/3.
    for (int i = 0, same = 1; i < count; i += same) {
        same = static_cast<int>(std::upper_bound(params + i, params + count, params[i]) - (params + i));
        std::vector<double> others(params, params + count);
        others.erase(others.begin() + i);
        mean += static_cast<double>(same) / count * spanFrom(span).blossom(others.data());
    }
    return mean;
}

// The old degree, knots and points are read until the last new point is done, so the members are
// replaced only at the end.
void RyGeImpNurbCurve3d::changeKnots(const RyGeKnotVector& knots, int newDegree)
{
    const int count = knots.length() - newDegree - 1;
    RyArray<RyGePoint3d> points(count);
    std::vector<double> weights;
    for (int i = 0; i < count; ++i) {
        // Each polynomial in which the new control point has a part tells where it lies.
        const int span = spanAt(knots.placeInReach(i, newDegree));
        // Control point i is the blossom at the newDegree knots that follow knot i.
        WeightedPoint p = blossomAt(span, knots.begin() + i + 1, newDegree);
        if (isRational()) {
            // A control point at infinity has no coordinates, one that is very far away has.
            constexpr double almostNothing = 1e-30;
            if (p.w == 0.0) p.w = almostNothing;
            // The weight has to be saved before the division, which turns p.w into 1. A point (2,
            // 4, 0) of weight 2 is stored as (1, 2, 0) with weight 2.
            weights.push_back(p.w);
            p = 1.0 / p.w * p;
        }
        points.append({p.x, p.y, p.z});
    }
    degree_ = newDegree;
    knots_ = knots;
    points_ = std::move(points);
    weights_ = std::move(weights);
}

// Cuts the knots at both places with full multiplicity, so the curve starts and ends there and is
// no longer periodic. The fit data stay as they are.
void RyGeImpNurbCurve3d::clampTo(double from, double to)
{
    changeKnots(knots_.split(from, order()).second.split(to, order()).first);
    isPeriodic_ = false;
    interval_ = knotRange();
}

// Leaves out the degree_ knots on either side that continue the period. For degree 3 and the knots
// -3 to 7 in steps of 1, 0 to 4 remain.
RyGeKnotVector RyGeImpNurbCurve3d::knotsOfPeriod() const
{
    return RyGeKnotVector({knots_.begin() + degree_, knots_.end() - degree_}, knots_.tolerance());
}

void RyGeImpNurbCurve3d::insertKnot(double t, int count)
{
    t = knots_.snap(wrapParam(t));
    const RyGeInterval range = knotRange();
    // Written as a negation, the test also turns away a parameter that isn't a number.
    if (isEmpty() || !(t >= range.lower && t <= range.upper)) return;

    // No knot may occur more often than the order. For order 4 and a knot that is there twice, a
    // count of 5 becomes 2.
    count = std::min(count, order() - knots_.multiplicityOf(t));
    if (count < 1) return;
    // A knot of full multiplicity lets the curve come apart, which the periodic form isn't kept
    // for. Clamping clears isPeriodic_, so the steps below then work on the plain knots.
    if (isPeriodic_ && knots_.multiplicityOf(t) + count == order()) clampTo(range.lower, range.upper);

    RyGeKnotVector knots = isPeriodic_ ? knotsOfPeriod() : knots_;
    // Both ends of the period are the same place on the curve, so the knot goes in at the start
    // only.
    if (isPeriodic_ && t == range.upper) t = range.lower;
    knots.insertAt(static_cast<int>(std::upper_bound(knots.begin(), knots.end(), t) - knots.begin()), t,
                   count);
    changeKnots(isPeriodic_ ? knots.continuedPeriodically(degree_) : knots);
    if (fitData_) buildFitData(KnotParametrization::custom);
    NotifyModified(*this);
}

void RyGeImpNurbCurve3d::trimKnots(double from, double to)
{
    const RyGeInterval range = knotRange();
    from = std::max(from, range.lower);
    to = std::min(to, range.upper);
    const double tolerance = knots_.tolerance();
    // This also catches a reversed range and values that aren't numbers.
    if (!(to - from > 2.0 * tolerance)) return;
    // Nothing would be cut off, so the knots stay untouched and just the interval is reset.
    if (from - range.lower <= tolerance && range.upper - to <= tolerance) return resetInterval();
    clampTo(from, to);
    if (fitData_) buildFitData(fitData_->parametrization());
    NotifyModified(*this);
}

bool RyGeImpNurbCurve3d::hasSameControlPoint(int i, const RyGeImpNurbCurve3d& other, int j,
                                             const RyGeTol& tol) const
{
    // Either point may come out of a few steps, each of which rounds.
    constexpr double steps = 10.0;
    constexpr RyGeTol roundingOnly = {.pointTol = 0.0};
    const RyGePoint3d &a = points_[i], &b = other.points_[j];
    const double rounding = steps * TolNear(a, b, roundingOnly).pointTol;
    // Far from the origin, rounding alone may exceed tol, so the distance may also be within ten
    // times the rounding at these points.
    return std::abs(weightAt(i) - other.weightAt(j)) <= tol.pointTol &&
           (a.isEqualTo(b, tol) || a.distanceTo(b) <= rounding);
}

// Giving up the periodic form works for any curve that isn't empty and has a degree of at least 1.
// Taking it on is tried on a copy, so a curve that doesn't fit stays unchanged and false is
// returned.
bool RyGeImpNurbCurve3d::setPeriodic(bool periodic)
{
    if (periodic == isPeriodic_) return true;
    if (isEmpty() || degree_ < 1) return false;
    if (!periodic) {
        const RyGeInterval range = knotRange();
        clampTo(range.lower, range.upper);
        NotifyModified(*this);
        return true;
    }

    RyGeKnotVector period = knotsOfPeriod();
    RyGeImpNurbCurve3d closed = *this;
    closed.changeKnots(period.continuedPeriodically(degree_));
    // The last degree_ points have to repeat the first ones. For degree 3 and a period with the
    // knots 0 to 4, there are 7 points, 4 of them its own, and points 0 to 2 are compared with 4
    // to 6.
    const int ownCount = closed.controlPointCount() - degree_;
    for (int i = 0; i < degree_; ++i) {
        if (!closed.hasSameControlPoint(i, closed, ownCount + i, RyGeDefaultTol)) return false;
    }
    closed.isPeriodic_ = true;
    closed.interval_ = closed.knotRange();
    *this = closed;
    return true;
}

// Both halves keep the parameters of the whole: 0 to 10 split at 4 gives 0 to 4 and 4 to 10.
// Without room on both sides of the cut, the pair is empty.
CurvePieces RyGeImpNurbCurve3d::splitAtParam(double param) const
{
    param = knots_.snap(wrapParam(param));
    const double tolerance = 2.0 * knots_.tolerance();
    if (!(param - interval_.lower > tolerance && interval_.upper - param > tolerance)) return {};
    auto first = std::make_unique<RyGeImpNurbCurve3d>(*this);
    auto second = std::make_unique<RyGeImpNurbCurve3d>(*this);
    // The fit data describe the whole curve and not a half of it.
    first->fitData_.reset();
    second->fitData_.reset();
    first->clampTo(interval_.lower, param);
    second->clampTo(param, interval_.upper);
    return {std::move(first), std::move(second)};
}
