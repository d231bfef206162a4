/*
 * Checks the search for the parameter at which a curve comes nearest to a point. A straight curve
 * and one that is a single point have known answers; on random curves, many sampled points serve
 * as rivals that must not be nearer.
 */
#include "norvane/Algorithm/BSpline/ClosestParameter.h"

#include <gtest/gtest.h>

#include <random>

#include "norvane/Algorithm/BSpline/CurveEvaluation.h"
#include "norvane/Algorithm/BSpline/KnotVectors.h"

namespace BSplineAux {
namespace {

TEST(ClosestParameter, OfAStraightCurve)
{
    // Evenly spaced control points make x = 3t, so (1.5, 2) belongs to 0.5. Points beyond an end
    // get exactly that end.
    const BSplineCurve2d line = {
        4, false, SplineKnotUniform(4, 4, false), {{0, 0, 0, 1}, {1, 0, 0, 1}, {2, 0, 0, 1}, {3, 0, 0, 1}}};
    const ClosestParameter closest(line);
    EXPECT_NEAR(closest.closestParam({1.5, 2}), 0.5, 1e-9);
    EXPECT_EQ(closest.closestParam({-1, 0}), 0.0);
    EXPECT_EQ(closest.closestParam({5, 1}), 1.0);

    // All parameters are equally near here, and the end is the one expected.
    const BSplineCurve2d point = {
        3, false, SplineKnotUniform(3, 3, false), {{1, 1, 0, 1}, {1, 1, 0, 1}, {1, 1, 0, 1}}};
    EXPECT_EQ(ClosestParameter(point).closestParam({4, 4}), 1.0);
}

TEST(ClosestParameter, NothingOnTheCurveIsCloser)
{
    std::mt19937 random(7);
    const auto randomPoint = [&random] {
        return RyGePoint2d{static_cast<double>(random() % 1000), static_cast<double>(random() % 1000)};
    };
    for (int run = 0; run < 24; ++run) {
        // The run decides both, so open curves have the orders 2 and 4 and closed ones 3 and 5.
        const int order = 2 + run % 4, count = order + run % 7;
        const bool periodic = run % 2 == 1;
        BSplineCurve2d curve = {order, periodic, SplineKnotUniform(count, order, periodic), {}};
        for (int i = 0; i < count; ++i)
            curve.controlPoints.push_back(PlanarControlPoint(randomPoint()));

        constexpr int samples = 500;
        std::vector<RyGePoint2d> onCurve;
        for (int i = 0; i <= samples; ++i)
            onCurve.push_back(PlanarPoint(SplineCurveEvaluate(curve, static_cast<double>(i) / samples)));
        const ClosestParameter closest(curve);
        for (int i = 0; i < 40; ++i) {
            const RyGePoint2d point = randomPoint();
            const double distance =
                point.distanceTo(PlanarPoint(SplineCurveEvaluate(curve, closest.closestParam(point))));
            // The samples can miss the nearest place, so the distance may be smaller than all of
            // them; the margin is for rounding.
            for (const RyGePoint2d& sample : onCurve)
                ASSERT_LE(distance, point.distanceTo(sample) + 1e-9) << "order " << order << ", run " << run;
        }
    }
}

}  // namespace
}  // namespace BSplineAux
