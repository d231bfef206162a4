/*
 * Checks that a cylinder refitted from sums, to which points were added one by one, equals the one
 * fitted to all the points together. The sums are set up about a starting cylinder, take the
 * points in turn and then refit a copy of that start. Without points, or with points of a plane,
 * the refit must be refused and the cylinder left alone.
 */
#include "norvane/Algorithm/PrimitiveShape/CylinderSums.h"

#include <gtest/gtest.h>

#include "norvane/Algorithm/PrimitiveShape/CylinderFitting.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko::detail {
namespace {

TEST(CylinderSums, GivesTheCylinderOfAllPointsAtOnce)
{
    const RyGeVector3d axis = RyGeVector3d{1, 2, -0.5}.normalized();
    for (const double length : {0.2, 2.0, 40.0}) {
        SCOPED_TRACE(length);
        Scene scene(0.02, 0.002);
        // The square of 5400000 is about 2.9e13, where neighbouring doubles are 0.004 apart. Sums
        // of raw squared coordinates could not give the radius to the 1e-7 asked for below.
        scene.addCylinder({500000, 5400000, 300}, length * axis, 0.1);
        CylinderFitting fitter;
        fitter.SetData(scene.points().data(), nullptr, scene.size());
        fitter.initial.axis = axis;
        ASSERT_TRUE(fitter.FaithfulFitting());
        const PrimitiveShapesNS::Cylinder& expected = fitter.cylinder;

        PrimitiveShapesNS::Cylinder start = expected;
        // The start is tilted and moved by a tenth of the radius, so the refit has to correct it
        // and cannot pass by returning what it was given.
        start.axis.rotateBy(0.02, {1, 0, 0});
        start.axisPoint.x += 0.01;
        CylinderSums sums(start);
        for (const RyGePoint3d& p : scene.points())
            sums.add(p);
        PrimitiveShapesNS::Cylinder found = start;
        ASSERT_TRUE(sums.refit(found));
        EXPECT_NEAR(found.radius, expected.radius, 1e-6 * expected.radius);
        EXPECT_LE(found.axis.crossProduct(expected.axis).length(), 1e-6);
        // The limit grows with the length, from 2e-7 for the short cylinder to 4e-5 for the one of
        // 40.
        EXPECT_LE((found.axisPoint - expected.axisPoint).crossProduct(expected.axis).length(), 1e-6 * length);
    }
}

TEST(CylinderSums, NoCylinder)
{
    PrimitiveShapesNS::Cylinder cylinder;
    cylinder.axis = {0, 0, 1};
    cylinder.radius = 7;
    CylinderSums sums(cylinder);
    EXPECT_FALSE(sums.refit(cylinder));
    // These points all lie in the upright plane y = 2x.
    for (int i = 0; i < 50; ++i)
        sums.add({0.1 * i, 0.2 * i, 0.3 * (i % 7)});
    EXPECT_FALSE(sums.refit(cylinder));
    EXPECT_EQ(cylinder.radius, 7);
}

}  // namespace
}  // namespace Norvane::Ko::detail
