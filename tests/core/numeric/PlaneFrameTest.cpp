/*
 * Checks the axes u, v and w that a plane frame derives from a normal or from its angles, and the
 * way points are projected into the plane and lifted back. The frame is left-handed, so u cross v
 * is the opposite of the normal, and code that relies on the turning sense in the plane depends on
 * it.
 */
#include "norvane/core/numeric/PlaneFrame.h"

#include <gtest/gtest.h>

#include <cmath>

namespace Norvane::Ko::detail {
namespace {

TEST(PlaneFrame, AxesAreOrthonormalAndLeftHandedWhateverTheNormal)
{
    // Among these are the axes, normals that almost coincide with one, and a length just above 1.
    const RyGeVector3d normals[] = {{0, 0, 1},    {0, 0, -1},     {1, 0, 0},
                                    {0, -1, 0},   {1, 2, -3},     {1, 0, 1e-12},
                                    {0, 1e-3, 1}, {-0.3, 0.5, 4}, {0, 0, 1.0000000000000002}};
    for (const RyGeVector3d& direction : normals) {
        const RyGeVector3d normal = direction.normalized();
        const PlaneFrame frame({1, 2, 3}, normal);
        SCOPED_TRACE(testing::Message() << normal.x << ' ' << normal.y << ' ' << normal.z);
        EXPECT_LE((frame.w - normal).length(), 1e-12);
        EXPECT_LE((frame.u.crossProduct(frame.v) + frame.w).length(), 1e-12);
        EXPECT_NEAR(frame.u.dotProduct(frame.v), 0.0, 1e-12);
    }
}

TEST(PlaneFrame, FromTheAnglesOfItsNormal)
{
    const DirectionAngles tilted = {2.0, 0.7};
    const PlaneFrame byAngles({1, 2, 3}, tilted), byNormal({1, 2, 3}, DirectionOfAngles(tilted));
    EXPECT_LE((byAngles.u - byNormal.u).length() + (byAngles.v - byNormal.v).length(), 1e-12);

    // With a polar angle of 0 the normal is +z whatever the azimuth, but the azimuth still turns u
    // within the plane.
    const PlaneFrame level({}, DirectionAngles{2.0, 0.0});
    EXPECT_LE((level.u - RyGeVector3d{-std::sin(2.0), std::cos(2.0), 0}).length(), 1e-15);
}

TEST(PlaneFrame, ProjectsAndLifts)
{
    const PlaneFrame frame({1, 2, 3}, RyGeVector3d{1, 2, 2}.normalized());
    const RyGePoint3d p = {4, -1, 7};
    const RyGePoint3d foot = frame.lift(frame.project(p));
    // From the origin of the frame to p it is (3, -3, 4); times (1, 2, 2) / 3 that is (3 - 6 + 8)
    // / 3 = 5/3.
    EXPECT_NEAR(frame.height(p), 5.0 / 3.0, 1e-12);
    EXPECT_TRUE((p - foot).isEqualTo(5.0 / 3.0 * frame.w));

    // In a level frame u runs along y and v along x, so the coordinates come out exchanged.
    const RyGePoint2d onGround = PlaneFrame({}, {0, 0, 1}).project({10, 20, 30});
    EXPECT_EQ(onGround, (RyGePoint2d{20, 10}));
}

}  // namespace
}  // namespace Norvane::Ko::detail
