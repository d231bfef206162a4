#include "norvane/core/fitting/ArcRange.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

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

TEST(ArcRange, LinesAndFewPointsCoverWhatLiesBetween)
{
    const auto at = [](double angle) {
        return RyGePoint2d{3.0 + std::cos(angle * degree), 4.0 + std::sin(angle * degree)};
    };
    std::mt19937 random(5);
    const auto draw = [&](double from, double to) { return from + (to - from) * (random() / 4294967296.0); };

    std::vector<RyGePoint2d> column, few, halfPipe = Arc(0, 180), corner;
    // Equal steps across the line of sight, as a scanner takes them.
    for (double across = -0.9; across < 0.95; across += 0.2)
        column.insert(column.end(), 50, at(90.0 + std::asin(across) / degree));
    for (int i = 0; i < 60; ++i)
        few.push_back(at(draw(0, 180)));
    for (int i = 0; i < 20; ++i)
        halfPipe.push_back(at(draw(180, 360)));
    // Where two walls touch a circle.
    for (const double middle : {90.0, 180.0}) {
        for (double off = -16.0; off <= 16.0; off += 8.0)
            corner.insert(corner.end(), 50, at(middle + off));
    }
    struct Case {
        const char* what;
        const std::vector<RyGePoint2d>& points;
        double least, most;
    };
    const Case cases[] = {{"column seen in ten lines", column, 125, 135},
                          {"half a pipe of sixty points", few, 150, 190},
                          {"stray points behind half a pipe", halfPipe, 180, 200},
                          {"corner seen in ten lines", corner, 30, 45}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const auto range = EstimateCircleArcRange(c.points, {3, 4}, 1.0);
        ASSERT_TRUE(range);
        const double covered =
            std::remainder(range->end - range->start - std::numbers::pi, 2 * std::numbers::pi);
        EXPECT_GE(covered / degree + 180, c.least);
        EXPECT_LE(covered / degree + 180, c.most);
    }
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
