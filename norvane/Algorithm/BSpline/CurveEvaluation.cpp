/*
 * Evaluates spline curves at a parameter: points, tangents, derivatives and curvature. The
 * parameter is moved between the ends of the curve, its knot span is looked up, the basis
 * functions that can differ from zero there are built, and their values weight the control points.
 * Bezier curves first get knots and then go through the same function again.
 */
#include "norvane/Algorithm/BSpline/CurveEvaluation.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace BSplineAux {
namespace {

/// The basis functions between the knots `span` and `span` + 1, or their derivatives.
BasisValues BasisInSpan(const BSplineCurve2d& curve, int span, double t, int derivative)
{
    const RyGeKnotVector& knots = curve.knots;
    const int degree = curve.order - 1;

    // Each step raises the degree by 1. The last ones are those that also differentiate.
    BasisValues basis{span - degree, {}};
    basis.values.assign(curve.order, 0.0);
    basis.values[0] = 1.0;
    for (int p = 1; p <= degree; ++p) {
        const bool differentiate = p > degree - derivative;
        // Function i hands one part to place i and one to i + 1, which `fromBelow` carries over,
        // so a single array is enough. With degree 1 between the knots 0 and 1, t = 0.25 gives
        // 0.75 and 0.25, and the first derivatives are -1 and 1.
        double fromBelow = 0.0;
        for (int i = 0; i < p; ++i) {
            const double left = knots[span - p + 1 + i], right = knots[span + 1 + i];
            const double share = right > left ? basis.values[i] / (right - left) : 0.0;
            basis.values[i] = fromBelow + (differentiate ? -p * share : (right - t) * share);
            fromBelow = differentiate ? p * share : (t - left) * share;
        }
        basis.values[p] = fromBelow;
    }
    // Here every step has differentiated, which leaves the derivative of order `degree` instead of
    // zero.
    if (derivative > degree) basis.values.assign(curve.order, 0.0);
    return basis;
}

}  // namespace

WeightedPoint WeightedSum(const BSplineCurve2d& curve, const BasisValues& basis)
{
    WeightedPoint sum{};
    int index = basis.first;
    for (const double value : basis.values) {
        sum += value * curve.controlPoints[index];
        // In a periodic curve with 5 control points, a cubic with `first` = 3 takes the points 3,
        // 4, 0 and 1.
        if (++index == curve.controlPointCount()) index = 0;
    }
    return sum;
}

BasisValues SplineCurveCoxDeBoorBasis(const BSplineCurve2d& curve, double t, int derivative)
{
    t = std::clamp(t, curve.startParam(), curve.endParam());
    return BasisInSpan(curve, curve.knots.findSpan(curve.order, t), t, derivative);
}

WeightedPoint SplineCurveEvaluate(const BSplineCurve2d& curve, double t)
{
    if (curve.isBezier()) return SplineCurveEvaluate(SplineCurveBezierToBSpline(curve), t);
    return WeightedSum(curve, SplineCurveCoxDeBoorBasis(curve, t));
}

RyGeVector3d SplineCurveTangentAt(const BSplineCurve2d& curve, double t)
{
    if (curve.isBezier()) return SplineCurveTangentAt(SplineCurveBezierToBSpline(curve), t);
    const WeightedPoint at = SplineCurveEvaluate(curve, t);
    const WeightedPoint rate = WeightedSum(curve, SplineCurveCoxDeBoorBasis(curve, t, 1));
    if (!curve.rational) return {rate.x, rate.y, rate.z};
    const RyGePoint3d point = ToCartesianPoint(at);
    // The quotient rule: the weight's own change is taken off before dividing by the weight. With
    // rate.x = 3, rate.w = 1, point.x = 1 and at.w = 2 the result is (3 - 1) / 2 = 1.
    return ToCartesianPoint(
               {rate.x - rate.w * point.x, rate.y - rate.w * point.y, rate.z - rate.w * point.z, at.w})
        .asVector();
}

RyGeVector2d SplineCurveDerivativeAt(const BSplineCurve2d& curve, double t, int derivative)
{
    if (curve.isBezier()) return SplineCurveDerivativeAt(SplineCurveBezierToBSpline(curve), t, derivative);
    const WeightedPoint rate = WeightedSum(curve, SplineCurveCoxDeBoorBasis(curve, t, derivative));
    return {rate.x, rate.y};
}

CurveFrame SplineCurveCurvatureAt(const BSplineCurve2d& curve, double t)
{
    if (curve.isBezier()) return SplineCurveCurvatureAt(SplineCurveBezierToBSpline(curve), t);
    t = std::clamp(t, curve.startParam(), curve.endParam());
    const int span = curve.knots.findSpan(curve.order, t);
    const auto derivativeAt = [&](int derivative) {
        return PlanarPoint(WeightedSum(curve, BasisInSpan(curve, span, t, derivative))).asVector();
    };
    const RyGeVector2d speed = derivativeAt(1), bend = derivativeAt(2);
    const double turn = speed.x * bend.y - speed.y * bend.x;

    constexpr double straight = std::numeric_limits<double>::max();
    // The sign of `turn` flips the left-hand vector for a right turn, so it points to the inner
    // side either way. Speed (2, 0) and bend (0, 4) give turn 8, normal (0, 1) and radius 8 / 8 =
    // 1.
    CurveFrame frame = {speed, turn * RyGeVector2d{-speed.y, speed.x}, straight};
    frame.tangent.normalizeInPlace();
    if (frame.normal.length() <= RyGeDefaultTol.vectorTol)
        frame.normal = {frame.tangent.y, -frame.tangent.x};
    else
        frame.normal.normalizeInPlace();

    const double radius = std::pow(speed.length(), 3) / std::abs(turn);
    // A zero `turn` makes this infinite, or not a number if the speed is zero too; both keep the
    // preset radius.
    if (radius > 0.0 && std::isfinite(radius)) frame.radius = radius;
    return frame;
}

}  // namespace BSplineAux
