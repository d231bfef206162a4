/*
 * Checks the tests that tell a flat patch from a curved one, and a set of points that fixes a
 * plane from one that doesn't. Each gets points of known shape, including input that is degenerate
 * or far too large.
 */
#include "norvane/Algorithm/plane/FlatSurface.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "tests/support/Scenes.h"

namespace Norvane::Ko::detail {
namespace {

TEST(FlatSurface, IsFlatSurface)
{
    Scene scene(0.01, 0.002);
    scene.addRectangle({0, 0, 0}, {4, 0, 0}, {0, 0, 2.5});
    scene.addCylinder({0, 2, 1}, {4, 0, 0}, 0.2);
    // Cuts a slab 0.02 to either side of a plane out of the scene; `normal` must have length one
    // for that. At z = 1.18 it takes the top of the pipe, up to 0.12 from its axis in y.
    const auto near = [&](const RyGePoint3d& centre, const RyGeVector3d& normal) {
        std::vector<RyGePoint3d> points = scene.points();
        std::erase_if(points,
                      [&](const RyGePoint3d& p) { return std::abs(normal.dotProduct(p - centre)) > 0.02; });
        return points;
    };
    EXPECT_TRUE(IsFlatSurface(near({0, 0, 0}, {0, 1, 0}), scene.points()));
    EXPECT_FALSE(IsFlatSurface(near({0, 2, 1.18}, {0, 0, 1}), scene.points()));

    // Still flat, but a product of six such coordinates no longer fits a double, and the answer
    // must then be no.
    std::vector<RyGePoint3d> huge = near({0, 0, 0}, {0, 1, 0});
    for (RyGePoint3d& p : huge)
        p = RyGeOrigin3d + 1e60 * p.asVector();
    EXPECT_FALSE(IsFlatSurface(huge, huge));
}

TEST(FlatSurface, AreStripOfCylinder)
{
    // What a plane touches of a pipe, and of the wall of a tunnel that bends gently.
    struct Case {
        double radius, turn, length;
        bool isStrip;
    };
    // The first patch is 0.2 wide and 4 long, the second 25 wide and only 1.5 long.
    for (const Case& c : {Case{0.2, 1.0, 4.0, true}, {250.0, 0.1, 1.5, false}}) {
        SCOPED_TRACE(c.radius);
        std::vector<RyGePoint3d> points;
        for (int i = 0; i < 10'000; ++i) {
            const double angle = c.turn * (i % 100 / 100.0 - 0.5);
            points.push_back({c.radius * std::sin(angle), c.radius * std::cos(angle), c.length * i / 10'000});
        }
        EXPECT_EQ(AreStripOfCylinder(points, points), c.isStrip);
    }
}

TEST(FlatSurface, DeterminePlane)
{
    Scene strip(0.01, 0.001);
    strip.addRectangle({0, 0, 0}, {6, 0, 0}, {0, 0.05, 0});
    EXPECT_TRUE(DeterminePlane(strip.points()));
    std::vector<RyGePoint3d> line;
    for (int i = 0; i < 100; ++i)
        line.push_back({0.6 * i, 0.8 * i, 0});
    EXPECT_FALSE(DeterminePlane(line));
    EXPECT_FALSE(DeterminePlane({}));
}

}  // namespace
}  // namespace Norvane::Ko::detail
