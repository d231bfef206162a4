/*
 * Checks knots, basis values, points, derivatives and curvature of single curves, and the change
 * of their control points. The helper Curve gives a list of points even knots over 0 to 1, and
 * PointAt evaluates the result. Expected values come from simple shapes worked out by hand or, for
 * derivatives, from differences of the next lower derivative.
 */
#include "norvane/Algorithm/BSpline/CurveEvaluation.h"

#include <gtest/gtest.h>

#include <limits>

#include "norvane/Algorithm/BSpline/KnotVectors.h"

namespace BSplineAux {
namespace {

BSplineCurve2d Curve(int order, bool periodic, const std::vector<RyGePoint2d>& points)
{
    BSplineCurve2d curve = {
        order, periodic, SplineKnotUniform(static_cast<int>(points.size()), order, periodic), {}};
    std::ranges::transform(points, std::back_inserter(curve.controlPoints), PlanarControlPoint);
    return curve;
}

// The lengths must agree before the loop, which indexes both lists by the first one.
void ExpectKnots(const RyGeKnotVector& knots, const std::vector<double>& expected)
{
    ASSERT_EQ(knots.length(), static_cast<int>(expected.size()));
    for (int i = 0; i < knots.length(); ++i)
        EXPECT_NEAR(knots[i], expected[i], 1e-12) << i;
}

RyGePoint2d PointAt(const BSplineCurve2d& curve, double t)
{
    return PlanarPoint(SplineCurveEvaluate(curve, t));
}

TEST(BSplineCurve2d, Knots)
{
    // Five control points of order 3 leave two inner knots, at the thirds. A closed curve has no
    // repeated end knots: with 4 control points the step is 1/4, and it goes on for order - 1 = 2
    // knots beyond each end.
    ExpectKnots(SplineKnotUniform(5, 3, false), {0, 0, 0, 1.0 / 3, 2.0 / 3, 1, 1, 1});
    ExpectKnots(SplineKnotUniform(4, 3, true), {-0.5, -0.25, 0, 0.25, 0.5, 0.75, 1, 1.25, 1.5});

    // The means of 0, 0.1 and 0.1, 0.6 and 0.6, 1 are stretched to reach from 0 to 1.
    const double params[] = {0.0, 0.1, 0.6, 1.0};
    // The means are 0.05, 0.35 and 0.8, and (0.35 - 0.05) / (0.8 - 0.05) = 0.4 is the inner knot.
    // The outer two become the ends.
    ExpectKnots(SplineKnotAveraged(params, 4, 3), {0, 0, 0, 0.4, 1, 1, 1});
    // More control points than parameters: evenly along the list of them.
    ExpectKnots(SplineKnotAveraged(params, 8, 3), {0, 0, 0, 0.05, 0.1, 0.35, 0.6, 0.8, 1, 1, 1});
    // Equal parameters have means without any spread to stretch, and the knots must still run from
    // 0 to 1.
    const double same[] = {0.5, 0.5, 0.5};
    ExpectKnots(SplineKnotAveraged(same, 3, 3), {0, 0, 0, 1, 1, 1});
}

TEST(BSplineCurve2d, BasisValues)
{
    // Only the number of points matters here. At 0.5 the four cubic functions have the shares 1,
    // 3, 3 and 1 of 8.
    const BasisValues cubic = SplineCurveCoxDeBoorBasis(Curve(4, false, {{}, {}, {}, {}}), 0.5);
    EXPECT_EQ(cubic.first, 0);
    const double expected[] = {0.125, 0.375, 0.375, 0.125};
    for (int i = 0; i < 4; ++i)
        EXPECT_NEAR(cubic.values[i], expected[i], 1e-15);

    // The last polynomial of a closed curve belongs to its last control point and the first two.
    EXPECT_EQ(SplineCurveCoxDeBoorBasis(Curve(3, true, {{}, {}, {}, {}, {}}), 0.95).first, 4);
}

TEST(BSplineCurve2d, PointsAndDerivatives)
{
    const BSplineCurve2d open = Curve(4, false, {{0, 0}, {1, 3}, {4, 3}, {5, -1}, {8, 0}, {9, 2}});
    EXPECT_EQ(PointAt(open, 0.0), (RyGePoint2d{0, 0}));
    EXPECT_EQ(PointAt(open, 1.0), (RyGePoint2d{9, 2}));
    // Beyond the end, the curve stays at its last point.
    EXPECT_EQ(PointAt(open, 7.0), (RyGePoint2d{9, 2}));

    const BSplineCurve2d closed = Curve(4, true, {{0, 0}, {1, 3}, {4, 3}, {5, -1}, {3, -2}});
    EXPECT_LT(PointAt(closed, 0.0).distanceTo(PointAt(closed, 1.0)), 1e-14);

    // A central difference is off by the square of the step only. The parameters keep away from
    // the knots, at thirds and fifths, because the third derivative of a cubic jumps there and a
    // difference across the jump would mean nothing.
    constexpr double step = 1e-5;
    for (const BSplineCurve2d& curve : {open, closed, SplineCurveUnwrapPeriodic(closed)}) {
        for (const double t : {0.1, 0.45, 0.99}) {
            for (const int derivative : {1, 2, 3}) {
                const auto below = [&](double x) {
                    return derivative == 1 ? PointAt(curve, x).asVector()
                                           : SplineCurveDerivativeAt(curve, x, derivative - 1);
                };
                const RyGeVector2d slope = (0.5 / step) * (below(t + step) - below(t - step));
                const RyGeVector2d off = SplineCurveDerivativeAt(curve, t, derivative) - slope;
                EXPECT_LT(off.length(), 1e-5 * (1.0 + slope.length())) << t << " " << derivative;
            }
            // The pieces are cubic, so the fourth derivative is exactly zero.
            EXPECT_EQ(SplineCurveDerivativeAt(curve, t, 4), RyGeVector2d{});
        }
    }
}

TEST(BSplineCurve2d, CurvatureAt)
{
    // The parabola y = x^2 has radius 1/2 at its lowest point.
    BSplineCurve2d parabola = Curve(3, false, {{-1, 1}, {0, -1}, {1, 1}});
    // The control points give x = 2t - 1 and y = x^2, so the lowest point is at 0.5. The normal
    // points up, to the inner side of the bend.
    const CurveFrame lowest = SplineCurveCurvatureAt(parabola, 0.5);
    EXPECT_NEAR(lowest.radius, 0.5, 1e-12);
    EXPECT_NEAR(lowest.tangent.x, 1.0, 1e-12);
    EXPECT_NEAR(lowest.normal.y, 1.0, 1e-12);
    // As a Bezier curve.
    parabola.knots = RyGeKnotVector();
    EXPECT_EQ(SplineCurveCurvatureAt(parabola, 0.5).radius, lowest.radius);
    EXPECT_EQ(SplineCurveDerivativeAt(parabola, 0.5), (RyGeVector2d{2, 0}));

    constexpr double straight = std::numeric_limits<double>::max();
    // A straight curve has the largest double as its radius, not infinity, and its normal is the
    // tangent turned clockwise. A curve that is a single point has no direction at all and counts
    // as straight too.
    const CurveFrame line = SplineCurveCurvatureAt(Curve(4, false, {{0, 0}, {1, 0}, {2, 0}, {3, 0}}), 0.3);
    EXPECT_EQ(line.radius, straight);
    EXPECT_EQ(line.normal, (RyGeVector2d{0, -1}));
    EXPECT_EQ(SplineCurveCurvatureAt(Curve(3, false, {{1, 1}, {1, 1}, {1, 1}}), 0.3).radius, straight);
}

TEST(BSplineCurve2d, AddsAndRemovesControlPoints)
{
    const BSplineCurve2d closed = Curve(3, true, {{0, 0}, {1, 0}, {1, 1}});
    // The new control point takes the index given, and the knots are spread evenly again for four.
    const BSplineCurve2d longer = SplineCurveInsertControlPoint(closed, 1, {5, 5});
    EXPECT_EQ(PlanarPoint(longer.controlPoints[1]), (RyGePoint2d{5, 5}));
    ExpectKnots(longer.knots, {-0.5, -0.25, 0, 0.25, 0.5, 0.75, 1, 1.25, 1.5});

    // Two control points can't carry order 3, so the order drops to 2 and leaves the line from (0,
    // 0) to (1, 1).
    const auto shorter = SplineCurveRemoveControlPoint(Curve(3, false, {{0, 0}, {1, 0}, {1, 1}}), 1);
    ASSERT_TRUE(shorter);
    EXPECT_EQ(shorter->order, 2);
    EXPECT_EQ(PointAt(*shorter, 0.5), (RyGePoint2d{0.5, 0.5}));
    EXPECT_FALSE(SplineCurveRemoveControlPoint(Curve(1, false, {{0, 0}}), 0));

    // Valid indices are 0 to 2. Removing refuses others, while inserting moves them to the nearer
    // end: -1 to the front, 4 behind the last.
    for (const int outside : {-1, 4}) {
        EXPECT_FALSE(SplineCurveRemoveControlPoint(closed, outside));
        const BSplineCurve2d extended = SplineCurveInsertControlPoint(closed, outside, {5, 5});
        EXPECT_EQ(PlanarPoint(extended.controlPoints[outside < 0 ? 0 : 3]), (RyGePoint2d{5, 5}));
    }
}

}  // namespace
}  // namespace BSplineAux
