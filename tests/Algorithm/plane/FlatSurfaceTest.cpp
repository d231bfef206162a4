#include "norvane/Algorithm/plane/FlatSurface.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "tests/support/Scenes.h"

namespace Norvane::Ko::detail {
namespace {

TEST(FlatSurface, LieAlongLine)
{
    // What an upright slice cuts out of a rough ceiling, and out of clutter far below.
    Scene slice(0.01, 0.02);
    slice.addRectangle({0, 0, 3}, {6, 0, 0}, {0, 0.06, 0});
    EXPECT_TRUE(LieAlongLine(slice.points()));
    slice.addClutter(300, {0, 0, 0}, {6, 0.06, 3});
    EXPECT_TRUE(LieAlongLine(slice.points()));
    EXPECT_TRUE(DeterminePlane(slice.points()));

    Scene wall(0.02, 0.02);
    wall.addRectangle({0, 0, 0}, {6, 0, 0}, {0, 0, 0.3});
    wall.addClutter(100, {0, 0, 0}, {6, 0.06, 3});
    EXPECT_FALSE(LieAlongLine(wall.points()));
    EXPECT_FALSE(LieAlongLine({}));
}

TEST(FlatSurface, CutSurfaces)
{
    Scene room(0.02, 0.002);
    room.addBox({0, 0, 0}, {6, 4, 3});
    const auto near = [&](const RyGePoint3d& centre, const RyGeVector3d& normal) {
        std::vector<RyGePoint3d> points = room.points();
        std::erase_if(points, [&](const RyGePoint3d& p) {
            return std::abs(normal.normalized().dotProduct(p - centre)) > 0.05;
        });
        return points;
    };
    EXPECT_TRUE(CutSurfaces(near({3, 2, 1.5}, {1, 2, 2})));
    EXPECT_TRUE(CutSurfaces(near({3, 2, 1.5}, {0, 0, 1})));
    EXPECT_FALSE(CutSurfaces(near({0, 0, 0}, {0, 0, 1})));
    EXPECT_FALSE(CutSurfaces({}));

    Scene rough(0.01, 0.03);
    rough.addRectangle({0, 0, 0}, {3, 0, 0}, {0, 0, 2});
    EXPECT_FALSE(CutSurfaces(rough.points()));

    Scene shelves(0.01, 0.001);
    shelves.addRectangle({0, 0, 0}, {2, 0, 0}, {0, 0, 2});
    for (int board = 0; board < 20; ++board)
        shelves.addRectangle({0, 0, 0.1 * board}, {2, 0, 0}, {0, 0.05, 0});
    EXPECT_FALSE(CutSurfaces(shelves.points()));
}

}  // namespace
}  // namespace Norvane::Ko::detail
