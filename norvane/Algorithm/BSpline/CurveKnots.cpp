/*
 * Changes the knots of a curve without changing its shape, and cuts and joins curves on that
 * basis. Nearly all of it rests on one fact: a control point is the blossom of the curve at
 * consecutive knots, so a new knot vector directly yields the new control points. Refining,
 * splitting and extracting only choose knots and leave the points to `OnKnots`. Periodic curves
 * are handled by the knots of one period, and the outer ones are added again afterwards. To share
 * knots, two curves must first have the same order and form.
 */
#include "norvane/Algorithm/BSpline/CurveKnots.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/BSpline/CurveAlgebra.h"
#include "norvane/Algorithm/BSpline/KnotVectors.h"

namespace BSplineAux {
namespace {

/// The open curve with the same points over other knots, as far as these reach.
BSplineCurve2d OnKnots(const BSplineCurve2d& curve, const RyGeKnotVector& knots)
{
    BSplineCurve2d result = curve;
    result.periodic = false;
    result.knots = knots;
    result.controlPoints.clear();
    for (int i = 0; i < knots.length() - curve.order; ++i) {
        // Control point i depends on the `degree` knots from i + 1 on. `place` only selects the
        // polynomial of the old curve whose blossom is taken.
        const double place = knots.placeInReach(i, curve.order - 1);
        result.controlPoints.push_back(SplineCurveBlossom(curve, place, knots.begin() + i + 1));
    }
    return result;
}

/// The knots that count for the curve: of a periodic one those of a period.
RyGeKnotVector OwnKnots(const BSplineCurve2d& curve)
{
    const int outside = curve.periodic ? curve.order - 1 : 0;
    return RyGeKnotVector({curve.knots.begin() + outside, curve.knots.end() - outside});
}

/// The curve with other knots of its own.
BSplineCurve2d WithOwnKnots(const BSplineCurve2d& curve, const RyGeKnotVector& knots)
{
    if (!curve.periodic) return OnKnots(curve, knots);
    BSplineCurve2d result = OnKnots(curve, knots.continuedPeriodically(curve.order - 1));
    result.periodic = true;
    // The last `degree` points repeat the first ones of the next period. For a cubic, 6 own knots
    // become 12 with 3 more at each end; these give 8 points, of which 5 stay.
    result.controlPoints.resize(result.controlPoints.size() - (curve.order - 1));
    return result;
}

/// The knots of `others` that `own` lacks.
std::vector<double> MissingKnots(const RyGeKnotVector& own, const RyGeKnotVector& others)
{
    std::vector<double> missing;
    const double* next = own.begin();
    // Both lists ascend, and each own knot can match only once, so multiplicities count: for own
    // knots 0, 0.5, 1 and others 0, 0.5, 0.5, 1 one 0.5 is missing.
    for (const double knot : others) {
        while (next != own.end() && *next < knot - own.tolerance())
            ++next;
        if (next != own.end() && *next <= knot + own.tolerance())
            ++next;
        else
            missing.push_back(knot);
    }
    return missing;
}

}  // namespace

WeightedPoint SplineCurveBlossom(const BSplineCurve2d& curve, double place, const double* params)
{
    const int degree = curve.order - 1, first = curve.knots.findSpan(curve.order, place) - degree;
    RyGeEvalDataNurbCrv polynomial(degree, curve.knots.begin() + first);
    // The index wraps around for periodic curves, which store each control point once.
    for (int i = 0; i <= degree; ++i)
        polynomial.setControlPoint(i, curve.controlPoints[(first + i) % curve.controlPointCount()]);
    return std::move(polynomial).blossom(params);
}

std::vector<BezierPiece> SplineCurveBezierPieces(const BSplineCurve2d& curve)
{
    std::vector<BezierPiece> pieces;
    const int degree = curve.order - 1;
    for (int span = degree; span < curve.knots.length() - curve.order; ++span) {
        const double from = curve.knots[span], to = curve.knots[span + 1];
        // Repeated knots enclose no polynomial, so they yield no piece.
        if (!(from < to)) continue;
        BezierPiece& piece = pieces.emplace_back(from, to);
        // Control point i has the start degree - i times and the end i times.
        std::vector<double> ends(degree, from);
        // For a cubic this is from, from, from, to, to, to, and the window of three starting at i
        // = 1 reads from, from, to.
        ends.resize(2 * degree, to);
        for (int i = 0; i <= degree; ++i)
            piece.points.push_back(SplineCurveBlossom(curve, from, ends.data() + i));
    }
    return pieces;
}

std::optional<BSplineCurve2d> SplineCurveRefineKnots(const BSplineCurve2d& curve,
                                                     std::span<const double> knots)
{
    constexpr double justInside = 1e-6;
    if (!std::ranges::is_sorted(knots)) return std::nullopt;
    const BSplineCurve2d source = SplineCurveBezierToBSpline(curve);
    if (knots.empty()) return source;
    const double start = source.startParam(), end = source.endParam(), gap = justInside * (end - start);

    const RyGeKnotVector own = OwnKnots(source);
    std::vector<double> merged(own.begin(), own.end());
    // Keeping new knots off the ends leaves the multiplicity there, and with it the end points or
    // the period, as it was. On a curve from 0 to 10 a knot at 12 goes to 9.99999.
    for (const double knot : knots)
        merged.push_back(knot >= end ? end - gap : knot <= start ? start + gap : knot);
    std::ranges::sort(merged);
    return WithOwnKnots(source, RyGeKnotVector(std::move(merged)));
}

BSplineCurve2d SplineCurveInsertKnot(const BSplineCurve2d& curve, double t, int count)
{
    const int present = curve.knots.multiplicityOf(t);
    // The total stays at or below the degree: a cubic that has the knot once takes at most 2 more,
    // even for `count` = 5. The inner maximum keeps the upper limit from falling below 0, which
    // std::clamp doesn't allow.
    const std::vector<double> knots(std::clamp(count, 0, std::max(curve.order - 1 - present, 0)),
                                    curve.knots.snap(t));
    // Equal knots count as ascending, so there is always a result to dereference.
    return *SplineCurveRefineKnots(curve, knots);
}

std::optional<std::pair<BSplineCurve2d, BSplineCurve2d>> SplineCurveSplitAt(const BSplineCurve2d& curve,
                                                                            double t)
{
    const BSplineCurve2d source = SplineCurveBezierToBSpline(curve);
    const double tolerance = source.knots.tolerance();
    // Written as a negation so that a parameter that is not a number gives no result either.
    if (!(t > source.startParam() + tolerance && t < source.endParam() - tolerance)) return std::nullopt;
    const auto [before, behind] = source.knots.split(t, source.order);
    return std::pair(OnKnots(source, before), OnKnots(source, behind));
}

std::optional<BSplineCurve2d> SplineCurveExtract(const BSplineCurve2d& curve, double t1, double t2)
{
    const BSplineCurve2d source = SplineCurveBezierToBSpline(curve);
    // The two parameters may come in either order and reach beyond the curve: on one from 0 to 10,
    // 12 and 4 give the part from 4 to 10.
    const double from = std::max(std::min(t1, t2), source.startParam());
    const double to = std::min(std::max(t1, t2), source.endParam());
    if (!(to - from > 2.0 * source.knots.tolerance())) return std::nullopt;
    // The second cut works on the knots that the first one left, which already start at `from`.
    return OnKnots(source, source.knots.split(from, source.order).second.split(to, source.order).first);
}

BSplineCurve2d SplineCurveClamp(const BSplineCurve2d& curve)
{
    if (curve.isBezier()) return SplineCurveBezierToBSpline(curve);
    if (!curve.periodic && curve.knots.isClamped(curve.order - 1)) return curve;
    BSplineCurve2d open = SplineCurveExtract(curve, curve.startParam(), curve.endParam()).value_or(curve);
    // Both ends are computed separately and could differ by rounding. With order 1 the pieces are
    // constant, and the last one has a value of its own.
    if (curve.periodic && curve.order > 1) open.controlPoints.back() = open.controlPoints.front();
    return open;
}

void SplineCurveMakeCompatible(BSplineCurve2d& a, BSplineCurve2d& b)
{
    const int dimension = std::max(a.dimension, b.dimension);
    const bool rational = a.rational || b.rational, periodic = a.periodic && b.periodic;
    for (BSplineCurve2d* curve : {&a, &b}) {
        *curve = SplineCurveConvertType(SplineCurveBezierToBSpline(*curve), dimension, rational);
        // One periodic curve alone can't stay so, because `SplineCurveShareKnots` compares the
        // knots of a period with those of an open curve only if both have the same form.
        if (!periodic) *curve = SplineCurveClamp(*curve);
    }
}

void SplineCurveShareKnots(BSplineCurve2d& a, BSplineCurve2d& b)
{
    // Stretching the knots evenly changes only the parameters, so the control points of `b` stay
    // valid.
    b.knots = SplineKnotMapped(b.knots, b.startParam(), b.endParam(), a.startParam(), a.endParam());
    const auto addKnotsOf = [](const BSplineCurve2d& other, BSplineCurve2d& curve) {
        const RyGeKnotVector own = OwnKnots(curve);
        std::vector<double> knots(own.begin(), own.end());
        const std::vector<double> missing = MissingKnots(own, OwnKnots(other));
        if (missing.empty()) return;
        knots.insert(knots.end(), missing.begin(), missing.end());
        std::ranges::sort(knots);
        curve = WithOwnKnots(curve, RyGeKnotVector(std::move(knots)));
    };
    // After this call `a` has the knots of both, so the second one only has to fill up `b`. Inner
    // knots 0.5 in `a` and 0.25 in `b` become 0.25 and 0.5 in both.
    addKnotsOf(b, a);
    addKnotsOf(a, b);
}

BSplineCurve2d SplineCurveJoin(const BSplineCurve2d& a, const BSplineCurve2d& b)
{
    constexpr double samePlace = 1e-6;
    const int order = std::max(a.order, b.order);
    BSplineCurve2d joined = SplineCurveClamp(SplineCurveRaiseOrder(a, order));
    BSplineCurve2d next = SplineCurveClamp(SplineCurveRaiseOrder(b, order));
    SplineCurveMakeCompatible(joined, next);

    const double joint = joined.endParam(), shift = joint - next.startParam();
    const bool isShared =
        order > 1 && ToCartesianPoint(joined.controlPoints.back())
                             .distanceTo(ToCartesianPoint(next.controlPoints.front())) < samePlace;
    // A rational curve goes on with the weight that it has reached.
    const double factor = isShared ? joined.controlPoints.back().w / next.controlPoints.front().w : 1.0;
    // A shared point needs the joint `degree` times as a knot, a jump `order` times. For two
    // cubics with 8 knots and 4 points each, sharing gives 7 + 4 = 11 knots for 7 points, a jump 8
    // + 4 = 12 for 8.
    joined.knots.removeFrom(joined.knots.length() - (isShared ? 1 : 0));
    std::vector<double> knots;
    for (int i = order; i < next.knots.length(); ++i)
        knots.push_back(next.knots[i] + shift);
    joined.knots.append(knots);
    for (std::size_t i = isShared ? 1 : 0; i < next.controlPoints.size(); ++i)
        joined.controlPoints.push_back(factor * next.controlPoints[i]);
    return joined;
}

}  // namespace BSplineAux
