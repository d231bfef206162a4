/*
 * Fits B-splines by least squares to ordered points of a circle arc and measures how far the
 * points lie from the result, by projecting each onto the curve with ClosestParameter. Other tests
 * pin the parameters that become knots, and the inputs for which the fit returns nothing.
 */
#include "norvane/Algorithm/BSpline/LeastSquaresCurve.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "norvane/Algorithm/BSpline/ClosestParameter.h"
#include "norvane/Algorithm/BSpline/CurveEvaluation.h"

namespace BSplineAux {
namespace {

/// Points on a circle of radius 10, far from the origin.
std::vector<RyGePoint2d> Arc(int count, double angle)
{
    // Steps of angle / count leave out the end of the arc, so a full turn does not repeat its
    // first point.
    std::vector<RyGePoint2d> points;
    for (int i = 0; i < count; ++i)
        points.push_back({5000 + 10 * std::cos(i * angle / count), -300 + 10 * std::sin(i * angle / count)});
    return points;
}

double LargestDistance(const BSplineCurve2d& curve, const std::vector<RyGePoint2d>& points)
{
    const ClosestParameter closest(curve);
    double largest = 0.0;
    for (const RyGePoint2d& point : points)
        largest = std::max(
            largest, point.distanceTo(PlanarPoint(SplineCurveEvaluate(curve, closest.closestParam(point)))));
    return largest;
}

TEST(LeastSquaresCurve, FollowsPoints)
{
    struct Case {
        const char* what;
        int points, order, controlPoints;
        bool periodic;
        double tolerance;
    };
    const Case cases[] = {
        {"as many control points: through the points", 12, 4, 12, false, 1e-9},
        {"more of them: through the points, too", 12, 4, 17, false, 1e-9},
        {"fewer: close to the points", 60, 4, 12, false, 5e-3},
        {"closed", 60, 4, 12, true, 5e-3},
        {"closed through the points", 12, 4, 12, true, 1e-9},
        {"closed with more control points", 12, 4, 17, true, 1e-9},
        {"straight pieces", 60, 2, 30, false, 0.1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const auto points = Arc(c.points, (c.periodic ? 2.0 : 1.2) * std::numbers::pi);
        const auto curve = SplineCurveLeastSquares(points, c.order, c.controlPoints, c.periodic);
        ASSERT_TRUE(curve);
        EXPECT_EQ(curve->controlPointCount(), c.controlPoints);
        EXPECT_LT(LargestDistance(*curve, points), c.tolerance);
        // With more control points than points, the points alone do not determine the curve. This
        // bound, twice the radius, catches control points that run away between them.
        for (const WeightedPoint& point : curve->controlPoints)
            EXPECT_LT(PlanarPoint(point).distanceTo({5000, -300}), 20.0);
    }
}

TEST(LeastSquaresCurve, Parameters)
{
    // With order 2 and as many control points, the points are control points. The parameters become knots.
    const auto curve = SplineCurveLeastSquares(std::vector<RyGePoint2d>{{0, 0}, {4, 0}, {5, 0}}, 2, 3, false);
    ASSERT_TRUE(curve);
    // The distances 4 and 1 count by their square roots, 2 and 1, each enlarged by 1e-6. Plain
    // distances would give 4 / 5 = 0.8.
    EXPECT_NEAR(curve->knots[2], 2.000001 / 3.000002, 1e-12);
    EXPECT_NEAR(curve->controlPoints[1].x, 4.0, 1e-12);
}

TEST(LeastSquaresCurve, RefusesWhatIsNotDetermined)
{
    const auto points = Arc(6, 6.0);
    // Refused are an order above the number of points, 7 against 6, and fewer control points than
    // the order, 3 against 4.
    EXPECT_FALSE(SplineCurveLeastSquares(points, 7, 8, false));
    EXPECT_FALSE(SplineCurveLeastSquares(points, 4, 3, false));
    // Each point is the mean of two neighbouring control points: they could swing around it.
    EXPECT_FALSE(SplineCurveLeastSquares(points, 3, 6, true));
    // Coinciding points have no length to derive parameters from, yet must give a curve. NaN must
    // not.
    EXPECT_TRUE(SplineCurveLeastSquares(std::vector<RyGePoint2d>(20, {3, 4}), 4, 6, false));
    const double none = std::numeric_limits<double>::quiet_NaN();
    for (const bool periodic : {false, true})
        EXPECT_FALSE(SplineCurveLeastSquares(std::vector<RyGePoint2d>(20, {3, none}), 4, 6, periodic));
}

}  // namespace
}  // namespace BSplineAux
