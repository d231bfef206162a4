/*
 * Takes a fitting handler through its steps on sampled points and judges the result by the
 * distance that remains. LSBSplineFitting has to come first, as it builds the starting curve.
 * InitFittingCurve then sets the number of control points, OptimizeFittingCurve improves the curve
 * with that number, and CPA_SDMFitting may also change the number. The handler keeps the curves
 * and the status between these calls, so their order matters. The last test leaves the handler
 * aside and converts a curve to a NURB curve and back.
 */
#include "norvane/Algorithm/BSpline/BSplineFittingHandler.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "norvane/Algorithm/BSpline/ClosestParameter.h"
#include "norvane/Algorithm/BSpline/CurveEvaluation.h"
#include "norvane/Algorithm/BSpline/NurbConversion.h"

namespace {

using BSplineAux::PlanarPoint;
using Norvane::Ko::ErrorCode;
using Norvane::Ko::Progress;

// Whatever the count, x runs from 0 to just below 200 and the sine through almost 20 radians, a
// little over three waves. The end itself is left out: 400 points stop at x = 199.5.
std::vector<RyGePoint2d> Wave(int count)
{
    std::vector<RyGePoint2d> points;
    for (int i = 0; i < count; ++i)
        points.push_back({200.0 * i / count, 10.0 * std::sin(20.0 * i / count)});
    return points;
}

// Measures from the points to the curve only, so a curve that strays where there are no points
// goes unnoticed.
double LargestDistance(const BSplineCurve2d& curve, const std::vector<RyGePoint2d>& points)
{
    const BSplineAux::ClosestParameter closest(curve);
    double largest = 0.0;
    for (const RyGePoint2d& p : points)
        largest = std::max(
            largest,
            p.distanceTo(PlanarPoint(BSplineAux::SplineCurveEvaluate(curve, closest.closestParam(p)))));
    return largest;
}

TEST(BSplineFittingHandler, StepByStep)
{
    Progress progress;
    const std::vector<RyGePoint2d> points = Wave(400);
    BSplineFittingHandler handler({.order = 3, .controlPointRatio = 0.05});
    // Without LSBSplineFitting there is no curve to optimize yet.
    EXPECT_EQ(handler.OptimizeFittingCurve({}, progress), ErrorCode::Failed);
    ASSERT_EQ(handler.LSBSplineFitting(points, 5, progress), ErrorCode::Success);
    EXPECT_EQ(handler.GetInitCurve()->order, 3);
    EXPECT_EQ(handler.GetFitCurve(), nullptr);

    // A share that leaves fewer than 8 control points counts as 1.
    const auto startingCount = [&](double ratio) {
        BSplineFittingHandler other({.order = 3, .controlPointRatio = ratio});
        EXPECT_EQ(other.LSBSplineFitting(points, 5, progress), ErrorCode::Success);
        return other.GetInitCurve()->controlPointCount();
    };
    const int whole = startingCount(1.0);
    // 400 / 6 is 66 in whole numbers, so there are at most 65 control points. A share of 0.05
    // would leave 3 of them, which is why it gives the same number as 1.0 below.
    EXPECT_LT(whole, 400 / 6);
    EXPECT_EQ(startingCount(0.5), whole / 2);
    EXPECT_EQ(startingCount(0.05), whole);

    // Eight control points are few for three waves, and this step adds none. The distance left
    // here is what the next one has to halve at least.
    ASSERT_TRUE(handler.InitFittingCurve(8));
    ASSERT_EQ(handler.OptimizeFittingCurve({}, progress), ErrorCode::Success);
    const double farOff = LargestDistance(*handler.GetFitCurve(), points);
    ASSERT_EQ(handler.CPA_SDMFitting({}, progress), ErrorCode::Success);
    EXPECT_GT(handler.GetFitCurve()->controlPointCount(), 8);
    EXPECT_LT(LargestDistance(*handler.GetFitCurve(), points), 0.5 * farOff);

    // A curve that hardly bends needs few of them.
    std::vector<RyGePoint2d> arc;
    // A parabola that rises to about 40. One polynomial of order 3 holds it exactly, so some of
    // the 20 control points below can go.
    for (const RyGePoint2d& p : points)
        arc.push_back({p.x, 0.001 * p.x * p.x});
    ASSERT_EQ(handler.LSBSplineFitting(arc, 5, progress), ErrorCode::Success);
    ASSERT_TRUE(handler.InitFittingCurve(20));
    ASSERT_EQ(handler.CPA_SDMFitting({}, progress), ErrorCode::Success);
    EXPECT_LT(handler.GetFitCurve()->controlPointCount(), 20);
    EXPECT_LT(LargestDistance(*handler.GetFitCurve(), arc), 0.1);
}

TEST(BSplineFittingHandler, StatusTellsWhetherTheCurveIsNear)
{
    using BSplineAux::OptimizationStatus;
    // The same wave in three sizes. A threshold in fixed units would judge them differently, so
    // the status has to follow the size of the points.
    for (const double unit : {0.001, 1.0, 1000.0}) {
        SCOPED_TRACE(unit);
        std::vector<RyGePoint2d> points = Wave(400);
        for (RyGePoint2d& p : points)
            p = {unit * p.x, unit * p.y};
        Progress progress;
        BSplineFittingHandler handler;
        ASSERT_EQ(handler.LSBSplineFitting(points, 5, progress), ErrorCode::Success);
        // The starting curve alone has no status.
        EXPECT_FALSE(handler.GetFitStatus());
        ASSERT_EQ(handler.OptimizeFittingCurve({}, progress), ErrorCode::Success);
        EXPECT_EQ(handler.GetFitStatus(), OptimizationStatus::BelowThreshold);

        // A single step from 8 control points ends at the limit. CPA_SDMFitting then has to add
        // control points until the curve is near.
        ASSERT_TRUE(handler.InitFittingCurve(8));
        ASSERT_EQ(handler.OptimizeFittingCurve({.maxIterations = 1}, progress), ErrorCode::Success);
        EXPECT_EQ(handler.GetFitStatus(), OptimizationStatus::IterationLimit);
        ASSERT_EQ(handler.CPA_SDMFitting({}, progress), ErrorCode::Success);
        EXPECT_GT(handler.GetFitCurve()->controlPointCount(), 8);
        EXPECT_EQ(handler.GetFitStatus(), OptimizationStatus::BelowThreshold);
    }
}

TEST(BSplineFittingHandler, RefusesSettingsWithoutMeaning)
{
    Progress progress;
    // Each entry changes one setting and keeps the defaults of the others, so a refusal has one
    // cause.
    for (const BSplineFitterSettings settings :
         {BSplineFitterSettings{.order = 1}, BSplineFitterSettings{.controlPointRatio = std::nan("")},
          BSplineFitterSettings{.controlPointRatio = 1e300}})
        EXPECT_EQ(BSplineFittingHandler(settings).BSplineFitting(Wave(400), {}, progress),
                  ErrorCode::InvalidInput);
}

TEST(BSplineFittingHandler, NoisyPointsTakeFewSteps)
{
    constexpr int count = 20'000;
    constexpr double radius = 1000.0, noise = 0.1;
    std::mt19937 engine(1);
    std::normal_distribution<double> off(0.0, noise);
    std::vector<RyGePoint2d> circle;
    for (int i = 0; i < count; ++i) {
        const double angle = 2.0 * std::numbers::pi * i / count, r = radius + off(engine);
        circle.push_back({r * std::cos(angle), r * std::sin(angle)});
    }
    Progress progress;
    BSplineFittingHandler handler;
    ASSERT_EQ(handler.LSBSplineFitting(circle, 5, progress), ErrorCode::Success);
    // The curve can't follow the noise, so the distance stops shrinking well above zero. The small
    // change between steps has to end the loop before its 20 steps are used up.
    const auto refined = BSplineAux::RefineCurve(*handler.GetInitCurve(), circle,
                                                 {.maxIterations = 20, .changeThreshold = 1e-4}, progress);
    ASSERT_TRUE(refined);
    EXPECT_EQ(refined->status, BSplineAux::OptimizationStatus::SmallChange);
}

TEST(BSplineFittingHandler, CurvesBecomeNurbCurvesAndBack)
{
    for (const bool periodic : {false, true}) {
        SCOPED_TRACE(periodic);
        // The closed knots repeat with the period 5: 0, 1, 2 return as 5, 6, 7, and -3, -2 are 2,
        // 3 one period earlier. Control points hold coordinates times weight, so {8, 0, 0, 2} lies
        // at (4, 0).
        BSplineCurve2d curve = {
            3,
            periodic,
            periodic ? RyGeKnotVector({-3, -2, 0, 1, 2, 3, 5, 6, 7}) : RyGeKnotVector({0, 0, 0, 2, 5, 5, 5}),
            {{0, 0, 0, 1}, {8, 0, 0, 2}, {4, 3, 0, 1}, {0, 3, 0, 1}},
            2,
            true};
        const RyGeImpNurbCurve3d nurb = BSplineAux::SplineCurveToNurbCurve3d(curve);
        for (double t = 0.0; t < 5.0; t += 0.37) {
            const RyGePoint3d expected =
                BSplineAux::ToCartesianPoint(BSplineAux::SplineCurveEvaluate(curve, t));
            EXPECT_LT(nurb.evalPoint(t).distanceTo(expected), 1e-14) << t;
        }
        const BSplineCurve2d back = BSplineAux::NurbCurve3dToSplineCurve(nurb);
        EXPECT_EQ(back.periodic, periodic);
        EXPECT_EQ(back.controlPoints, curve.controlPoints);
    }
}

}  // namespace
