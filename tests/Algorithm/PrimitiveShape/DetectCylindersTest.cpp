/*
 * Runs the detection of cylinders, and the extraction of one cylinder from its section, on
 * synthetic scans whose pipes are known. A test builds a scene, hands its points over as a data
 * handle, calls the operation with default or adjusted options and compares the result with the
 * pipes. The scenes vary noise, stray points, visibility, units and place. Others hold surfaces
 * that are no cylinders, or no usable points at all.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "norvane/api/Shapes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

struct Pipe {
    RyGePoint3d base;
    RyGeVector3d axis;
    double radius;
};

/// How many of the cylinders found are the pipe: its radius within 2 %, its axis on the pipe's.
int CountOf(const Pipe& pipe, const std::vector<Cylinder>& cylinders)
{
    int count = 0;
    const RyGeVector3d axis = pipe.axis.normalized();
    for (const Cylinder& c : cylinders) {
        // For unit vectors this is the sine of the angle, so a cylinder pointing the other way
        // counts too. The limit of 0.02 is about 1.1 degrees.
        const double angle = ToRyGeVector3d(c.axis).crossProduct(axis).length();
        // Distance of the found axis point from the line of the pipe's axis. Where it lies along
        // the pipe does not matter, and the length is not compared either. For a radius of 0.08 it
        // may be 8 mm off, while the radius may differ by 1.6 mm.
        const double offset = (ToRyGePoint3d(c.axisPoint) - pipe.base).crossProduct(axis).length();
        count += std::abs(c.radius - pipe.radius) <= 0.02 * pipe.radius && angle < 0.02 &&
                 offset < 0.1 * pipe.radius;
    }
    return count;
}

TEST(DetectCylinders, FindsThePipesOfARoomOnce)
{
    // The second and third pipes run side by side, with 0.3 between their axes and so a gap of
    // 0.14, and must not be merged.
    const Pipe pipes[] = {{{1, 1, 0.05}, {0, 0, 2.9}, 0.2},
                          {{2, 0.5, 2.4}, {2.5, 0, 0}, 0.08},
                          {{2, 0.8, 2.4}, {2.5, 0, 0}, 0.08},
                          {{3.5, 3, 0.02}, {0, 0, 2.9}, 0.3},
                          {{0.3, 3.6, 1}, {3, 0.1, 0.5}, 0.1},
                          {{2.2, 2, 0.02}, {0, 0, 1.5}, 0.05},
                          // A tank wider than high.
                          {{4.2, 1.4, 0.02}, {0, 0, 0.25}, 0.6}};
    Scene scene(0.036, 0.001);
    for (const Pipe& pipe : pipes)
        scene.addCylinder(pipe.base, pipe.axis, pipe.radius);
    scene.addBox({0, 0, 0}, {5, 4, 3});
    // The size is taken after the walls were added, so the strays are a twentieth of all points,
    // not just of those on the pipes.
    scene.addClutter(scene.size() / 20, {0, 0, 0}, {5, 4, 3});
    scene.shuffle();
    ASSERT_LE(scene.size(), 100000u);

    PCDataHandle handle;
    const ScopeDataHandle owner(handle);
    ASSERT_EQ(PCDataFactory::getFactory().initializePCData(handle, scene.hostPoints(), false, nullptr),
              ErrorCode::Success);
    CylinderResult result;
    ASSERT_EQ(DetectCylinders(handle, defaultAutoCylinderOption(), result, nullptr), ErrorCode::Success);
    for (const Pipe& pipe : pipes)
        EXPECT_EQ(CountOf(pipe, result.cylinders), 1) << pipe.base.x << ' ' << pipe.base.y;
    // Each pipe was counted exactly once above, so an equal number means that nothing else was
    // reported.
    EXPECT_EQ(result.cylinders.size(), std::size(pipes));
}

TEST(DetectCylinders, HalfAPipeWithNoiseComesOnce)
{
    constexpr double spacing = 0.01;
    for (const unsigned seed : {1, 2, 3, 4, 5, 6}) {
        // The radius grows with the seed as the noise does, from 0.06 with noise of 0.003 to 0.16
        // with noise of 0.013.
        const double radius = 0.04 + 0.02 * seed;
        SCOPED_TRACE(radius);
        // From 0.3 to 1.3 spacings.
        Scene scene(spacing, (0.1 + 0.2 * seed) * spacing, seed);
        scene.addCylinder({0, 0, 0}, {0.3, 0.2, 0.8}, radius);
        std::vector<Point3d> seen = scene.hostPoints();
        // The vector (0.2, -0.3, 0) is perpendicular to the axis, as 0.2 * 0.3 - 0.3 * 0.2 = 0.
        // The plane therefore contains the axis, which starts at the origin, and cuts the pipe in
        // half lengthwise.
        std::erase_if(seen, [](const Point3d& p) { return 0.2 * p.x - 0.3 * p.y < 0.0; });
        TestData data(seen);
        CylinderResult result;
        ASSERT_EQ(DetectCylinders(data.handle, defaultAutoCylinderOption(), result, nullptr),
                  ErrorCode::Success);
        // Noise makes a thick shell of the surface, in which several similar cylinders would fit.
        // One has to come out.
        ASSERT_EQ(result.cylinders.size(), 1u);
        EXPECT_NEAR(result.cylinders[0].radius, radius, 0.03 * radius);
    }
}

TEST(DetectCylinders, UprightPipesSeenFromATripod)
{
    // A few lines of points on each; the last one leans.
    const Pipe pipes[] = {{{1.5, 1.2, 0}, {0, 0, 3}, 0.05},
                          {{2.5, 3.2, 0}, {0, 0, 3}, 0.08},
                          {{4.2, 1, 0}, {0, 0, 3}, 0.15},
                          {{1, 3.1, 0.1}, {0.4, 0, 2.8}, 0.06}};
    TripodScan scan(0.001);
    for (const Pipe& pipe : pipes)
        scan.addCylinder(pipe.base, pipe.axis, pipe.radius);
    scan.addRectangle({0, 0, 0}, {5, 0, 0}, {0, 4, 0});
    scan.addRectangle({0, 0, 0}, {5, 0, 0}, {0, 0, 3});
    // The scan is taken once all surfaces are in place, the floor and one wall included, and its
    // points are what the detection gets.
    scan.takeFrom({2.8, 2, 1.5}, 0.01);
    ASSERT_LE(scan.points().size(), 100000u);
    TestData data(scan.hostPoints());
    CylinderResult result;
    ASSERT_EQ(DetectCylinders(data.handle, defaultAutoCylinderOption(), result, nullptr), ErrorCode::Success);
    for (const Pipe& pipe : pipes)
        EXPECT_EQ(CountOf(pipe, result.cylinders), 1) << pipe.base.x << ' ' << pipe.base.y;
    EXPECT_EQ(result.cylinders.size(), std::size(pipes));
}

TEST(DetectCylinders, ComputedPointsInLevelRows)
{
    constexpr int pointsInRow = 72;
    // The points of a row are 5 degrees apart, which is 0.0175 along the circle. The rows are
    // three to five times as far from each other, so the nearest neighbours of a point lie in its
    // own row and say nothing about the direction of the axis.
    constexpr double radius = 0.2, step = 2.0 * std::numbers::pi * radius / pointsInRow;
    for (const double rowDistance : {3.0 * step, 4.0 * step, 5.0 * step}) {
        SCOPED_TRACE(rowDistance);
        std::vector<Point3d> points;
        for (double z = 0.0; z < 2.0; z += rowDistance) {
            for (int k = 0; k < pointsInRow; ++k)
                points.push_back(
                    {radius * std::cos(k * step / radius), radius * std::sin(k * step / radius), z});
        }
        TestData data(points);
        CylinderResult result;
        DetectCylinders(data.handle, defaultAutoCylinderOption(), result, nullptr);
        ASSERT_EQ(result.cylinders.size(), 1u);
        // The points are computed without noise, hence the narrow limit.
        EXPECT_NEAR(result.cylinders[0].radius, radius, 1e-6);
    }
}

TEST(DetectCylinders, EndsWhereThePipeDoesAmongStrayPoints)
{
    constexpr double length = 1.2;
    for (unsigned seed = 1; seed <= 8; ++seed) {
        SCOPED_TRACE(seed);
        Scene scene(0.02, 0.001, seed);
        scene.addCylinder({0.9, 0.5, 0.5}, {length, 0, 0}, 0.15);
        // There are as many strays as points on the pipe. The pipe runs from x = 0.9 to 2.1 in a
        // box from 0 to 3, so strays lie beyond both ends and could lengthen it.
        scene.addClutter(scene.size(), {0, 0, 0}, {3, 1, 1});
        TestData data(scene.hostPoints());
        CylinderResult result;
        ASSERT_EQ(DetectCylinders(data.handle, defaultAutoCylinderOption(), result, nullptr),
                  ErrorCode::Success);
        ASSERT_EQ(result.cylinders.size(), 1u);
        EXPECT_NEAR(result.cylinders[0].length, length, 0.05);
        // The axis point is expected at the middle of the pipe, at 0.9 + 1.2 / 2 = 1.5. An end
        // placed wrongly shifts it by half the error.
        EXPECT_NEAR(result.cylinders[0].axisPoint.x, 1.5, 0.05);
    }
}

TEST(DetectCylinders, SameInEveryUnitAndPlace)
{
    Scene scene(0.03, 0.002);
    scene.addCylinder({1, 1, 0}, {0, 0, 2}, 0.15);
    scene.addCylinder({0.1, 0.4, 1.5}, {1.8, 0, 0}, 0.08);
    scene.addSphere({1.5, 1.6, 0.6}, 0.3);
    scene.addBox({0, 0, 0}, {2, 2, 2});
    scene.shuffle();
    struct Case {
        const char* what;
        double unit;
        Vector3d origin;
    };
    const Case cases[] = {{"metres", 1, {0, 0, 0}},
                          {"millimetres", 1000, {0, 0, 0}},
                          {"survey coordinates", 1, {500000, 5200000, 300}}};
    for (const auto& [what, unit, origin] : cases) {
        SCOPED_TRACE(what);
        std::vector<Point3d> points = scene.hostPoints();
        for (Point3d& p : points)
            p = {origin.x + unit * p.x, origin.y + unit * p.y, origin.z + unit * p.z};
        TestData data(points);
        AutoCylinderOption option = defaultAutoCylinderOption();
        // This option is treated as a length in the units of the data, so it has to grow with the
        // points: by 1000 for millimetres.
        option.cylinderValue1 *= unit;
        CylinderResult result;
        ASSERT_EQ(DetectCylinders(data.handle, option, result, nullptr), ErrorCode::Success);
        ASSERT_EQ(result.cylinders.size(), 2u);
        // Sorting by radius makes the checks independent of the order of detection: the pipe of
        // 0.08 is first, that of 0.15 second.
        std::ranges::sort(result.cylinders, {}, &Cylinder::radius);
        EXPECT_NEAR(result.cylinders[0].radius, 0.08 * unit, 0.001 * unit);
        EXPECT_NEAR(result.cylinders[0].length, 1.8 * unit, 0.05 * unit);
        EXPECT_NEAR(result.cylinders[1].radius, 0.15 * unit, 0.001 * unit);
        EXPECT_NEAR(result.cylinders[1].length, 2.0 * unit, 0.05 * unit);
    }
}

TEST(DetectCylinders, BandsOfOtherSurfacesAreNone)
{
    Scene scene(0.02, 0.001);
    // A cylinder would also string the two balls together.
    scene.addSphere({0, 0, 1}, 0.3);
    scene.addSphere({0.8, 0, 1}, 0.3);
    scene.addCone({2, 0, 0}, {0, 0, 0.5}, 0.35, 0.15);
    // A short piece of this tube is nearly a cylinder of radius 0.15, but it bends along a ring of
    // radius 0.5.
    scene.addTorus({4, 0, 0}, {0, 0, 1}, {0.5, 0, 0}, 0.15);
    TestData data(scene.hostPoints());
    CylinderResult result;
    EXPECT_EQ(DetectCylinders(data.handle, defaultAutoCylinderOption(), result, nullptr), ErrorCode::Success);
    EXPECT_TRUE(result.cylinders.empty());
}

TEST(DetectCylinders, NothingToFind)
{
    Scene scene(0.05, 0.001);
    scene.addBox({0, 0, 0}, {5, 4, 3});
    PCDataHandle handle, empty, coinciding;
    const ScopeDataHandle owner(handle), otherOwner(coinciding);
    PCDataFactory& factory = PCDataFactory::getFactory();
    ASSERT_EQ(factory.initializePCData(handle, scene.hostPoints(), false, nullptr), ErrorCode::Success);
    // Fifty points built alike, all at one place: there is data, but it has no extent.
    ASSERT_EQ(factory.initializePCData(coinciding, std::vector<Point3d>(50), false, nullptr),
              ErrorCode::Success);

    CylinderResult result;
    // One entry is put in beforehand. It must survive both the refusals and the successful run
    // that finds nothing, so the list is not cleared by any of these calls.
    result.cylinders.resize(1);
    const AutoCylinderOption option = defaultAutoCylinderOption();
    EXPECT_EQ(DetectCylinders(handle, option, result, nullptr), ErrorCode::Success);
    // This handle was never filled.
    EXPECT_EQ(DetectCylinders(empty, option, result, nullptr), ErrorCode::InvalidInput);
    EXPECT_EQ(DetectCylinders(coinciding, option, result, nullptr), ErrorCode::InvalidInput);
    EXPECT_EQ(result.cylinders.size(), 1u);
}

TEST(DetectCylinders, SectionOfFewPointsInAnyUnit)
{
    for (const double unit : {1.0, 1000.0}) {
        // Some 31 points around the pipe and 33 along it, so roughly a thousand. The option stays
        // at its default in both units, unlike in the detection test above.
        Scene scene(0.06 * unit, 0.002 * unit);
        scene.addCylinder({0, 0, 0}, {0, 0, 2 * unit}, 0.3 * unit);
        TestData data(scene.hostPoints());
        Cylinder cylinder;
        ASSERT_EQ(ExtractCylinder_Multiple(data.handle, defaultCylinderExtractOption(), cylinder, nullptr),
                  ErrorCode::Success);
        EXPECT_NEAR(cylinder.length, 2.0 * unit, 0.05 * unit);
        EXPECT_NEAR(cylinder.axisPoint.z, 1.0 * unit, 0.05 * unit);
    }
}

TEST(DetectCylinders, ExtractCylinderFromItsSection)
{
    Scene scene(0.02, 0.001);
    scene.addCylinder({500000, 5400000, 300}, {0, 1, 1}, 0.2);
    PCDataHandle handle;
    const ScopeDataHandle owner(handle);
    ASSERT_EQ(PCDataFactory::getFactory().initializePCData(handle, scene.hostPoints(), false, nullptr),
              ErrorCode::Success);

    Cylinder cylinder;
    CylindersExtractOption option = defaultCylinderExtractOption();
    option.computeExtent = true;
    ASSERT_EQ(ExtractCylinder_Multiple(handle, option, cylinder, nullptr), ErrorCode::Success);
    EXPECT_NEAR(cylinder.radius, 0.2, 0.001);
    // The axis (0, 1, 1) is the pipe's whole extent, not just its direction, so the length is the
    // square root of 2.
    EXPECT_NEAR(cylinder.length, std::sqrt(2.0), 0.03);
    // Neighbours 0.02 apart on a radius of 0.2 are 0.1 radians apart, so the range of a full pipe
    // may fall a little short of 6.28.
    EXPECT_GT(cylinder.endAngle - cylinder.startAngle, 6.0);
    // Asking for two cylinders where there is one must fail and leave the earlier result
    // untouched.
    option.numOfInstance = 2;
    cylinder.radius = 7.0;
    EXPECT_EQ(ExtractCylinder_Multiple(handle, option, cylinder, nullptr), ErrorCode::Failed);
    EXPECT_EQ(cylinder.radius, 7.0);
}

TEST(DetectCylinders, RobustSectionAmongStrayPoints)
{
    // One in five; of 800 and of 8,000 points, which get their first axis in two ways.
    constexpr double radius = 0.2, noise = 0.03 * radius;
    for (const double spacing : {0.05, 0.016}) {
        for (const unsigned seed : {1, 2, 3, 4, 5}) {
            SCOPED_TRACE(seed);
            Scene scene(spacing, noise, seed);
            scene.addCylinder({1, 1, 0}, {0.3, 0.4, 1.5}, radius);
            // A quarter as many strays as points makes one in five of the total. Their box reaches
            // 0.2 beyond the pipe to each side in x and y.
            scene.addClutter(scene.size() / 4, {0.6, 0.6, 0}, {1.7, 1.8, 1.5});
            TestData data(scene.hostPoints());
            CylindersExtractOption option = defaultCylinderExtractOption();
            option.circleFittingType = CircleFittingType::Robust;
            Cylinder cylinder;
            ASSERT_EQ(ExtractCylinder_Multiple(data.handle, option, cylinder, nullptr), ErrorCode::Success);
            EXPECT_NEAR(cylinder.radius, radius, 0.05 * radius);
        }
    }
}

}  // namespace
}  // namespace Norvane::Ko
