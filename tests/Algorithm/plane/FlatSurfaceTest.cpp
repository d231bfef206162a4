#include "norvane/Algorithm/plane/FlatSurface.h"

#include <gtest/gtest.h>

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

}  // namespace
}  // namespace Norvane::Ko::detail
