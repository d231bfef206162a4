/*
 * Checks that groups of points on one plane are joined, even when they lie apart. A joined group's
 * points go to the end of the earlier one, and its own place stays as an empty group, so indices
 * remain valid.
 */
#include "norvane/Algorithm/plane/PlaneMerger.h"

#include <gtest/gtest.h>

#include "tests/support/Scenes.h"

namespace {

using Groups = std::vector<std::vector<RyGePoint3d>>;

std::vector<RyGePoint3d> LevelSquare(double x, double height)
{
    Scene scene(0.2);
    scene.addRectangle({x, 0, height}, {1, 0, 0}, {0, 1, 0});
    return scene.points();
}

Groups Merged(Groups groups, double angle = 5.0)
{
    PlaneMerger::MergeCoplanarPlanes(groups, 0.1, angle, 0.05);
    return groups;
}

TEST(PlaneMerger, JoinsPiecesOfOnePlane)
{
    Scene wall(0.2);
    wall.addRectangle({0, 0, 0}, {0, 1, 0}, {0, 0, 1});
    // 5 degrees allow an offset of 0.087.
    const std::vector<RyGePoint3d> a = LevelSquare(0, 0), b = LevelSquare(3, 0.06), c = LevelSquare(6, 0.12);
    std::vector<RyGePoint3d> ab = a;
    ab.insert(ab.end(), b.begin(), b.end());
    EXPECT_EQ(Merged({a, wall.points(), {}, b, c, {}}), (Groups{ab, wall.points(), {}, c, {}}))
        << "c is like b, but not like a";
    EXPECT_EQ(Merged({a, a}, 0.0), (Groups{a, a})) << "no offset is allowed, not even none";
    EXPECT_EQ(Merged({}), Groups{});
}

}  // namespace
