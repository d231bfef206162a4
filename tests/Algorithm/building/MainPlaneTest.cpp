/*
 * Checks the search for the largest plane across a given direction, on points sampled from
 * rectangles of known size. A scene is turned into host points, a TestData lends its handle to
 * ExtractMainPlane, and the normal, centre, curves and boundary that come back are compared with
 * those rectangles. Where the scene stands at a site, the site's frame brings the results back
 * into the plan before they are measured. The last tests fix what a caller finds in the result
 * after a failure, after cancelling and after a full run.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "norvane/api/Buildings.h"
#include "tests/support/Plates.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/Site.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

// An upright wall of 20 x 15 in the plane y = 0. Its area of 300 exceeds the 240 of the larger
// floor, so size without direction would choose it.
void AddWall(Scene& scene)
{
    scene.addRectangle({0, 0, 0}, {20, 0, 0}, {0, 0, 15});
}

/// A floor of 20 x 12, a smaller one above it and a wall that is larger than both.
Scene FloorsAndWall()
{
    Scene scene(0.1, 0.01);
    scene.addRectangle({0, 0, 0}, {20, 0, 0}, {0, 12, 0});
    scene.addRectangle({0, 0, 4}, {20, 0, 0}, {0, 8, 0});
    AddWall(scene);
    return scene;
}

TEST(MainPlane, IsTheLargestAcrossTheDirection)
{
    for (const Site& site : sites) {
        SCOPED_TRACE(site.what);
        const detail::PlaneFrame frame = site.frame();
        std::vector<Point3d> points = site.place(FloorsAndWall());
        // One point far out must neither move the plane nor stretch its boundary.
        points.push_back({1e7, 1e7, -1e7});
        TestData data(points);
        MainPlaneExtractResult floor;
        ASSERT_EQ(ExtractMainPlane(data.handle, defaultPlaneOption(), ToVector3d(frame.w), floor, nullptr),
                  ErrorCode::Success);
        EXPECT_TRUE(IsAlong(floor.normal, frame.w));
        EXPECT_NEAR(frame.height(ToRyGePoint3d(floor.centre)), 0.0, 0.01);
        // At a spacing of 0.1 the floor of 240 gives about 24000 points and the upper one of 160
        // about 16000, so this bound also tells the two apart.
        EXPECT_GT(floor.points.size(), 20000);
        EXPECT_EQ(floor.curves.size(), 4);
        std::vector<RyGePoint2d> polygon;
        for (const Point3d& p : floor.boundaryPoints)
            polygon.push_back(frame.project(ToRyGePoint3d(p)));
        EXPECT_NEAR(std::abs(AreaOfPolygon(polygon)), 240.0, 0.03 * 240.0);
        EXPECT_EQ(floor.frame[15], 1.0);

        MainPlaneExtractResult wall;
        // No rectangle of the scene lies across u, so this call must fail. The wall lies across v,
        // which the next call asks for.
        ASSERT_EQ(ExtractMainPlane(data.handle, defaultPlaneOption(), ToVector3d(frame.u), wall, nullptr),
                  ErrorCode::Failed);
        ASSERT_EQ(ExtractMainPlane(data.handle, defaultPlaneOption(), ToVector3d(frame.v), wall, nullptr),
                  ErrorCode::Success);
        EXPECT_TRUE(IsAlong(wall.normal, frame.v));
        EXPECT_EQ(wall.curves.size(), 4);
    }
}

TEST(MainPlane, OfARoomScannedFromATripod)
{
    TripodScan room(0.002);
    room.addBox({0, 0, 0}, {9, 5, 2.8});
    room.takeFrom({2, 2, 1.5}, 0.015);
    TestData data(room.hostPoints());
    MainPlaneExtractResult ceiling;
    ASSERT_EQ(ExtractMainPlane(data.handle, defaultPlaneOption(), {0, 0, 1}, ceiling, nullptr),
              ErrorCode::Success);
    // Floor and ceiling are both 9 x 5, but the station at 1.5 is 1.3 below the ceiling and 1.5
    // above the floor. The ceiling is the one expected.
    EXPECT_NEAR(ceiling.centre.z, 2.8, 0.01);
    ASSERT_EQ(ceiling.curves.size(), 4);
    std::vector<RyGePoint2d> corners;
    // The plan has the world's x as its second coordinate.
    for (const CurveRecord2d& side : ceiling.curves)
        corners.push_back({side.d1, side.d0});
    EXPECT_LT(DistanceOfCorners({{0, 0}, {9, 0}, {9, 5}, {0, 5}}, corners), 0.3);
}

/// Scans from two rooms were put together with a small step between them.
TEST(MainPlane, GoesOnBeyondASmallStep)
{
    Scene ceilings(0.05, 0.001);
    ceilings.addRectangle({0, 0, 2.5}, {6, 0, 0}, {0, 5, 0});
    ceilings.addRectangle({6.15, 0, 2.53}, {4, 0, 0}, {0, 5, 0});
    TestData data(ceilings.hostPoints());
    MainPlaneExtractResult whole;
    ASSERT_EQ(ExtractMainPlane(data.handle, defaultPlaneOption(), {0, 0, 1}, whole, nullptr),
              ErrorCode::Success);
    // The second piece has 20 of the 50 units of area, so 99 percent of the points can only be
    // reached if the plane crosses the gap of 0.15 and the step of 0.03.
    EXPECT_GT(whole.points.size(), 0.99 * static_cast<double>(ceilings.points().size()));
    EXPECT_EQ(whole.curves.size(), 4);
}

TEST(MainPlane, LeavesTheResultAloneWithoutOne)
{
    Scene wall(0.1, 0.01);
    AddWall(wall);
    for (const std::vector<Point3d>& points : {wall.hostPoints(), {{1, 2, 3}}, {1000, {1, 2, 3}}}) {
        SCOPED_TRACE(points.size());
        TestData data(points);
        MainPlaneExtractResult result;
        // The single curve is a marker: a failed call must leave it in place.
        result.curves.resize(1);
        EXPECT_EQ(ExtractMainPlane(data.handle, defaultPlaneOption(), {0, 0, 1}, result, nullptr),
                  ErrorCode::Failed);
        EXPECT_EQ(result.curves.size(), 1);
        EXPECT_TRUE(result.points.empty());
    }
}

TEST(MainPlane, CanBeFollowedAndStopped)
{
    TestData data(FloorsAndWall().hostPoints());
    MainPlaneExtractResult result;
    ProgressRecorder impatient(0.5);
    EXPECT_EQ(ExtractMainPlane(data.handle, defaultPlaneOption(), {0, 0, 1}, result, &impatient),
              ErrorCode::Cancelled);
    EXPECT_TRUE(result.points.empty());
    ProgressRecorder host;
    ASSERT_EQ(ExtractMainPlane(data.handle, defaultPlaneOption(), {0, 0, 1}, result, &host),
              ErrorCode::Success);
    EXPECT_EQ(host.messages,
              (std::vector<std::string>{"Extracting ", "Automatically extract planes", "Generate Outline"}));
    EXPECT_EQ(host.values.back(), 1.0);
}

}  // namespace
}  // namespace Norvane::Ko
