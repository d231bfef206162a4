/*
 * Builds general curve operations on what a concrete curve supplies, chiefly its interval, its
 * evaluation and its splitting. Evaluation runs through evalPointAndDerivs into evaluate, with a
 * fresh record for each call. Point tests look for the closest point and compare it with the given
 * one by tolerance. Corners are found by evaluating just before and just behind a break, and they
 * decide where a curve is cut into components.
 */
#include "norvane/geometry/curves/RyGeImpCurve3d.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/planes/RyGeImpSurface.h"

using namespace Norvane::Ko::detail;

bool RyGeImpCurve3d::isKindOf(int kind, bool signedKinds) const
{
    return isVariant(kind, EntityKind::curve, EntityKind::curve2d, signedKinds) ||
           RyGeImpEntity3d::isKindOf(kind, signedKinds);
}

bool RyGeImpCurve3d::isOn(const RyGePoint3d& point, const RyGeTol& tol) const
{
    // The parameter is dropped here, but the detour lets a class that overrides isOnWithParam
    // change this test too.
    double param;
    return isOnWithParam(point, param, tol);
}

IntervalWithEnds RyGeImpCurve3d::getIntervalWithEnds() const
{
    // An unbounded side keeps its default point, so callers must check the interval before they
    // use start or end.
    IntervalWithEnds result{getInterval(), {}, {}};
    if (result.interval.boundedBelow) result.start = evalPoint(result.interval.lower);
    if (result.interval.boundedAbove) result.end = evalPoint(result.interval.upper);
    return result;
}

RyGePoint3d RyGeImpCurve3d::evalPoint(double param) const
{
    return evalPointAndDerivs(param, {});
}

RyGePoint3d RyGeImpCurve3d::evalPointAndDerivs(double param, std::span<RyGeVector3d> derivs) const
{
    RyGeCurveEvalRecord record;
    record.moveTo(param);
    // The span may ask for more derivatives than the record holds. Only the known ones are copied,
    // and the rest become zero so that the caller never reads stale values.
    const std::size_t known = std::min(derivs.size(), record.derivatives.size());
    evaluate(static_cast<int>(known), record);
    std::copy_n(record.derivatives.begin(), known, derivs.begin());
    std::fill(derivs.begin() + known, derivs.end(), RyGeZeroVector3d);
    return record.point;
}

namespace {

/// The nearest parameter that differs from `param`, to within a factor of 2.
double NeighbourOf(double param, double direction)
{
    // At 0 the first step already counts. At 1.0, going up, it takes 14 doublings to about
    // 1.6e-16, which rounds to the next double. An infinite parameter never changes, so there the
    // loop ends when the step overflows.
    double step = 1e-20 * direction;
    while (param + step == param && std::isfinite(step))
        step *= 2.0;
    return param + step;
}

}  // namespace

RyGePoint3d RyGeImpCurve3d::evalPointBelow(double param, std::span<RyGeVector3d> derivs) const
{
    return evalPointAndDerivs(NeighbourOf(param, -1.0), derivs);
}

RyGePoint3d RyGeImpCurve3d::evalPointAbove(double param, std::span<RyGeVector3d> derivs) const
{
    return evalPointAndDerivs(NeighbourOf(param, 1.0), derivs);
}

bool RyGeImpCurve3d::hasCornerAt(double param, const RyGeTol& tol, bool atAnyPace) const
{
    RyGeVector3d before, behind;
    const RyGePoint3d from = evalPointBelow(param, {&before, 1}), to = evalPointAbove(param, {&behind, 1});
    const RyGeTol near = TolNear(from, to, tol);
    const double pace = before.length(), newPace = behind.length();
    // Only directions are left to compare: (2,0,0) before and (6,0,0) behind become equal. A side
    // that nearly stands still isn't scaled, since the quotient would be meaningless.
    if (atAnyPace && std::min(pace, newPace) > near.vectorTol) behind *= pace / newPace;
    // The allowance grows with the pace: at pace 50 the derivatives may differ by 50 times the
    // point tolerance, below pace 1 by the tolerance itself.
    return !from.isEqualTo(to, near) || (behind - before).length() > near.pointTol * std::max(1.0, pace);
}

namespace {

/// Appends the parts of `curve` between the parameters, which ascend. Each split copies the curve, so it
/// begins in the middle.
void SplitAtParams(std::unique_ptr<RyGeImpCurve3d> curve, std::span<const double> params,
                   std::vector<std::unique_ptr<RyGeImpCurve3d>>& parts)
{
    if (params.empty()) {
        parts.push_back(std::move(curve));
        return;
    }
    // Halving keeps the recursion shallow: of 7 parameters, index 3 splits and 3 remain for each
    // side. The first part is handled first, so the parts come out in curve order.
    const std::size_t middle = params.size() / 2;
    const std::span<const double> before = params.first(middle), behind = params.subspan(middle + 1);
    auto [first, second] = curve->splitAtParam(params[middle]);
    if (first && second) {
        SplitAtParams(std::move(first), before, parts);
        SplitAtParams(std::move(second), behind, parts);
    } else {
        const RyGeInterval interval = curve->getInterval();
        // No split means that the parameter isn't between the ends. As the parameters ascend,
        // those on its outer side can't split either and are dropped along with it.
        const bool isAtStart = params[middle] - interval.lower < interval.upper - params[middle];
        SplitAtParams(std::move(curve), isAtStart ? behind : before, parts);
    }
}

}  // namespace

std::vector<std::unique_ptr<RyGeImpCurve3d>> RyGeImpCurve3d::getComponentCurves() const
{
    std::vector<double> corners = getBreakParams();
    // A mere change of pace is no reason to cut, so such breaks are removed.
    std::erase_if(corners, [this](double corner) { return !hasCornerAt(corner, RyGeDefaultTol, true); });
    std::vector<std::unique_ptr<RyGeImpCurve3d>> components;
    if (!corners.empty()) SplitAtParams(CopyOf<RyGeImpCurve3d>(*this), corners, components);
    return components;
}

double RyGeImpCurve3d::distanceToSurface(const RyGeImpSurface& surface, const RyGeTol& tol) const
{
    return surface.distanceToCurve(*this, tol);
}

bool RyGeImpCurve3d::isOnAtParam(double param, const RyGeTol& tol) const
{
    if (!std::isfinite(param)) return false;
    const RyGeInterval interval = getInterval();
    if ((!interval.boundedBelow || param >= interval.lower) &&
        (!interval.boundedAbove || param <= interval.upper))
        return true;
    // A parameter outside the interval still counts if the curve evaluates there to its start or
    // end point, as when a closed curve is run through again.
    const auto isAt = [&, point = evalPoint(param)](double end) {
        const RyGePoint3d endPoint = evalPoint(end);
        return point.isEqualTo(endPoint, TolNear(point, endPoint, tol));
    };
    return (interval.boundedBelow && isAt(interval.lower)) || (interval.boundedAbove && isAt(interval.upper));
}

bool RyGeImpCurve3d::isOnWithParam(const RyGePoint3d& point, double& param, const RyGeTol& tol) const
{
    const CurvePoint closest = getClosestPointToPoint(point, tol);
    param = closest.parameter;
    return closest.point.isEqualTo(point, TolNear(closest.point, point, tol));
}

bool RyGeImpCurve3d::isOnWithinBounds(const RyGePoint3d& point, const RyGeTol& tol) const
{
    return isOn(point, tol);
}

double RyGeImpCurve3d::paramOf(const RyGePoint3d& point, const RyGeTol& tol) const
{
    return getClosestPointToPoint(point, tol).parameter;
}

bool RyGeImpCurve3d::isClosed(const RyGeTol& tol) const
{
    const auto [interval, start, end] = getIntervalWithEnds();
    // Without the test for bounds, default points could be compared and an unbounded curve taken
    // for closed.
    return interval.isBounded() && start.isEqualTo(end, TolNear(start, end, tol));
}

bool RyGeImpCurve3d::hasShrunkToPoint(const RyGeTol& tol) const
{
    const std::unique_ptr<RyGeImpEntity3d> rest = getDegenerateEntity(tol);
    // Null stands for a proper curve, and a remainder that is itself a curve doesn't count as a
    // point.
    return rest && !rest->isKindOf(EntityKind::curve, false);
}

bool RyGeImpCurve3d::overlapsCurve(const RyGeImpCurve3d& other, bool& sameDirection, const RyGeTol& tol) const
{
    // Set first because isEqualTo doesn't report a direction; SharesStretch runs only when the
    // curves aren't equal.
    sameDirection = true;
    return isEqualTo(other, tol) || SharesStretch(*this, other, sameDirection, tol);
}

std::vector<double> RyGeImpCurve3d::getStretches() const
{
    const RyGeInterval interval = getInterval();
    std::vector<double> ends = {interval.lower};
    for (const double corner : getBreakParams()) {
        // Keeps the ends strictly ascending: with the interval 0 to 10, breaks at 0, 3, 3 and 12
        // give 0, 3, 10.
        if (corner > ends.back() && corner < interval.upper) ends.push_back(corner);
    }
    ends.push_back(interval.upper);
    return ends;
}
