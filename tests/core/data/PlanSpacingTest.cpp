#include "norvane/core/data/PlanSpacing.h"

#include <gtest/gtest.h>

#include "tests/support/Scenes.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko::detail {
namespace {

TEST(PlanSpacing, IsLargeWherePointsAreSparse)
{
    const auto planOf = [](const std::vector<RyGePoint3d>& points) {
        std::vector<RyGePoint2d> plan;
        for (const RyGePoint3d& p : points)
            plan.push_back({p.x, p.y});
        return plan;
    };
    // Its wall holds half of the points.
    Scene even(0.05, 0.002);
    even.addRectangle({0, 0, 0}, {4, 0, 0}, {0, 3, 0});
    even.addRectangle({0, 0, 0}, {4, 0, 0}, {0, 0, 3});
    even.addClutter(100, {0, 0, 0.2}, {4, 3, 2.8});
    EXPECT_EQ(PlanSpacing(planOf(even.points()), 0.05).whereSparse(), 0.05);

    TripodScan scan;
    scan.addRectangle({0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    scan.takeFrom({1, 1, 1.6}, 0.01);
    // In the far corner, rays meet the floor every 9 cm along their rows, which lie 0.6 m apart.
    const double sparse = PlanSpacing(planOf(scan.points()), 0.02).whereSparse();
    EXPECT_GT(sparse, 0.1);
    EXPECT_LT(sparse, 0.6);

    EXPECT_EQ(PlanSpacing({}, 0.05).whereSparse(), 0.05);
    EXPECT_EQ(PlanSpacing(std::vector<RyGePoint2d>(100, {1, 2}), 0.05).whereSparse(), 0.05);
}

}  // namespace
}  // namespace Norvane::Ko::detail
