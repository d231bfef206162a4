#include "norvane/core/fitting/PlaneFit.h"

#include <gtest/gtest.h>

#include <cmath>
#include <stdexcept>

namespace Norvane::Ko::detail {
namespace {

const RyGeVector3d unitNormal = RyGeVector3d{1, -2, 2}.normalized();

/// Points of the plane across `unitNormal` through `centre`, nearest first.
std::vector<RyGePoint3d> PlanePoints(const RyGePoint3d& centre)
{
    const RyGeVector3d u = unitNormal.perpendicularVector(), v = unitNormal.crossProduct(u);
    std::vector<RyGePoint3d> points;
    for (int i = 0; i < 12; ++i)
        points.push_back(centre + 0.1 * i * (std::cos(i) * u + std::sin(i) * v));
    return points;
}

TEST(PlaneFit, FindsThePlaneFarFromTheOrigin)
{
    const RyGePoint3d centre{500000, 4000000, 100};
    const std::vector<RyGePoint3d> points = PlanePoints(centre);
    PlaneFitRecord plain, robust, partial;
    FitPlane(plain, points.data(), points.size());
    FitPlaneRobust(robust, centre, points);
    FitPlaneToPoints(partial, points, 8);
    for (const PlaneFitRecord& fit : {plain, robust, partial}) {
        EXPECT_NEAR(std::abs(fit.normal.dotProduct(unitNormal)), 1.0, 1e-9);
        EXPECT_NEAR(fit.residual, 0.0, 1e-12);
        EXPECT_NEAR(unitNormal.dotProduct(fit.centre - centre), 0.0, 1e-8);
    }
    EXPECT_TRUE(plain.valid);
    EXPECT_DOUBLE_EQ(plain.radius, plain.centre.distanceTo(points.back()));
    EXPECT_FALSE(partial.valid);
    EXPECT_EQ(partial.radius, 0.0);
}

TEST(PlaneFit, FindsThePlaneInAnyUnit)
{
    for (const double unit : {1e6, 1e-3, 1e-6, 1e-9}) {
        std::vector<RyGePoint3d> points = PlanePoints({0, 0, 0});
        for (RyGePoint3d& p : points)
            p = {unit * p.x, unit * p.y, unit * p.z};
        PlaneFitRecord plain, robust;
        FitPlane(plain, points.data(), points.size());
        FitPlaneRobust(robust, {0, 0, 0}, points);
        EXPECT_NEAR(std::abs(plain.normal.dotProduct(unitNormal)), 1.0, 1e-9) << unit;
        EXPECT_NEAR(std::abs(robust.normal.dotProduct(unitNormal)), 1.0, 1e-9) << unit;
    }
}

TEST(PlaneFit, RobustFitLetsFarPointsCountLess)
{
    std::vector<RyGePoint3d> points = PlanePoints({0, 0, 0});
    points.push_back(RyGePoint3d{} + 1.5 * unitNormal);
    PlaneFitRecord plain, robust;
    FitPlane(plain, points.data(), points.size());
    FitPlaneRobust(robust, {0, 0, 0}, points);
    EXPECT_GT(std::abs(robust.normal.dotProduct(unitNormal)), std::abs(plain.normal.dotProduct(unitNormal)));

    // Weights 1 and exp(-2) for two points, one of them the centre.
    const double w = std::exp(-2.0);
    FitPlaneRobust(robust, {0, 0, 0}, {{0, 0, 0}, {3, 0, 0}});
    EXPECT_NEAR(robust.centre.x, 3 * w / (1 + w), 1e-15);
}

TEST(PlaneFit, DegenerateInput)
{
    PlaneFitRecord fit;
    FitPlane(fit, nullptr, 0);
    FitPlaneRobust(fit, {1, 2, 3}, {});
    EXPECT_FALSE(fit.valid);
    EXPECT_THROW(FitPlaneToPoints(fit, {{0, 0, 0}}, 2), std::out_of_range);

    FitPlaneRobust(fit, {1, 2, 3}, {{1, 2, 3}, {1, 2, 3}});
    EXPECT_TRUE(fit.valid);
    EXPECT_EQ(fit.centre, (RyGePoint3d{1, 2, 3}));
    EXPECT_DOUBLE_EQ(fit.normal.length(), 1.0);
}

}  // namespace
}  // namespace Norvane::Ko::detail
