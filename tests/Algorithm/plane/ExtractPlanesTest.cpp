/*
 * Runs the plane extraction calls of the API on artificial point clouds whose true shape is known,
 * and compares the planes, corners and boundaries found with that shape. Each test builds its own
 * points from a scene, a simulated scan or a plain loop, wraps them in a TestData and passes its
 * handle to the call. The options decide which parts of the result are filled, so a test sets them
 * to suit what it reads afterwards. A failed call ends most tests at once, since what follows
 * would read a result that was never made.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <limits>
#include <random>

#include "norvane/api/Planes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/House.h"
#include "tests/support/LineScan.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

/// How many of the corners of a box have a point within `distance`.
int CornersNear(const std::vector<Point3d>& points, const RyGePoint3d& low, const RyGePoint3d& high,
                double distance)
{
    int count = 0;
    for (int corner = 0; corner < 8; ++corner) {
        // The three bits of `corner` choose between low and high on x, y and z. Corner 5, binary
        // 101, is (high.x, low.y, high.z).
        const RyGePoint3d p = {corner & 1 ? high.x : low.x, corner & 2 ? high.y : low.y,
                               corner & 4 ? high.z : low.z};
        // any_of yields a bool, so a corner adds one however many points lie near it, and a count
        // of 8 means that no corner was missed.
        count += std::ranges::any_of(
            points, [&](const Point3d& q) { return ToRyGePoint3d(q).distanceTo(p) <= distance; });
    }
    return count;
}

TEST(ExtractPlanes, RoomWithItsEdgesAndRims)
{
    const RyGePoint3d low = {10, 20, 5}, high = {14, 23, 7.5};
    Scene scene(0.035, 0.002);
    scene.addBox(low, high);
    scene.shuffle();
    std::vector<Point3d> points = scene.hostPoints();
    // Must neither become a seventh plane nor pull a corner away from the room.
    points.push_back({300, 200, 100});  // through a window
    TestData data(points);
    PlaneResult result;
    AutoPlaneOption option = defaultAutoPlaneOption();
    ASSERT_EQ(AutoExtractPlane(data.handle, option, result, nullptr), ErrorCode::Success);
    ASSERT_EQ(result.planes.size(), 6u);
    EXPECT_EQ(result.edges.size(), 12u);
    EXPECT_EQ(CornersNear(result.vertices, low, high, 0.15), 8);
    for (const Plane& plane : result.planes) {
        // The default options are expected to leave the points out of the planes. The second run
        // sets secondBoundaryFlag before it compares their numbers.
        EXPECT_TRUE(plane.points.empty());
        EXPECT_GE(plane.boundaryPoints.size(), 4u);
        EXPECT_GE(plane.curves.size(), 4u);
    }

    PlaneResult plain;
    option.computeBoundary = false;
    option.secondBoundaryFlag = true;
    ASSERT_EQ(AutoExtractPlane(data.handle, option, plain, nullptr), ErrorCode::Success);
    // Has to be fatal, because front(), back() and planes[0] below are undefined on an empty
    // vector.
    ASSERT_EQ(plain.planes.size(), 6u);
    EXPECT_GE(plain.planes.front().points.size(), plain.planes.back().points.size());
    EXPECT_TRUE(plain.edges.empty() && plain.planes[0].curves.empty());
}

/// Hosts that list the values rely on the order of the fields.
TEST(ExtractPlanes, OrderOfTheOptions)
{
    // Values go to the fields by position: the seventh, 12, must reach minVoxelPoints and the last
    // must reach secondBoundaryFlag. A new field ahead of these shifts all that follow, which
    // fails a check below or doesn't compile, as a constant such as 0.5 can't narrow to an int or
    // bool.
    const AutoPlaneOption option = {8.0, 1.5,  true,  0.02, false, 0.5, 12,    4.0,
                                    5.0, 15.0, false, 7.0,  2,     0.3, false, true};
    EXPECT_EQ(option.minVoxelPoints, 12);
    EXPECT_EQ(option.polyhedronFactor2, 15.0);
    EXPECT_FALSE(option.polyhedronFlag);
    EXPECT_EQ(option.polyhedronFactor3, 7.0);
    EXPECT_EQ(option.boundaryMode, 2);
    EXPECT_TRUE(option.secondBoundaryFlag);
}

TEST(ExtractPlanes, CornersAreTheSameInEveryUnit)
{
    Scene scene(0.005, 0.0002);
    scene.addBox({0, 0, 0}, {0.3, 0.3, 0.3});
    scene.shuffle();
    std::vector<Point3d> corners[2];
    for (const double unit : {1.0, 1000.0}) {
        std::vector<Point3d> points = scene.hostPoints();
        for (Point3d& p : points)
            p = {unit * p.x, unit * p.y, unit * p.z};
        TestData data(points);
        PlaneResult result;
        ASSERT_EQ(AutoExtractPlane(data.handle, {}, result, nullptr), ErrorCode::Success);
        // Dividing by the unit undoes the scaling, so the cube with a side of 300 can be compared
        // with the one of 0.3.
        for (const Point3d& p : result.vertices)
            corners[unit == 1.0 ? 0 : 1].push_back({p.x / unit, p.y / unit, p.z / unit});
    }
    EXPECT_EQ(CornersNear(corners[0], {0, 0, 0}, {0.3, 0.3, 0.3}, 0.03), 8);
    // Corners are paired by index, so both runs must also list them in the same order. They may
    // miss the true corners by 0.03, but each other by less than 0.001.
    ASSERT_EQ(corners[0].size(), corners[1].size());
    for (std::size_t i = 0; i < corners[0].size(); ++i)
        EXPECT_LT(ToRyGePoint3d(corners[0][i]).distanceTo(ToRyGePoint3d(corners[1][i])), 0.001);
}

/// A room with a cupboard and with pipes of this radius along the ceiling and upright, if any.
template <class Scan>
void AddRoom(Scan& scan, double pipeRadius)
{
    scan.addBox({0, 0, 0}, {6, 4, 3});
    scan.addBox({4, 3.3, 0}, {5.2, 3.95, 2});
    if (pipeRadius == 0.0) return;
    // Adding the radius to y keeps the near side of a pipe at a fixed distance from the wall at y
    // = 0. With a radius of 0.2 the first pipe spans y from 0.3 to 0.7 and the second from 1.1 to
    // 1.5.
    scan.addCylinder({0.1, 0.3 + pipeRadius, 2.3}, {5.8, 0, 0}, pipeRadius);
    scan.addCylinder({0.1, 1.1 + pipeRadius, 2.5}, {5.8, 0, 0}, pipeRadius);
    scan.addCylinder({0.8, 2.6, 0}, {0, 0, 3}, pipeRadius);
}

/// Whether a point lies on one of the planes in which the room and its cupboard have their sides.
bool IsOnSide(const Point3d& p)
{
    const auto isNear = [](double coordinate, std::initializer_list<double> sides) {
        return std::ranges::any_of(sides, [&](double side) { return std::abs(coordinate - side) < 0.02; });
    };
    // One matching coordinate is enough, and the direction of the plane isn't looked at. A centre
    // at (3, 0.01, 1.5) passes by its y, while (3, 0.5, 2.3), on the axis of a pipe of radius 0.2,
    // fails on all three.
    return isNear(p.x, {0, 4, 5.2, 6}) || isNear(p.y, {0, 3.3, 3.95, 4}) || isNear(p.z, {0, 2, 3});
}

TEST(ExtractPlanes, PipesAreNoPlanes)
{
    // Index 0 belongs to the even scene, 1 to the tripod. These bounds hold for the room without
    // pipes, whose own counts then replace them as bounds for the rooms with pipes. Radius 0.0
    // must therefore stay first in the list below.
    std::size_t fewest[2] = {10, 8};
    for (const double radius : {0.0, 0.03, 0.08, 0.2}) {
        Scene scene(0.04, 0.002);
        AddRoom(scene, radius);
        scene.shuffle();
        TripodScan scan(0.002);
        AddRoom(scan, radius);
        scan.takeFrom({2.6, 1.9, 1.5}, 0.014);
        for (const bool fromTripod : {false, true}) {
            SCOPED_TRACE(testing::Message() << "radius " << radius << (fromTripod ? ", tripod" : ", even"));
            TestData data(fromTripod ? scan.hostPoints() : scene.hostPoints());
            AutoPlaneOption option = defaultAutoPlaneOption();
            option.computeBoundary = false;
            PlaneResult result;
            ASSERT_EQ(AutoExtractPlane(data.handle, option, result, nullptr), ErrorCode::Success);
            EXPECT_TRUE(std::ranges::all_of(result.planes, IsOnSide, &Plane::centre));
            // The shadow of a pipe may part a wall.
            EXPECT_GE(result.planes.size(), fewest[fromTripod]);
            if (radius == 0.0) fewest[fromTripod] = result.planes.size();
        }
    }
}

TEST(ExtractPlanes, PartsOfAVaultAreNoPlanes)
{
    // So dense that a flat strip of it bends by less than ten degrees.
    TripodScan scan(0.001);
    scan.addCylinder({0, 0, 0}, {4, 0, 0}, 4.0);
    // At z = -2 the vault of radius 4 is sqrt(16 - 4) = 3.464 wide on either side of its axis, so
    // a floor reaching to 3.46 just fits inside. The label returned here later tells how many
    // points of the scan belong to the floor.
    const int floor = scan.addRectangle({0, -3.46, -2}, {4, 0, 0}, {0, 6.92, 0});
    scan.takeFrom({2, 0, -0.5}, 0.014);
    TestData data(scan.hostPoints());
    AutoPlaneOption option = defaultAutoPlaneOption();
    option.computeBoundary = false;
    option.secondBoundaryFlag = true;
    PlaneResult result;
    ASSERT_EQ(AutoExtractPlane(data.handle, option, result, nullptr), ErrorCode::Success);
    ASSERT_EQ(result.planes.size(), 1U);
    EXPECT_GE(result.planes[0].points.size(), std::ranges::count(scan.labels(), floor));
}

TEST(ExtractPlanes, BothFacesOfAThinWallComeWhole)
{
    // Cells of the search hold points of both.
    TripodScan scan(0.002);
    scan.addBox({0, 0, 0}, {4.5, 7, 2.6});
    // The wall lies between x = 4.5 and x = 4.65. Of the twelve faces of both boxes, those at y =
    // 0, y = 7, z = 0 and z = 2.6 continue each other, which leaves 12 - 4 = 8 planes.
    scan.addBox({4.65, 0, 0}, {8, 7, 2.6});
    scan.takeFrom({2, 1.6, 1.6}, 0.02);
    scan.takeFrom({6.1, 5.2, 1.6}, 0.02);
    TestData data(scan.hostPoints());
    AutoPlaneOption option = defaultAutoPlaneOption();
    option.computeBoundary = false;
    PlaneResult result;
    ASSERT_EQ(AutoExtractPlane(data.handle, option, result, nullptr), ErrorCode::Success);
    // Floors, ceilings and two walls of one room go on in the other.
    EXPECT_EQ(result.planes.size(), 8U);
}

TEST(ExtractPlanes, FacesOfAHouseInACoarseScan)
{
    const House house(0.08, 2, 3);
    TestData data(house.scene().hostPoints());
    AutoPlaneOption option = defaultAutoPlaneOption();
    option.computeBoundary = false;
    option.secondBoundaryFlag = true;
    PlaneResult result;
    ASSERT_EQ(AutoExtractPlane(data.handle, option, result, nullptr), ErrorCode::Success);
    // Faces are counted rather than planes, so a face that was found in several parts counts once.
    const std::vector<FoundFace> faces = CompareFaces(house, result.planes, 0.02);
    // A face may share its cells with others; what one plane leaves there begins another.
    EXPECT_GE(std::ranges::count_if(faces, [](const FoundFace& face) { return face.times > 0; }), 25);
}

TEST(ExtractPlanes, WallsOfWideLowHalls)
{
    const RyGePoint3d high = {40, 27, 3};
    for (const unsigned seed : {1U, 2U, 3U}) {
        SCOPED_TRACE(seed);
        std::mt19937 engine(seed);
        std::uniform_real_distribution<double> share(0.0, 1.0);
        std::normal_distribution<double> noise(0.0, 0.005);
        const double floor = high.x * high.y, longWall = high.x * high.z, shortWall = high.y * high.z;
        std::vector<Point3d> points;
        while (points.size() < 100000) {
            // Picks a pair of opposite faces in proportion to its area, which gives all faces the
            // same density. The areas are 1080, 120 and 81, so a value of 1100 falls on a long
            // wall, and the two short walls together get only about 6 % of the points.
            const double side = share(engine) * (floor + longWall + shortWall);
            const double off = noise(engine), opposite = share(engine) < 0.5 ? 0.0 : 1.0;
            // Braced initialisers are evaluated from left to right, so the draws keep their order
            // and a seed repeats its points. One of the three coordinates is then overwritten to
            // put the point on its face.
            Point3d p = {high.x * share(engine), high.y * share(engine), high.z * share(engine)};
            if (side < floor) {
                p.z = high.z * opposite + off;
            } else if (side < floor + longWall) {
                p.y = high.y * opposite + off;
            } else {
                p.x = high.x * opposite + off;
            }
            points.push_back(p);
        }
        TestData data(points);
        AutoPlaneOption option = defaultAutoPlaneOption();
        option.computeBoundary = false;
        PlaneResult result;
        ASSERT_EQ(AutoExtractPlane(data.handle, option, result, nullptr), ErrorCode::Success);
        EXPECT_EQ(result.planes.size(), 6U);
        for (const Plane& plane : result.planes) {
            // The sign of a normal is left open, hence the absolute values. For a unit normal,
            // 0.9999 allows a tilt of about 0.8 degrees from an axis.
            const double largest =
                std::max({std::abs(plane.normal.x), std::abs(plane.normal.y), std::abs(plane.normal.z)});
            EXPECT_GT(largest, 0.9999);
        }
    }
}

TEST(ExtractPlanes, WallsTakenInLinesFarApart)
{
    for (const double noise : {0.0, 0.002}) {
        TestData data(LineScan(15.0, noise).points);
        PlaneResult result;
        ASSERT_EQ(AutoExtractPlane(data.handle, defaultAutoPlaneOption(), result, nullptr),
                  ErrorCode::Success);
        EXPECT_EQ(result.planes.size(), 4u);
    }
}

TEST(ExtractPlanes, PickedPlane)
{
    Scene scene(0.03, 0.001);
    scene.addRectangle({0, 0, 0}, {4, 0, 0}, {0, 4, 0});
    scene.addRectangle({0, 0, 0.5}, {4, 0, 0}, {0, 4, 0});
    scene.addRectangle({0, 4, 0}, {4, 0, 0}, {0, 0, 3});
    scene.addClutter(1, {300, 200, 100}, {300, 200, 100});
    scene.shuffle();
    TestData data(scene.hostPoints());
    PlaneOption option = defaultPlaneOption();
    option.boundaryMethod = BoundaryMethod::ConvexHull;
    Plane plane;
    // The picked point lies 0.01 above the lowest rectangle. Neither the parallel one at 0.5 nor
    // the wall that meets it at y = 4 may be drawn in.
    ASSERT_EQ(ExtractContiguousPlane(data.handle, {2, 2, 0.01}, option, plane, nullptr), ErrorCode::Success);
    EXPECT_NEAR(std::abs(plane.normal.z), 1.0, 1e-4);
    EXPECT_NEAR(plane.centre.z, 0.0, 0.01);
    double area = 0.0;
    for (std::size_t i = 0; i < plane.boundaryPoints.size(); ++i) {
        const Point3d &a = plane.boundaryPoints[i],
                      &b = plane.boundaryPoints[(i + 1) % plane.boundaryPoints.size()];
        // Shoelace formula, for which the boundary has to go round in order; the remainder above
        // joins the last point to the first. The corners (0,0), (4,0), (4,4), (0,4) add 0 + 8 + 8
        // + 0 = 16. A boundary that runs clockwise gives -16, hence the absolute value below.
        area += 0.5 * (a.x * b.y - a.y * b.x);
    }
    EXPECT_NEAR(std::abs(area), 16.0, 0.5);

    PCDataHandle empty;
    EXPECT_EQ(ExtractContiguousPlane(empty, {2, 2, 0}, option, plane, nullptr), ErrorCode::InvalidInput);
}

TEST(ExtractPlanes, CornersOfTheConvexHull)
{
    std::vector<Point3d> points;
    // A grid of 11 by 11 points on the slope z = 2 + x / 2. For i = 13 the point is (0.2, 0.1,
    // 2.1).
    for (int i = 0; i < 121; ++i)
        points.push_back({0.1 * (i % 11), 0.1 * (i / 11), 2.0 + 0.05 * (i % 11)});
    std::mt19937 random(1);
    std::shuffle(points.begin(), points.end(), random);
    TestData data(points);
    PlaneBoundary boundary;
    ASSERT_EQ(ExtractBoundary(data.handle, {BoundaryMethod::ConvexHull}, boundary, nullptr),
              ErrorCode::Success);
    ASSERT_EQ(boundary.boundaryPoints.size(), 4u);
    // Only four of the eight box corners lie on the slope: those with z = 2 at x = 0 and with z =
    // 2.5 at x = 1.
    EXPECT_EQ(CornersNear(boundary.boundaryPoints, {0, 0, 2}, {1, 1, 2.5}, 1e-9), 4);

    TestData few({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}});
    EXPECT_EQ(ExtractBoundary(few.handle, {}, boundary, nullptr), ErrorCode::Failed);
    // The call that failed must leave the boundary of the earlier one as it was.
    EXPECT_EQ(boundary.boundaryPoints.size(), 4u);
}

TEST(ExtractPlanes, PointThatIsNoNumber)
{
    Scene scene(0.1, 0.001);
    scene.addRectangle({0, 0, 0}, {4, 0, 0}, {0, 3, 0});
    std::vector<Point3d> points = scene.hostPoints();
    TestData sound(points);
    points.insert(points.begin() + 7, {std::numeric_limits<double>::quiet_NaN(), 1, 0});
    TestData data(points);
    for (const BoundaryMethod method :
         {BoundaryMethod::Grid, BoundaryMethod::ConcaveHull, BoundaryMethod::ConvexHull})
    {
        PlaneBoundary wanted, boundary;
        ASSERT_EQ(ExtractBoundary(sound.handle, {method}, wanted, nullptr), ErrorCode::Success);
        ASSERT_EQ(ExtractBoundary(data.handle, {method}, boundary, nullptr), ErrorCode::Success);
        // Number and order must agree as well as the values. A NaN equals nothing, so one that got
        // into the boundary would fail here too.
        EXPECT_TRUE(std::ranges::equal(boundary.boundaryPoints, wanted.boundaryPoints, {}, ToRyGePoint3d,
                                       ToRyGePoint3d));
    }
    PlaneResult result;
    // Unlike ExtractBoundary, which passes over the bad point, this call must refuse the whole
    // cloud.
    EXPECT_EQ(AutoExtractPlane(data.handle, {}, result, nullptr), ErrorCode::InvalidInput);
}

}  // namespace
}  // namespace Norvane::Ko
