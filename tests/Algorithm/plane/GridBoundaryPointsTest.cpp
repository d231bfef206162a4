/*
 * Checks the boundary found on a grid against a square frame whose rim is known, with and without
 * refinement. The points are random but come from a fixed seed, and a helper lifts them to z = 0
 * for the neighbour search.
 */
#include "norvane/Algorithm/plane/GridBoundaryPoints.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {
namespace {

/// Random points of a square of side 10 around a hole of side 4, and one point far away.
std::vector<RyGePoint2d> FrameAndStrayPoint()
{
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> coordinate(0.0, 10.0);
    // Stays first, as the test below takes it from front().
    std::vector<RyGePoint2d> points = {{14.0, 5.0}};
    while (points.size() < 20000) {
        const RyGePoint2d p = {coordinate(engine), coordinate(engine)};
        if (std::max(std::abs(p.x - 5.0), std::abs(p.y - 5.0)) > 2.0) points.push_back(p);
    }
    return points;
}

double DistanceFromRim(const RyGePoint2d& p)
{
    // Negative outside the square: the stray point gives 10 - 14 = -4 and would pass as near the
    // rim, so the test removes it first. The rim of the hole gives 3, more than either limit
    // allows.
    return std::min({p.x, 10.0 - p.x, p.y, 10.0 - p.y});
}

std::vector<RyGePoint2d> BoundaryOf(const std::vector<RyGePoint2d>& points, double spacing, bool refine)
{
    std::vector<RyGePoint3d> lifted;
    for (const RyGePoint2d& p : points)
        lifted.push_back({p.x, p.y, 0.0});
    KNNProducer neighbours(&lifted);
    return GridBoundaryPoints(points, spacing, neighbours, refine);
}

TEST(GridBoundaryPoints, FindsTheOuterRim)
{
    constexpr double spacing = 0.1;
    std::vector<RyGePoint2d> points = FrameAndStrayPoint();
    const RyGePoint2d stray = points.front();
    for (const bool refine : {false, true}) {
        std::vector<RyGePoint2d> boundary = BoundaryOf(points, spacing, refine);
        EXPECT_EQ(std::erase(boundary, stray), refine ? 0U : 1U);
        const double widest = refine ? 2.0 * spacing : 11.0 * spacing;
        for (const RyGePoint2d& p : boundary)
            EXPECT_LT(DistanceFromRim(p), widest);
        // All along the rim, corners included.
        for (double s = 0.0; s < 10.0; s += 0.25) {
            // Walks all four sides at once; s = 0 gives the four corners.
            for (const RyGePoint2d& rim : {RyGePoint2d{s, 0}, {10, s}, {10 - s, 10}, {0, 10 - s}}) {
                EXPECT_TRUE(std::ranges::any_of(
                    boundary, [&](const RyGePoint2d& p) { return p.distanceTo(rim) < 3.0 * spacing; }));
            }
        }
    }

    // Points that are there twice are found once.
    const std::vector<RyGePoint2d> single = BoundaryOf(points, spacing, true);
    const std::vector<RyGePoint2d> again = points;
    // Goes through a copy because a vector can't insert a range of its own elements.
    points.insert(points.end(), again.begin(), again.end());
    EXPECT_EQ(BoundaryOf(points, spacing, true), single);
}

// A spacing that is zero, negative or NaN gives an empty boundary, as does an empty cloud. A tiny
// one must still work: at 1e-6 the extent of 14 by 10 would take about 1.4e14 cells.
TEST(GridBoundaryPoints, UnusableSpacing)
{
    for (const double spacing : {0.0, -1.0, std::nan("")})
        EXPECT_TRUE(BoundaryOf(FrameAndStrayPoint(), spacing, true).empty());
    EXPECT_TRUE(BoundaryOf({}, 1.0, true).empty());
    // So many cells that they have to grow.
    EXPECT_FALSE(BoundaryOf(FrameAndStrayPoint(), 1e-6, false).empty());
}

}  // namespace
}  // namespace Norvane::Ko::detail
