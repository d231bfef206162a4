/*
 * Checks that sparseness is 1 for evenly sampled, empty or coinciding points and exceeds 3 for a
 * tripod scan, whose points thin out with distance.
 */
#include "norvane/core/data/Sparseness.h"

#include <gtest/gtest.h>

#include "norvane/core/neighbours/KNNProducer.h"
#include "tests/support/Scenes.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko::detail {
namespace {

TEST(Sparseness, IsOneUnlessPointsLieFarApartSomewhere)
{
    Scene even(0.02, 0.002);
    even.addRectangle({0, 0, 0}, {3, 0, 0}, {0, 2, 0});
    EXPECT_EQ(SparsenessOf(even.points(), KNNProducer(&even.points())), 1.0);

    TripodScan scan;
    scan.addRectangle({0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    scan.takeFrom({1, 1, 1.6}, 0.01);
    EXPECT_GT(SparsenessOf(scan.points(), KNNProducer(&scan.points())), 3.0);

    // The scanned floor lies in z = 0, so dropping z keeps its distances, and the plan overload
    // must agree with the spatial one.
    std::vector<RyGePoint2d> plan;
    for (const RyGePoint3d& p : scan.points())
        plan.push_back({p.x, p.y});
    EXPECT_NEAR(SparsenessOf(plan), SparsenessOf(scan.points(), KNNProducer(&scan.points())), 1e-12);

    EXPECT_EQ(SparsenessOf(std::vector<RyGePoint2d>{}), 1.0);
    EXPECT_EQ(SparsenessOf(std::vector<RyGePoint2d>(100, {1, 2})), 1.0);
}

}  // namespace
}  // namespace Norvane::Ko::detail
