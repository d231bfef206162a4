/*
 * Tests whether a point lies inside a curve in the xy plane, decided by the crossings of a ray
 * that leaves the point. Classify folds the answer and the sense of rotation into one number,
 * which the tests compare with what is known of circles, a notched polygon and a slot. The hard
 * cases are rays that touch the curve, run along a side, or pass through a corner or the place
 * where the curve closes. The last test holds random splines against the angle that they sweep
 * around the point.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

namespace {

/// 0 outside, 1 and -1 inside a curve that runs counterclockwise or clockwise, 2 undecided.
int Classify(const RyGeImpCurve3d& curve, const RyGePoint2d& point)
{
    bool counterClockwise = false;
    // The sense of rotation is used only for a point inside. A point on the curve, within the
    // tolerance, ends up in the default branch.
    switch (curve.classifyPoint2d(point, counterClockwise)) {
        case PointLocation::inside:
            return counterClockwise ? 1 : -1;
        case PointLocation::outside:
            return 0;
        default:
            return 2;
    }
}

}  // namespace

TEST(RayCrossings, PointsAndACircle)
{
    RyGeImpEllipArc3d circle;
    EXPECT_EQ(Classify(circle, {0, 0}), 1);
    EXPECT_EQ(Classify(circle, {1, 0}), 2);
    EXPECT_EQ(Classify(circle, {0.6, 0.8}), 2);
    EXPECT_EQ(Classify(circle, {1.000001, 0}), 0);
    EXPECT_EQ(Classify(circle, {0.999999, 0}), 1);
    EXPECT_EQ(Classify(circle, {-2, 1}), 0) << "the ray touches";
    // The curve begins and ends near the ray.
    for (const double y : {0.0, 1e-17, -1e-17, 5e-8, -5e-8, 2e-16, -2e-16}) {
        // With points on both sides of the circle, one of the rays passes the start at (1, 0)
        // whichever way along x it runs.
        EXPECT_EQ(Classify(circle, {-2, y}), 0) << y;
        EXPECT_EQ(Classify(circle, {0.5, y}), 1) << y;
        EXPECT_EQ(Classify(circle, {2, y}), 0) << y;
    }
    circle.reverseParam();
    EXPECT_EQ(Classify(circle, {0, 0}), -1);

    EXPECT_EQ(Classify(RyGeLine3d(), {5, 0}), 2);
    EXPECT_EQ(Classify(RyGeLine3d(), {5, 1}), 0);
    EXPECT_EQ(Classify(RyGeSegment3d({0, 0, 0}, {2, 2, 7}), {1, 1}), 2) << "z doesn't count";
}

TEST(RayCrossings, AToleranceIsADistance)
{
    const RyGeCircularArc2d circle({0, 0}, 1000);
    bool counterClockwise;
    for (const double distance : {1e-3, 1.0, 50.0, 100.0}) {
        const RyGeTol tol = {.pointTol = distance};
        EXPECT_EQ(circle.classifyPoint2d({0, 0}, counterClockwise, tol), PointLocation::inside) << distance;
        EXPECT_EQ(circle.classifyPoint2d({3000, 300}, counterClockwise, tol), PointLocation::outside);
        // Half a tolerance inside the circle still counts as on it: for a distance of 100 the
        // point is at x = 950.
        EXPECT_EQ(circle.classifyPoint2d({1000 - 0.5 * distance, 0}, counterClockwise, tol),
                  PointLocation::undecided);
    }
}

TEST(RayCrossings, RayFromThePointInTheMiddle)
{
    RyGeImpEllipArc3d circle;  // its middle is (-1, 0)
    EXPECT_EQ(circle.rayParityFromCurvePoint(), 1) << "downwards, one crossing";
    // The middle is now at angle 3, at a height of sin 3 = 0.14. The circle's other place at that
    // height, angle 0.14, is outside the interval.
    circle.setInterval(RyGeInterval(2.0, 4.0));
    EXPECT_EQ(circle.rayParityFromCurvePoint(), 0) << "downwards, nothing behind";
    circle.reverseParam();
    // The place is the same and there is still no further crossing, yet the result becomes 1: the
    // direction of the curve at the point enters the parity.
    EXPECT_EQ(circle.rayParityFromCurvePoint(), 1) << "upwards";
    EXPECT_EQ(RyGeSegment3d({0, 0, 0}, {1, -1, 0}).rayParityFromCurvePoint(), 0);
}

TEST(RayCrossings, RaysThroughTheCornersOfAPolygon)
{
    // A block with a notch from above.
    const std::vector<RyGePoint3d> corners = {{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {3, 2, 0},
                                              {2, 1, 0}, {1, 2, 0}, {0, 2, 0}, {0, 0, 0}};
    const RyGeImpPolyline3d block(corners);
    const std::pair<RyGePoint2d, int> cases[] = {
        {{1, 1}, 1},
        {{3, 1}, 1},
        {{-1, 1}, 0},
        {{-1, 0}, 0},
        {{-1, 2}, 0},
        {{5, 1}, 0},
        {{2, 2}, 0},
        {{2, 1.5}, 0},
        {{0.5, 1.5}, 1},
        {{3.5, 1.5}, 1},
        {{2, 1}, 2},
        {{4, 1}, 2},
        {{3.5, 2}, 2},
        {{2, 0.5}, 1},
        // In line with a side, just beyond its end.
        {{4.001, 0}, 0},
        {{4, 2.00001}, 0},
        {{0, -0.01}, 0},
        {{0.999, 2.001}, 0},
        {{2.001, 0.999}, 1},
    };
    RyGeImpPolyline3d farAway = block;
    // Near 5600000 a double has steps of about 1e-9. The smallest gap in the cases, 0.00001, is
    // some ten thousand of them, so the answers must not change.
    farAway.translateBy({400000.1, 5600000.3, 0});
    for (const auto& [point, expected] : cases) {
        EXPECT_EQ(Classify(block, point), expected) << point.x << ", " << point.y;
        EXPECT_EQ(Classify(farAway, {point.x + 400000.1, point.y + 5600000.3}), expected);
    }
}

TEST(RayCrossings, RaysAlongTheSidesOfASlot)
{
    constexpr double pi = 3.14159265358979323846;
    RyGeImpCompositeCurve3d slot;
    slot.append(RyGeSegment3d({0, 0, 0}, {4, 0, 0}));
    // This arc runs from (4, 0) over (5, 1) to (4, 2). The sides go over into the arcs without a
    // corner, so a ray at y = 0 or y = 2 lies along a side and touches both arcs.
    slot.append(RyGeImpEllipArc3d({4, 1, 0}, {0, -1, 0}, {1, 0, 0}, 1, 1, 0, pi));
    slot.append(RyGeSegment3d({4, 2, 0}, {0, 2, 0}));
    slot.append(RyGeImpEllipArc3d({0, 1, 0}, {0, 1, 0}, {-1, 0, 0}, 1, 1, 0, pi));
    for (const double y : {0.0, 2.0, 1.0}) {
        EXPECT_EQ(Classify(slot, {-3, y}), 0) << y;
        EXPECT_EQ(Classify(slot, {2, y}), y == 1.0 ? 1 : 2) << y;
        EXPECT_EQ(Classify(slot, {7, y}), 0) << y;
    }
    // The distance from the arc's centre (4, 1) is 0.7 * sqrt(2) = 0.99 here and 1.13 for the next
    // point, just below and above the radius of 1.
    EXPECT_EQ(Classify(slot, {4.7, 1.7}), 1);
    EXPECT_EQ(Classify(slot, {4.8, 1.8}), 0);
}

TEST(RayCrossings, UndefinedInputComesBackAtOnce)
{
    const RyGeImpEllipArc3d circle;
    for (const double x : {std::nan(""), HUGE_VAL, -HUGE_VAL, 1e300, -1e300}) {
        EXPECT_EQ(Classify(circle, {x, 0.5}), 0) << x;
        EXPECT_EQ(Classify(circle, {0.5, x}), 0) << x;
        // Here the curve itself has the odd coordinate. Outside and undecided are both accepted,
        // but not inside a counterclockwise curve.
        EXPECT_NE(Classify(RyGeImpEllipArc3d({x, 0, 0}, {1, 0, 0}, {0, 1, 0}, 1, 1), {0.5, 0.5}), 1) << x;
    }
    EXPECT_EQ(Classify(RyGeImpPolyline3d(), {1, 1}), 0);
    EXPECT_EQ(Classify(RyGeImpCompositeCurve3d(), {1, 1}), 0);
}

TEST(RayCrossings, AgreeWithTheAngleAroundThePoint)
{
    std::mt19937 engine(7);
    std::uniform_real_distribution<double> coordinate(-1.0, 1.0);
    for (int round = 0; round < 20; ++round) {
        std::vector<RyGePoint3d> points;
        for (int i = 0; i < 9; ++i)
            points.push_back({coordinate(engine), coordinate(engine), coordinate(engine)});
        // Repeating the first point closes the spline, since the fourfold knots at both ends make
        // it begin and end in its outer control points. Without that the angles would not add up
        // to whole turns.
        points.push_back(points[0]);
        const RyGeImpNurbCurve3d spline(
            3, RyGeKnotVector(std::vector<double>{0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 7, 7, 7}), points);
        const std::vector<CurvePoint> samples = spline.samplePoints(2000);
        for (int i = 0; i < 20; ++i) {
            const RyGePoint2d p = {0.6 * coordinate(engine), 0.6 * coordinate(engine)};
            double angle = 0.0;
            for (std::size_t k = 1; k < samples.size(); ++k) {
                const RyGePoint3d &a = samples[k - 1].point, &b = samples[k].point;
                const RyGeVector2d u = {a.x - p.x, a.y - p.y}, v = {b.x - p.x, b.y - p.y};
                // The signed angle from one sample to the next as seen from p. Over the closed
                // curve the sum is 2 pi times the number of turns, apart from rounding.
                angle += std::atan2(u.x * v.y - u.y * v.x, u.dotProduct(v));
            }
            const int turns = static_cast<int>(std::lround(angle / (2 * 3.14159265358979)));
            // Parity decides, as with ray crossings: two turns count as outside, three as inside.
            // For an odd number the sign gives the sense of rotation.
            EXPECT_EQ(Classify(spline, p), turns % 2 == 0 ? 0 : turns > 0 ? 1 : -1);
        }
    }
}
