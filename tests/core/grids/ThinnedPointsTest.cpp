/*
 * Compares ThinnedPoints with a plain search through the points kept so far, which must give the
 * same points in the same order.
 */
#include "norvane/core/grids/ThinnedPoints.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace Norvane::Ko::detail {
namespace {

TEST(ThinnedPoints, KeepTheFirstOfThoseNearby)
{
    constexpr double distance = 0.5;
    std::mt19937 random;
    std::uniform_real_distribution<double> coordinate(-5.0, 5.0);
    ThinnedPoints thinned(distance);
    std::vector<RyGePoint2d> expected;
    for (int i = 0; i < 3000; ++i) {
        // Every other point lies on a lattice, and exactly the distance from the next.
        const double step = i % 2 == 0 ? distance : 1e-9;
        // Multiples of 0.5 are exact in a double, so lattice neighbours are exactly 0.5 apart.
        // That is not nearer than the distance, and both are kept; a repeated lattice point is
        // dropped.
        const RyGePoint2d p = {std::round(coordinate(random) / step) * step,
                               std::round(coordinate(random) / step) * step};
        const auto isNear = [&](const RyGePoint2d& q) { return q.distanceTo(p) < distance; };
        if (std::ranges::none_of(expected, isNear)) expected.push_back(p);
        thinned.add(p);
    }
    EXPECT_EQ(thinned.points(), expected);
}

}  // namespace
}  // namespace Norvane::Ko::detail
