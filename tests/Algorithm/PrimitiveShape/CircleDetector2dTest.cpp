/*
 * Checks the ways of finding a circle on a third of a circle with known centre and radius, and on
 * points that hold none. A detector is given its points and one detection is called on it. The
 * arc's extent is asked for afterwards, since it builds on the circle just found. The free
 * functions for three points and for an arc's half angle are checked alone, against values worked
 * out by hand.
 */
#include "norvane/Algorithm/PrimitiveShape/CircleDetector2d.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

#include "norvane/platform/RuntimeRandom.h"
#include "tests/support/ShapeSamples.h"

namespace {

using namespace Norvane::Ko::detail;

constexpr double pi = std::numbers::pi;

/// A third of a circle of radius 0.2 about (3, 4), and `strays` points around it.
std::vector<RyGePoint2d> Arc(int strays)
{
    ShapeSampler sampler(1);
    std::vector<RyGePoint2d> points;
    for (int i = 0; i < 100; ++i) {
        // Dividing by 99 puts the last of the 100 points right at the end of the arc: i = 99 gives
        // pi / 2 + 2 pi / 3 = 7 pi / 6, the end angle expected below.
        const double angle = pi / 2 + i * (2 * pi / 3) / 99;
        points.push_back({3 + 0.2 * std::cos(angle), 4 + 0.2 * std::sin(angle)});
    }
    for (int i = 0; i < strays; ++i)
        points.push_back({sampler.between(2.8, 3.2), sampler.between(3.8, 4.2)});
    return points;
}

TEST(CircleDetector2d, FindsTheCircle)
{
    struct Case {
        const char* what;
        bool (CircleDetector2d::*detect)();
        int strays;
        double tolerance;
    };
    const Case cases[] = {{"Hough", &CircleDetector2d::HoughDetect, 20, 0.011},
                          {"random votes", &CircleDetector2d::RansacVoteDetect, 20, 0.011},
                          {"algebraic", &CircleDetector2d::AlgebraicFit, 0, 1e-12},
                          {"robust", &CircleDetector2d::RobustFit, 20, 1e-3}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        // Seeding anew for each case keeps its random numbers independent of the cases that ran
        // before it.
        SeedRuntimeRandom(1);
        const std::vector<RyGePoint2d> points = Arc(c.strays);
        CircleDetector2d detector;
        detector.points = points;
        ASSERT_TRUE((detector.*c.detect)());
        EXPECT_TRUE(detector.valid);
        EXPECT_NEAR(detector.radius, 0.2, c.tolerance);
        EXPECT_NEAR(detector.centre.x, 3.0, c.tolerance);
        EXPECT_NEAR(detector.centre.y, 4.0, c.tolerance);

        ASSERT_TRUE(detector.EstimateArcExtent());
        EXPECT_NEAR(detector.arcStartAngle, pi / 2, 0.25);
        EXPECT_NEAR(detector.arcEndAngle, pi * 7 / 6, 0.25);
    }
}

TEST(CircleDetector2d, NoCircle)
{
    std::vector<RyGePoint2d> line;
    for (int i = 0; i < 20; ++i)
        line.push_back({0.1 * i, 0.05 * i});
    const std::vector<RyGePoint2d> sets[] = {{}, std::vector<RyGePoint2d>(10, {1, 1}), line};
    for (const auto& points : sets) {
        for (const auto detect : {&CircleDetector2d::RansacVoteDetect, &CircleDetector2d::AlgebraicFit,
                                  &CircleDetector2d::RobustFit})
        {
            CircleDetector2d detector;
            detector.points = points;
            // A refused detection must leave this value as it is.
            detector.radius = 7.0;
            EXPECT_FALSE((detector.*detect)());
            EXPECT_FALSE(detector.valid);
            EXPECT_EQ(detector.radius, 7.0);
        }
    }
    CircleDetector2d detector;
    detector.points = line;
    // The line is 1.9 long in x, which makes 1.9 billion steps of this unit in that direction
    // alone.
    detector.quantisationUnit = 1e-9;
    EXPECT_FALSE(detector.HoughDetect()) << "far too many cells";
    detector.quantisationUnit = 0.0;
    EXPECT_FALSE(detector.HoughDetect());
    line.push_back({15, 0});
    CircleDetector2d withStray;
    withStray.points = line;
    EXPECT_FALSE(withStray.HoughDetect()) << "it would search for minutes";
}

TEST(CircleDetector2d, CircleFromThreePoints)
{
    double radius = 0.0, x = 0.0, y = 0.0;
    // The points (5, 0), (0, 5) and (-3, 4) are all 5 away from the origin.
    const double xs[3] = {5, 0, -3}, ys[3] = {0, 5, 4};
    ASSERT_TRUE(CircleFromThreePoints(xs, ys, radius, x, y));
    EXPECT_NEAR(radius, 5.0, 1e-12);
    EXPECT_NEAR(std::hypot(x, y), 0.0, 1e-12);
    const double onLine[3] = {0, 1, 2}, level[3] = {1, 0, 0};
    EXPECT_FALSE(CircleFromThreePoints(onLine, onLine, radius, x, y));
    EXPECT_FALSE(CircleFromThreePoints(onLine, level, radius, x, y));
}

TEST(CircleDetector2d, HalfAngleFromTheCentroid)
{
    double fraction = 0.0;
    for (const double share : {0.05, 0.5, 0.9}) {
        // The centroid of an arc with half angle a lies sin(a) / a radii from the centre. A share
        // of 0.5 means a = pi / 2 and a ratio of 0.637, from which the 0.5 must come back.
        ASSERT_TRUE(SolveArcHalfAngle(std::sin(share * pi) / (share * pi), fraction));
        EXPECT_NEAR(fraction, share, 1e-8);
    }
    // A ratio of 0 puts the centroid at the centre, as for a full circle, and one above 1 puts it
    // outside the circle. Both are refused.
    EXPECT_FALSE(SolveArcHalfAngle(0.0, fraction));
    EXPECT_FALSE(SolveArcHalfAngle(1.1, fraction));
}

}  // namespace
