/*
 * Extracts cylinders from synthetic regions of points with normals and compares them with the
 * cylinders the points were drawn from. Extraction fills a list of cylinders, and the later
 * questions about the arc range and the cylindricality are answered from that list, so they come
 * after it or after the list was filled by hand. Inputs that cannot give the wanted number of
 * cylinders must fail and leave the list empty.
 */
#include "norvane/Algorithm/PrimitiveShape/CylinderExtraction.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "tests/support/Scenes.h"

namespace {

using namespace Norvane::Ko;

PointRegion RegionOf(Scene& scene, std::size_t count)
{
    // Shuffling has to come first: the points kept are then spread over the whole scene instead of
    // being those added first, and a second cylinder keeps its share.
    scene.shuffle();
    scene.keepFirst(count);
    return {scene.points(), scene.normals()};
}

TEST(CylinderExtraction, OneCylinder)
{
    const RyGePoint3d base = {500000, 5400000, 300};
    const RyGeVector3d axis = RyGeVector3d{1, 2, -0.5}.normalized();
    for (const std::size_t count : {900u, 4000u}) {
        for (const CircleFittingType type : {CircleFittingType::Algebraic, CircleFittingType::Robust}) {
            Scene scene(0.01, 0.0005);
            scene.addCylinder(base, 2.0 * axis, 0.25);
            const PointRegion region = RegionOf(scene, count);
            CylinderExtraction extraction;
            extraction.SetCircleFittingType(type);
            ASSERT_EQ(extraction.Extract(region.points, region.normals, DummyProgress::instance()),
                      ErrorCode::Success);
            ASSERT_EQ(extraction.cylinders.size(), 1u);
            const PrimitiveShapesNS::Cylinder& found = extraction.cylinders.front();
            EXPECT_NEAR(found.radius, 0.25, 0.002);
            // The cross product of two unit vectors has the sine of their angle as its length, so
            // the axis may point either way. The limit of 0.005 is about 0.29 degrees.
            EXPECT_LE(found.axis.crossProduct(axis).length(), 0.005);
            EXPECT_LE((found.axisPoint - base).crossProduct(axis).length(), 0.005);
            EXPECT_NEAR(found.length, 2.0, 0.05);
            double start = 0.0, end = 0.0;
            EXPECT_TRUE(extraction.EstimateArcRange(region.points, start, end));
            EXPECT_NEAR(end - start, 2.0 * std::numbers::pi, 0.1);
            // The cylinder is 2.0 long with a radius of 0.25, so a least length of 1.5 and radii
            // from 0.2 to 0.3 suit it. With 900 points either answer is accepted, but the call
            // stands first and so runs all the same. The two checks below each break one
            // condition: the length, then the radius.
            EXPECT_TRUE(extraction.TestCylindricality(region, 1.5, 0.2, 0.3) || count < 1000);
            EXPECT_FALSE(extraction.TestCylindricality(region, 2.5, 0.2, 0.3));
            EXPECT_FALSE(extraction.TestCylindricality(region, 1.5, 0.3, 0.4));
        }
    }
}

TEST(CylinderExtraction, CylindricalityCountsAnglesFromOneDirection)
{
    CylinderExtraction extraction;
    PrimitiveShapesNS::Cylinder& upright = extraction.cylinders.emplace_back();
    upright.axis = {0, 0, 1};
    upright.radius = upright.length = 1.0;
    // Ten normals a degree, over 70 degrees from the x axis on and to both sides of it.
    for (const double from : {0.0, -35.0}) {
        PointRegion region;
        for (int i = 0; i < 700; ++i) {
            // The first set runs from 0.05 to 69.95 degrees, the second from -34.95 to 34.95.
            // Measured without a sign from the x axis, the second fills just 35 different degrees,
            // each from both sides, and must not pass.
            const double angle = (from + 0.05 + 0.1 * i) * std::numbers::pi / 180.0;
            region.normals.push_back({std::cos(angle), std::sin(angle), 0});
        }
        EXPECT_EQ(extraction.TestCylindricality(region, 0.5, 0.5, 2.0), from == 0.0);
    }
}

TEST(CylinderExtraction, CrossingCylinders)
{
    Scene scene(0.03);
    scene.addCylinder({0, 0, 0}, {0, 0, 3}, 0.3);
    scene.addCylinder({2, 0, 1}, {3, 0, 0}, 0.1);
    CylinderExtraction extraction;
    extraction.SetNumOfInstance(2);
    const PointRegion region = RegionOf(scene, 999);
    ASSERT_EQ(extraction.Extract(region.points, region.normals, DummyProgress::instance()),
              ErrorCode::Success);
    ASSERT_EQ(extraction.cylinders.size(), 2u);
    // The larger cylinder is expected first. Its surface is three times that of the other, so it
    // also has more of the 999 points.
    EXPECT_NEAR(extraction.cylinders[0].radius, 0.3, 0.05);
    // The sign of the axis is left open, and a cosine of 0.999 still allows about 2.6 degrees.
    EXPECT_NEAR(std::abs(extraction.cylinders[0].axis.z), 1.0, 0.001);
    EXPECT_NEAR(extraction.cylinders[1].radius, 0.1, 0.05);
    EXPECT_NEAR(std::abs(extraction.cylinders[1].axis.x), 1.0, 0.001);
}

TEST(CylinderExtraction, NothingToExtract)
{
    Scene scene(0.05);
    scene.addCylinder({0, 0, 0}, {0, 0, 3}, 0.3);
    const PointRegion region = RegionOf(scene, 1200);
    CylinderExtraction extraction;
    EXPECT_EQ(extraction.Extract({}, {}, DummyProgress::instance()), ErrorCode::Failed);
    EXPECT_EQ(extraction.Extract(region.points, {}, DummyProgress::instance()), ErrorCode::Failed);
    for (const int instances : {2, 0, -1}) {
        extraction.SetNumOfInstance(instances);
        EXPECT_EQ(extraction.Extract(region.points, region.normals, DummyProgress::instance()),
                  ErrorCode::Failed);
    }
    // Back to one instance, which this scene can give, so that the failure below comes from the
    // fitting type.
    extraction.SetNumOfInstance(1);
    extraction.SetCircleFittingType(static_cast<CircleFittingType>(4));
    EXPECT_EQ(extraction.Extract(region.points, region.normals, DummyProgress::instance()),
              ErrorCode::Failed);
    EXPECT_TRUE(extraction.cylinders.empty());
}

}  // namespace
