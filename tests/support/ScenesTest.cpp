/*
 * Checks that scenes made of known shapes hold points on those shapes, with unit normals that
 * point outwards and about one point per square of the spacing, and that a hall scan has exactly
 * as many points as asked for.
 */
#include "tests/support/Scenes.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

TEST(Scenes, PointsLieOnTheirSurfacesAboutOneSpacingApart)
{
    constexpr double spacing = 0.05, pi = std::numbers::pi;
    Scene scene(spacing);
    const int cylinder = scene.addCylinder({1, 1, 1}, {0, 0, 2}, 0.5);
    const int sphere = scene.addSphere({5, 0, 0}, 0.5);
    const int elbow = scene.addTorus({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 0.25, pi / 2);
    scene.addClutter(100, {10, 10, 10}, {11, 11, 11});
    scene.shuffle();

    double area[3] = {};
    for (std::size_t i = 0; i < scene.size(); ++i) {
        const RyGePoint3d& p = scene.points()[i];
        const RyGeVector3d& normal = scene.normals()[i];
        RyGePoint3d foot;
        double radius = 0.5;
        if (scene.labels()[i] == Scene::clutter) {
            EXPECT_GE(p.z, 10);
            continue;
        }
        if (scene.labels()[i] == cylinder) foot = {1, 1, p.z};
        if (scene.labels()[i] == sphere) foot = {5, 0, 0};
        if (scene.labels()[i] == elbow) {
            const double ring = std::hypot(p.x, p.y);
            foot = {2 * p.x / ring, 2 * p.y / ring, 0};
            radius = 0.25;
            EXPECT_GE(std::min(p.x, p.y), -1e-9);
        }
        EXPECT_NEAR(p.distanceTo(foot), radius, 1e-9);
        // Only an outward normal of unit length gives +radius here; an inward one gives -radius.
        EXPECT_NEAR((p - foot).dotProduct(normal), radius, 1e-9);
        // Each point stands for one cell, 0.0025 here, so the sum approaches the shape's area. The
        // labels have to be 0 to 2 to serve as indices.
        area[scene.labels()[i]] += spacing * spacing;
    }
    EXPECT_NEAR(area[cylinder], 2 * pi, 0.1);
    EXPECT_NEAR(area[sphere], pi, 0.1);
    EXPECT_NEAR(area[elbow], 2 * pi * 0.25 * pi, 0.1);
}

TEST(Scenes, HallHasAsManyPointsAsAsked)
{
    for (const std::size_t count : {1000, 20000})
        EXPECT_EQ(ScanOfHall(count).size(), count);
}

}  // namespace
