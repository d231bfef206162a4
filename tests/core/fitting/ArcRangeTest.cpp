#include "norvane/core/fitting/ArcRange.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace Norvane::Ko::detail {
namespace {

constexpr double degree = std::numbers::pi / 180.0;

/// Points on the unit circle about (3, 4), one each half degree from `from` to `to`.
std::vector<RyGePoint2d> Arc(double from, double to)
{
    std::vector<RyGePoint2d> points;
    for (double a = from; a <= to; a += 0.5)
        points.push_back({3.0 + std::cos(a * degree), 4.0 + std::sin(a * degree)});
    return points;
}

TEST(ArcRange, CoveredStretch)
{
    struct Case {
        const char* what;
        double from, to, start, end;
    };
    const Case cases[] = {{"within the circle", 10, 100, 10, 100},
                          {"through 0", 300, 390, 300, 30},
                          {"three quarters", 45, 315, 45, 315}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<RyGePoint2d> points = Arc(c.from, c.to);
        points.push_back({3, 4});
        const auto byGap = EstimateArcAngleRange(points, {3, 4}, 1.0, true);
        ASSERT_TRUE(byGap);
        EXPECT_NEAR(byGap->start / degree, c.start, 1e-6);
        EXPECT_NEAR(byGap->end / degree, c.end, 1e-6);
        // Smoothing widens the histogram by two degrees on either side.
        const auto byBins = EstimateCircleArcRange(points, {3, 4}, 1.0);
        ASSERT_TRUE(byBins);
        EXPECT_NEAR(byBins->start / degree, c.start - 2, 1.01);
        EXPECT_NEAR(byBins->end / degree, c.end + 2, 1.01);
    }
    const auto whole = EstimateCircleArcRange(Arc(0, 360), {3, 4}, 1.0);
    ASSERT_TRUE(whole);
    EXPECT_NEAR(whole->start, 0.0, 1e-12);
    EXPECT_NEAR(whole->end / degree, 359, 1e-9);
}

TEST(ArcRange, NothingCovered)
{
    EXPECT_FALSE(EstimateArcAngleRange({}, {3, 4}, 1.0, false));
    EXPECT_FALSE(EstimateArcAngleRange(Arc(0, 90), {3, 4}, 2.0, true));
    EXPECT_FALSE(EstimateArcAngleRange(std::vector<RyGePoint2d>(5, {4, 4}), {3, 4}, 1.0, true));
    EXPECT_FALSE(EstimateCircleArcRange(Arc(0, 90), {3, 4}, 2.0));
    EXPECT_FALSE(EstimateCircleArcRange(std::vector<RyGePoint2d>(5, {3, 4}), {3, 4}, 0.0));
}

TEST(ArcRange, LongestContiguousRange)
{
    std::vector<double> values = {0.52, 0, 0.51, 0.01, 0.5};
    const auto range = LongestContiguousRange(values, 0.02);
    ASSERT_TRUE(range);
    EXPECT_DOUBLE_EQ(range->first, 0.5);
    EXPECT_NEAR(range->extent, 0.02, 1e-12);
    values.resize(1);
    EXPECT_FALSE(LongestContiguousRange(values, 0.02));
}

}  // namespace
}  // namespace Norvane::Ko::detail
