#include "norvane/core/fitting/LineFit2d.h"

#include <gtest/gtest.h>

#include <cmath>

namespace Norvane::Ko::detail {
namespace {

/// y = 0.5 x - 1000 near x = 500000, with one point far off the line.
std::vector<RyGePoint2d> LinePoints()
{
    std::vector<RyGePoint2d> points;
    for (int i = 0; i <= 20; ++i)
        points.push_back({500000 + 0.01 * i, 249000 + 0.005 * i});
    return points;
}

TEST(LineFit2d, FindsTheLine)
{
    RyGePoint2d origin;
    RyGeVector2d direction;
    double slope = 0.0, intercept = 0.0;
    ASSERT_TRUE(FitLine2d(LinePoints(), origin, direction));
    EXPECT_NEAR(std::abs(direction.x), 2 / std::sqrt(5.0), 1e-8);
    EXPECT_NEAR(origin.x, 500000.1, 1e-8);
    ASSERT_TRUE(FitLine2dSlope(LinePoints(), slope, intercept));
    EXPECT_NEAR(slope, 0.5, 1e-7);
    ASSERT_TRUE(FitLocalLine2dMLS({500000.1, 249000.05}, LinePoints(), 0.05, slope, intercept));
    EXPECT_NEAR(slope, 0.5, 1e-7);
    EXPECT_NEAR(slope * 500000 + intercept, 249000, 1e-6);
}

TEST(LineFit2d, PointByPoint)
{
    LineSums2d sums;
    RyGePoint2d origin, expectedOrigin;
    RyGeVector2d direction, expectedDirection;
    for (const RyGePoint2d& p : LinePoints()) {
        EXPECT_EQ(sums.fit(origin, direction), p.x > 500000.01);
        sums.add(p);
    }
    ASSERT_TRUE(sums.fit(origin, direction) && FitLine2d(LinePoints(), expectedOrigin, expectedDirection));
    EXPECT_LT(origin.distanceTo(expectedOrigin), 1e-8);
    EXPECT_LT((direction - expectedDirection).length(), 1e-8);
}

TEST(LineFit2d, SegmentSpansThePointsNearTheLine)
{
    // The point at y = 1 pulls the line up by 0.2 and stays outside.
    const std::vector<RyGePoint2d> points = {{0, 0}, {1, 0}, {2, 1}, {3, 0}, {4, 0}};
    RyGePoint2d origin;
    RyGeVector2d direction;
    double start = 0.0, end = 0.0;
    ASSERT_TRUE(FitLineSegment2d(points, origin, direction, start, end, 0.3));
    EXPECT_NEAR(start, -2.0, 1e-12);
    EXPECT_NEAR(end, 2.0, 1e-12);
    EXPECT_NEAR(origin.y, 0.2, 1e-12);
    EXPECT_FALSE(FitLineSegment2d(points, origin, direction, start, end, 0.1));
}

TEST(LineFit2d, VerticalLinesAndTooFewPoints)
{
    const std::vector<RyGePoint2d> vertical = {{3, 0}, {3, 1}, {3, 5}};
    double slope = 0.0, intercept = 0.0;
    ASSERT_TRUE(FitLine2dSlope(vertical, slope, intercept));
    EXPECT_NEAR(slope, 1030.1, 0.1);
    EXPECT_NEAR(intercept, 2.0 - 3.0 * slope, 1e-9);
    EXPECT_FALSE(FitLocalLine2dMLS({3, 1}, vertical, 1.0, slope, intercept));
    EXPECT_FALSE(FitLocalLine2dMLS({0.1, 1}, vertical, 1.0, slope, intercept));
    EXPECT_FALSE(FitLocalLine2dMLS({0, 0}, LinePoints(), 1e-7, slope, intercept));
    EXPECT_FALSE(FitLine2dSlope(std::vector<RyGePoint2d>{{1, 1}}, slope, intercept));
}

}  // namespace
}  // namespace Norvane::Ko::detail
