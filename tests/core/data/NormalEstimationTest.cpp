/*
 * Checks normal estimation on a slanted rectangle and its refusal of unusable input.
 */
#include "norvane/core/data/NormalEstimation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "tests/support/Scenes.h"

namespace Norvane::Ko::detail {
namespace {

TEST(NormalEstimation, OneNormalPerPoint)
{
    Scene scene(0.1);
    scene.addRectangle({0, 0, 0}, {2, 0, 0}, {0, 1, 1});
    // Seven is a deliberately wrong size, so the call has to resize the vector to the point count.
    std::vector<RyGeVector3d> normals(7);
    ASSERT_TRUE(EstimateNormalsViaPCData(scene.points(), normals));
    ASSERT_EQ(normals.size(), scene.size());
    for (std::size_t i = 0; i < scene.size(); ++i)
        EXPECT_NEAR(std::abs(normals[i].dotProduct(scene.normals()[i])), 1.0, 1e-9);

    // Two points, then three with an infinite coordinate, must fail and leave the earlier normals
    // untouched.
    const std::vector<RyGeVector3d> before = normals;
    std::vector<RyGePoint3d> points = {{0, 0, 0}, {1, 0, 0}};
    EXPECT_FALSE(EstimateNormalsViaPCData(points, normals));
    points.push_back({0, std::numeric_limits<double>::infinity(), 0});
    EXPECT_FALSE(EstimateNormalsViaPCData(points, normals));
    EXPECT_EQ(normals, before);
}

}  // namespace
}  // namespace Norvane::Ko::detail
