/*
 * Checks the outline that is found from the sides of occupied grid cells. The input is a square
 * lattice with a hole and, if wanted, a slit, so the expected points can be counted by hand.
 * Whole-number coordinates allow exact comparisons.
 */
#include "norvane/Algorithm/plane/GridOutlinePoints.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace Norvane::Ko::detail {
namespace {

constexpr double spacing = 1.0, cellFactor = 4.0, last = 79.0;

/// Points one spacing apart in a square, without a hole and without a slit of `slit` cells that goes in from
/// the right.
std::vector<RyGePoint2d> Square(int slit = 0)
{
    std::vector<RyGePoint2d> points;
    for (double x = 0.0; x <= last; ++x) {
        for (double y = 0.0; y <= last; ++y) {
            const bool isInHole = std::abs(x - 40.0) < 10.0 && std::abs(y - 50.0) < 10.0;
            // A slit of 2 removes the rows from y = 20 to 27, two cells of four.
            const bool isInSlit = x >= 60.0 && y >= 20.0 && y < 20.0 + slit * cellFactor;
            if (!isInHole && !isInSlit) points.push_back({x, y});
        }
    }
    return points;
}

TEST(GridOutlinePoints, FollowsTheSides)
{
    // The 80 points along a side fill 20 cells of four, and 18 remain without the two at the
    // corners.
    const std::vector<RyGePoint2d> outline = GridOutlinePoints(Square(), spacing, cellFactor);
    // Four points in each of the 18 cells along a side, of which one counts twice. The corners belong to no
    // side.
    EXPECT_EQ(outline.size(), 4U * 18U * 5U);
    for (const RyGePoint2d& p : outline) {
        const double fromLeftOrRight = std::min(p.x, last - p.x),
                     fromBelowOrAbove = std::min(p.y, last - p.y);
        // Holds only on the outer sides, so a point from the rim of the hole would fail. The next
        // check keeps out the corner cells, whose points lie less than 4 from both sides.
        EXPECT_EQ(std::min(fromLeftOrRight, fromBelowOrAbove), 0.0);
        EXPECT_GE(std::max(fromLeftOrRight, fromBelowOrAbove), cellFactor);
    }
}

TEST(GridOutlinePoints, SlitsOfOneCellHaveNoSides)
{
    // The window ends well short of the right side at x = 79, so only points along the slit are
    // counted.
    const auto countAlongSlit = [](int slit) {
        return std::ranges::count_if(
            GridOutlinePoints(Square(slit), spacing, cellFactor),
            [](const RyGePoint2d& p) { return p.x > 60.0 && p.x < 75.0 && p.y > 10.0 && p.y < 40.0; });
    };
    EXPECT_EQ(countAlongSlit(1), 0);
    EXPECT_GT(countAlongSlit(2), 20);
}

TEST(GridOutlinePoints, StrayPointsCostNothing)
{
    std::vector<RyGePoint2d> points = Square();
    const std::vector<RyGePoint2d> expected = GridOutlinePoints(points, spacing, cellFactor);
    constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();
    // Far away on one axis or on both, or not finite at all. They go in front of the others, and
    // yet the outline must stay the same, order included.
    const RyGePoint2d strays[] = {{1e6, 3.0}, {2.0, 1e6}, {1e6, 1e15}, {notANumber, 0.0}, {0.0, -INFINITY}};
    points.insert(points.begin(), std::begin(strays), std::end(strays));
    EXPECT_EQ(GridOutlinePoints(points, spacing, cellFactor), expected);
}

TEST(GridOutlinePoints, UnusableInput)
{
    EXPECT_TRUE(GridOutlinePoints({}, spacing, cellFactor).empty());
    for (const double bad : {0.0, -1.0, std::nan(""), std::numeric_limits<double>::infinity()})
        EXPECT_TRUE(GridOutlinePoints(Square(), bad, cellFactor).empty());
}

}  // namespace
}  // namespace Norvane::Ko::detail
