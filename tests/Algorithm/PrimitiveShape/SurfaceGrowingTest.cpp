/*
 * Checks the two decisions made after a cylinder has been fitted to a region: whether the region
 * really is a cylinder, and whether it is clearly curved. Both need the fit to succeed first,
 * since a cylinder can be fitted to walls, edges and balls as well.
 */
#include "norvane/Algorithm/PrimitiveShape/SurfaceGrowing.h"

#include <gtest/gtest.h>

#include <cmath>
#include <utility>

#include "tests/support/Scenes.h"

namespace Norvane::Ko::detail {
namespace {

/// The points of a scene within a box, and the cylinder fitted to them.
bool IsCylinderWithin(const Scene& scene, const RyGePoint3d& low, const RyGePoint3d& high)
{
    SurfaceRegion region;
    for (std::size_t i = 0; i < scene.size(); ++i) {
        const RyGePoint3d& p = scene.points()[i];
        if (p.x >= low.x && p.y >= low.y && p.z >= low.z && p.x <= high.x && p.y <= high.y && p.z <= high.z)
            region.append(i, p, scene.normals()[i]);
    }
    CylinderPrimitive cylinder;
    return FitRegion(cylinder, region) && IsCylinder(cylinder, region);
}

TEST(SurfaceGrowing, TellsPipesFromWhatACylinderFitsToo)
{
    Scene scene(0.01, 0.001);
    scene.addBox({0, 0, 0}, {1, 1, 1});
    scene.addCylinder({2, 0, 0}, {0, 0, 1}, 0.05);
    scene.addCylinder({4, 0, 0}, {0, 0, 1}, 0.4);
    scene.addSphere({6, 0, 0}, 0.3);
    EXPECT_TRUE(IsCylinderWithin(scene, {1.9, 0, 0}, {2.1, 1, 1})) << "half a pipe";
    EXPECT_TRUE(IsCylinderWithin(scene, {4, 0, 0}, {5, 1, 1})) << "a quarter of a column";
    // The box keeps two strips of wall, 0.05 wide, that meet at a right angle.
    EXPECT_FALSE(IsCylinderWithin(scene, {-1, -1, 0.1}, {0.05, 0.05, 0.9})) << "an edge";
    EXPECT_FALSE(IsCylinderWithin(scene, {-1, 0.1, 0.1}, {0.5, 0.9, 0.9})) << "a wall";
    // Between z = -0.1 and 0.1 the radius of the ball only falls from 0.3 to sqrt(0.09 - 0.01) =
    // 0.283, so the band is nearly a cylinder.
    EXPECT_FALSE(IsCylinderWithin(scene, {5, -1, -0.1}, {7, 1, 0.1})) << "the band of a ball";
}

TEST(SurfaceGrowing, RingsOfPointsOnACeilingAreNotCurved)
{
    // Right above a scanner, as long as noise is smaller than the ring. The best plane through a short piece
    // of it is upright.
    for (const auto& [turn, count] : {std::pair{0.6, 60}, {1.5, 60}, {6.0, 60}, {6.0, 6000}}) {
        SCOPED_TRACE(turn);
        SurfaceRegion ring;
        for (int i = 0; i < count; ++i) {
            // The heights stay within 0.002 of the ceiling, far less than the radius of 0.14. A
            // turn of 0.6 gives an arc just 0.084 long.
            const double angle = turn * i / count, height = 0.002 * std::sin(1.7 * i);
            // The normals point away from the centre of the ring, as those of an upright pipe
            // would, so they speak for the wrong answer.
            const RyGeVector3d outward = {std::cos(angle), std::sin(angle), 0.0};
            ring.append(i, RyGePoint3d{1, 2, 3 + height} + 0.14 * outward, outward);
        }
        CylinderPrimitive cylinder;
        ASSERT_TRUE(FitRegion(cylinder, ring));
        EXPECT_FALSE(IsClearlyCurved(cylinder, ring));
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
