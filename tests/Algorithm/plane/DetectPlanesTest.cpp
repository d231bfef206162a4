/*
 * Runs plane detection, principal axis estimation and the growing of a single plane on synthetic
 * scans whose walls are known. Walls are turned into a shuffled scene, the scene's points into a
 * data handle, and the planes found are matched back to the walls by angle and offset. Besides
 * rooms, houses and sparse line scans there are clouds that hold no plane, or that tempt the
 * search with dense clumps. Several tests also pin down that repeated runs on one handle agree and
 * that failed calls leave their output alone.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>

#include "norvane/Algorithm/plane/AutoPlaneDetectHandle.h"
#include "norvane/api/Planes.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/House.h"
#include "tests/support/LineScan.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

constexpr double degree = 0.017453292519943295;

// A parallelogram given by one corner and two sides that start there. The sides must not be
// parallel or zero, as the normal comes from their cross product.
struct Wall {
    RyGePoint3d corner;
    RyGeVector3d side1, side2;

    RyGeVector3d normal() const { return side1.crossProduct(side2).normalized(); }
    double area() const { return side1.crossProduct(side2).length(); }
};

/// The planes found that are the wall: normal within 0.3 degrees, offset within a centimetre.
std::vector<const Plane*> Matches(const Wall& wall, const std::vector<Plane>& planes)
{
    std::vector<const Plane*> matches;
    for (const Plane& plane : planes) {
        // For unit vectors the length of the cross product is the sine of the angle between them.
        // It is the same for a flipped normal, so planes match whichever way they face.
        const double sine = ToRyGeVector3d(plane.normal).crossProduct(wall.normal()).length();
        // Only the distance across the wall counts. A plane that lies in the wall's plane but
        // beside the wall matches as well, so tests that need the extent check the number of
        // points too.
        const double offset = (ToRyGePoint3d(plane.centre) - wall.corner).dotProduct(wall.normal());
        if (sine < std::sin(0.3 * degree) && std::abs(offset) < 0.01) matches.push_back(&plane);
    }
    return matches;
}

std::vector<Wall> SidesOfRoom(const RyGePoint3d& corner)
{
    // The order of the sides returned is floor, ceiling, y = 0, y = 4, x = 0 and x = 6, relative
    // to the corner. GrowsOnePlaneFromAPoint relies on it when it takes index 3 for the wall at y
    // = 4.
    const RyGeVector3d x = {6, 0, 0}, y = {0, 4, 0}, z = {0, 0, 3};
    return {{corner, x, y},     {corner + z, x, y}, {corner, x, z},
            {corner + y, x, z}, {corner, y, z},     {corner + x, y, z}};
}

Scene ScanOf(const std::vector<Wall>& walls, double spacing, double noise)
{
    Scene scene(spacing, noise);
    for (const Wall& wall : walls)
        scene.addRectangle(wall.corner, wall.side1, wall.side2);
    // Without this the points would come wall by wall, an order that could help the detection.
    scene.shuffle();
    return scene;
}

PlaneDetectOption AllPlanes()
{
    // The vertical direction is set but stays without effect until a test turns useDirection on.
    PlaneDetectOption option = defaultPlaneDetectOption({0, 0, 1}, 0.0);
    option.useAbsoluteDistance = false;
    option.filterSmallPlanes = true;
    option.useDirection = false;
    return option;
}

TEST(DetectPlanes, SixSidesOfARoom)
{
    // The second corner puts the same room at map coordinates, where too little precision would
    // blur the walls.
    for (const RyGePoint3d& corner : {RyGePoint3d{0, 0, 0}, {500000, 5000000, 300}}) {
        const std::vector<Wall> walls = SidesOfRoom(corner);
        const Scene scene = ScanOf(walls, 0.035, 0.002);
        TestData data(scene.hostPoints());
        PlaneResult result;
        std::vector<PlaneEdge> edges;
        ASSERT_EQ(DetectPlanes(data.handle, AllPlanes(), result, edges, nullptr), ErrorCode::Success);
        ASSERT_EQ(result.planes.size(), 6u);
        const auto bySize = [](const Plane& a, const Plane& b) { return a.points.size() > b.points.size(); };
        EXPECT_TRUE(std::is_sorted(result.planes.begin(), result.planes.end(), bySize));
        for (const Wall& wall : walls) {
            const std::vector<const Plane*> matches = Matches(wall, result.planes);
            ASSERT_EQ(matches.size(), 1u);
            // The six sides measure 2 * (24 + 18 + 12) = 108 in all. The floor, for instance,
            // should get 24 / 108 = 22 percent of the points, give or take 12 percent of that
            // number.
            const double share = wall.area() / 108.0;
            EXPECT_NEAR(static_cast<double>(matches[0]->points.size()),
                        share * static_cast<double>(scene.size()),
                        0.12 * share * static_cast<double>(scene.size()));
        }

        PlaneDetectOption upright = AllPlanes();
        // With the vertical as direction only planes parallel to it remain: the four walls,
        // without floor and ceiling.
        upright.useDirection = true;
        PlaneResult walls4, again;
        ASSERT_EQ(DetectPlanes(data.handle, upright, walls4, edges, nullptr), ErrorCode::Success);
        EXPECT_EQ(walls4.planes.size(), 4u);
        // Runs the first detection once more after one with other options, to show that nothing
        // left in the handle changes the outcome.
        ASSERT_EQ(DetectPlanes(data.handle, AllPlanes(), again, edges, nullptr), ErrorCode::Success);
        for (std::size_t i = 0; i < 6; ++i)
            EXPECT_EQ(again.planes[i].points.size(), result.planes[i].points.size());
    }
}

TEST(DetectPlanes, FacesOfAHouse)
{
    const double distance = 0.01;
    const House house(0.063, 1, 1);
    std::vector<Point3d> points = house.scene().hostPoints();
    // A single far point stretches the extent of the cloud to hundreds of metres, which must not
    // coarsen the search for the faces.
    points.push_back({300, 200, 100});  // through a window
    TestData data(points);
    PlaneDetectOption option = AllPlanes();
    option.useAbsoluteDistance = true;
    option.absoluteDistance = distance;
    PlaneResult result, again;
    std::vector<PlaneEdge> edges;
    ASSERT_EQ(DetectPlanes(data.handle, option, result, edges, nullptr), ErrorCode::Success);
    const std::vector<FoundFace> found = CompareFaces(house, result.planes, distance);
    for (std::size_t i = 0; i < found.size(); ++i) {
        SCOPED_TRACE(testing::Message() << "face " << i);
        // Faces with at most 1100 points are expected not to be found at all, so the limit works
        // in both directions. Changing the spacing or the seed of the house shifts which faces it
        // separates.
        const bool isLarge = house.faces()[i].points.size() > 1100;
        EXPECT_EQ(found[i].times, isLarge ? 1 : 0);
        if (!isLarge) continue;
        EXPECT_LE(found[i].angle, 0.2);
        EXPECT_LE(found[i].offset, 0.002);
        EXPECT_GE(found[i].share, 0.97);
    }

    ASSERT_EQ(DetectPlanes(data.handle, option, again, edges, nullptr), ErrorCode::Success);
    ASSERT_EQ(again.planes.size(), result.planes.size());
    for (std::size_t i = 0; i < again.planes.size(); ++i) {
        // Compared exactly, not within a tolerance: a second run has to repeat the same planes
        // with the same points in the same order.
        EXPECT_EQ(ToRyGeVector3d(again.planes[i].normal), ToRyGeVector3d(result.planes[i].normal));
        EXPECT_EQ(ToRyGePoint3dVector(again.planes[i].points), ToRyGePoint3dVector(result.planes[i].points));
    }
}

TEST(DetectPlanes, FlatClouds)
{
    // Without noise the ground has no extent in z and the wall none in x, so the cloud's bounding
    // box is flat.
    const Wall ground = {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}}, wall = {{2, 0, 0}, {0, 7, 0}, {0, 0, 3}};
    for (const Wall& only : {ground, wall}) {
        for (const double noise : {0.0, 0.001}) {
            const Scene scene = ScanOf({only}, 0.05, noise);
            TestData data(scene.hostPoints());
            PlaneResult result;
            std::vector<PlaneEdge> edges;
            ASSERT_EQ(DetectPlanes(data.handle, AllPlanes(), result, edges, nullptr), ErrorCode::Success);
            ASSERT_EQ(result.planes.size(), 1u);
            // Multiplying before dividing keeps the integer arithmetic from rounding 99 / 100 down
            // to zero.
            EXPECT_GE(result.planes[0].points.size(), scene.size() * 99 / 100);
        }
    }
}

TEST(DetectPlanes, LinesFarApart)
{
    for (const double ratio : {10.0, 15.0, 25.0}) {
        for (const double noise : {0.0005, 0.004}) {
            SCOPED_TRACE(testing::Message() << "ratio " << ratio << ", noise " << noise);
            TestData data(LineScan(ratio, noise).points);
            PlaneDetectOption option = AllPlanes();
            // The faces of a sparse scan may hold few points, so the size filter is off and the
            // count of exactly four also rules out small false planes.
            option.filterSmallPlanes = false;
            PlaneResult result;
            std::vector<PlaneEdge> edges;
            ASSERT_EQ(DetectPlanes(data.handle, option, result, edges, nullptr), ErrorCode::Success);
            ASSERT_EQ(result.planes.size(), 4u);
            const RyGeVector3d x = {2, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1.5};
            // The faces are those of a passage 2 wide, 1 deep and 1.5 high: floor, ceiling and
            // both sides. No planes are expected at its ends, y = 0 and y = 1.
            for (const Wall& face :
                 {Wall{{0, 0, 0}, x, y}, {{0, 0, 1.5}, x, y}, {{0, 0, 0}, y, z}, {{2, 0, 0}, y, z}})
                EXPECT_EQ(Matches(face, result.planes).size(), 1u);
        }
    }
}

// A line lies in infinitely many planes and a single place in even more, so whatever plane is
// fitted would be arbitrary. Detection has to fail instead of returning one of them.
TEST(DetectPlanes, NoPlaneThroughALineOrASinglePlace)
{
    const std::vector<RyGePoint3d> corners = {{0, 0, 0}, {500000, 5000000, 300}};
    for (const RyGePoint3d& corner : corners) {
        for (const double length : {0.0, 200.0}) {
            for (const double noise : {0.0, 0.002}) {
                SCOPED_TRACE(testing::Message() << "length " << length << ", noise " << noise);
                std::mt19937 random(1);
                std::normal_distribution<double> deviation;
                std::vector<Point3d> points;
                for (int i = 0; i < 20000; ++i) {
                    // A length of 0 puts all points in one place. With 200 they are 0.01 apart
                    // along (0.6, 0.8, 0), which has length 1. The noise of 0.002 is well below
                    // the distance of 0.01 passed to the options.
                    const double along = length * i / 20000.0;
                    points.push_back({corner.x + 0.6 * along + noise * deviation(random),
                                      corner.y + 0.8 * along + noise * deviation(random),
                                      corner.z + noise * deviation(random)});
                }
                TestData data(points);
                PlaneDetectOption option = defaultPlaneDetectOption({0, 0, 1}, 0.01);
                option.useDirection = false;
                PlaneResult result;
                std::vector<PlaneEdge> edges;
                EXPECT_EQ(DetectPlanes(data.handle, option, result, edges, nullptr), ErrorCode::Failed);
            }
        }
    }
}

TEST(DetectPlanes, NoPlaneThroughAClump)
{
    struct Case {
        const char* name;
        RyGePoint3d clump;
    };
    // The clump has 20000 points within a few centimetres, so a plane at any angle through it
    // collects a lot of points, and the clutter adds more along the way. Such planes must lose
    // against the six real sides, whether the clump floats in the room or sits on the wall at y =
    // 0.
    const RyGePoint3d station = {2.9, 2.1, 1.4};
    for (const Case& c : {Case{"around the scanner", station}, Case{"on a wall", {3.5, 0.0, 1.2}}}) {
        SCOPED_TRACE(c.name);
        TripodScan scan(0.002);
        scan.addBox({0, 0, 0}, {6, 4, 3});
        scan.takeFrom(station, 0.015);
        std::vector<Point3d> points = scan.hostPoints();
        std::mt19937 random(1);
        // Clutter leads from the clump to all sides.
        std::uniform_real_distribution<double> clutter(-1.0, 1.0);
        // The clutter reaches 1 to each side of the station, which keeps it inside the room: z,
        // for example, runs from 0.4 to 2.4. It stays around the station in both cases, wherever
        // the clump is.
        for (int i = 0; i < 15000; ++i)
            points.push_back(
                {station.x + clutter(random), station.y + clutter(random), station.z + clutter(random)});
        std::normal_distribution<double> clump(0.0, 0.02);
        for (int i = 0; i < 20000; ++i)
            points.push_back(
                {c.clump.x + clump(random), c.clump.y + clump(random), c.clump.z + clump(random)});

        TestData data(points);
        PlaneDetectOption option = defaultPlaneDetectOption({0, 0, 1}, 0.03);
        option.useDirection = false;
        option.filterSmallPlanes = true;
        option.minPlaneSizePercent = 3.0;
        PlaneResult result;
        std::vector<PlaneEdge> edges;
        ASSERT_EQ(DetectPlanes(data.handle, option, result, edges, nullptr), ErrorCode::Success);
        EXPECT_EQ(result.planes.size(), 6u);
        for (const Wall& wall : SidesOfRoom({0, 0, 0}))
            EXPECT_EQ(Matches(wall, result.planes).size(), 1u);
    }
}

TEST(DetectPlanes, FewPoints)
{
    std::vector<Point3d> points;
    for (const std::size_t count : {3, 4, 9}) {
        // The list grows from round to round. The points zigzag over three columns 0.1 apart, so
        // from the second point on they aren't all on one line.
        while (points.size() < count)
            points.push_back({0.1 * static_cast<double>(points.size() % 3), 1.0 * points.size(), 0});
        TestData data(points);
        PlaneResult result;
        // A placeholder entry shows whether a failing call touches the result; it must still be
        // there afterwards.
        result.planes.resize(1);
        std::vector<PlaneEdge> edges;
        // Fewer than four points are refused as input, while four or nine are accepted but yield
        // no plane.
        EXPECT_EQ(DetectPlanes(data.handle, AllPlanes(), result, edges, nullptr),
                  count < 4 ? ErrorCode::InvalidInput : ErrorCode::Failed);
        EXPECT_EQ(result.planes.size(), 1u);
    }
}

TEST(DetectPlanes, PrincipalAxes)
{
    const double turn = 30 * degree;
    const RyGeVector3d along = {std::cos(turn), std::sin(turn), 0};
    // The floor's second side is along turned by 90 degrees. Floor and wall share the edge along,
    // so this is the one horizontal direction that both normals leave for the first axis.
    const Wall floor = {{0, 0, 0}, 5.0 * along, 5.0 * RyGeVector3d{-along.y, along.x, 0}},
               wall = {{0, 0, 0}, 5.0 * along, {0, 0, 2.5}};
    TestData data(ScanOf({floor, wall}, 0.03, 0.001).hostPoints());
    PrincipalAxisResult axes;
    ASSERT_EQ(EstimatePrincipalAxis(data.handle, axes, nullptr), ErrorCode::Success);
    const RyGeVector3d a = ToRyGeVector3d(axes.firstAxis), b = ToRyGeVector3d(axes.secondAxis),
                       c = ToRyGeVector3d(axes.thirdAxis);
    EXPECT_LE(a.crossProduct(along).length(), std::sin(0.3 * degree));
    EXPECT_NEAR(std::abs(c.z), 1.0, 1e-5);
    // The axes form a right-handed system: first cross second is third.
    EXPECT_LE((a.crossProduct(b) - c).length(), 1e-9);

    // Two level floors have only the vertical as a common normal, so nothing fixes the horizontal
    // axes.
    TestData storeys(ScanOf({floor, {{0, 0, 3}, floor.side1, floor.side2}}, 0.05, 0.001).hostPoints());
    PCDataHandle empty;
    EXPECT_EQ(EstimatePrincipalAxis(storeys.handle, axes, nullptr), ErrorCode::Failed);
    EXPECT_EQ(EstimatePrincipalAxis(empty, axes, nullptr), ErrorCode::Failed);
    // Both failed calls above have to leave the axes of the successful one in place.
    EXPECT_EQ(ToRyGeVector3d(axes.firstAxis), a);
}

TEST(DetectPlanes, GrowsOnePlaneFromAPoint)
{
    const std::vector<Wall> walls = SidesOfRoom({0, 0, 0});
    const Scene scene = ScanOf(walls, 0.04, 0.002);
    PCDataDefault data(scene.hostPoints());
    data.getNormals();
    AutoPlaneOption option = defaultAutoPlaneOption();
    option.filterSmallPlanes = false;
    PlaneInfo plane;
    // The start point is the middle of the wall at y = 4, and the direction passed along is that
    // wall's normal.
    ASSERT_EQ(AutoPlaneDetectHandle::ExtendOnePlane(data, option, {3, 4, 1.5}, {0, 1, 0}, true, plane,
                                                    DummyProgress::instance()),
              ErrorCode::Success);
    // The normals near an edge of the room are those of neither wall.
    const double own = walls[3].area() / 108.0 * static_cast<double>(scene.size());
    EXPECT_NEAR(static_cast<double>(plane.points.size()), own, 0.1 * own);
    EXPECT_NEAR(std::abs(plane.normal.y), 1.0, 1e-5);
    EXPECT_NEAR(plane.centre.y, 4.0, 0.002);
    // This point is 5 beyond the wall, where no points lie from which a plane could grow.
    EXPECT_EQ(AutoPlaneDetectHandle::ExtendOnePlane(data, option, {3, 9, 1.5}, {0, 1, 0}, true, plane,
                                                    DummyProgress::instance()),
              ErrorCode::Failed);
    PCDataDefault none(std::vector<Point3d>{});
    EXPECT_EQ(AutoPlaneDetectHandle::ExtendOnePlane(none, option, {3, 4, 1.5}, {0, 1, 0}, false, plane,
                                                    DummyProgress::instance()),
              ErrorCode::Failed);

    // The wall holds a ninth of the room.
    option.filterSmallPlanes = true;
    // The wall's share is 18 / 108, or 16.7 percent, which lies between the two limits: 5 keeps
    // the plane and 20 drops it.
    for (const double percent : {5.0, 20.0}) {
        option.minPlaneSizePercent = percent;
        // Fresh in each round, so that points of an earlier plane can't pass for a result. A plane
        // dropped by the filter still counts as Success and is recognised only by its empty point
        // list.
        PlaneInfo filtered;
        ASSERT_EQ(AutoPlaneDetectHandle::ExtendOnePlane(data, option, {3, 4, 1.5}, {0, 1, 0}, true, filtered,
                                                        DummyProgress::instance()),
                  ErrorCode::Success);
        EXPECT_EQ(filtered.points.empty(), percent == 20.0);
    }
}

}  // namespace
}  // namespace Norvane::Ko
