/*
 * Checks the outline generated for a building against corners that are known beforehand.
 * Rectangles laid out in plan become roofs, ceilings or walls, GenerateOutline runs on their
 * points, and CornersOf carries the resulting sides back into the site's plan, where number and
 * position of the corners are compared. The scenes range from evenly sampled roofs to tripod scans
 * with sparse far ends, walls with gaps and a furnished house. Two further tests cover cancelling
 * at several stages and inputs without an outline, for which the result must stay as the caller
 * left it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "norvane/api/Buildings.h"
#include "tests/support/House.h"
#include "tests/support/Plates.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/Site.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

// A parallelogram in plan, spanned from its corner by two sides that need not be at right angles.
// The hexagon below is made of three skewed ones.
struct Slab {
    RyGePoint2d corner;
    RyGeVector2d side1, side2;
};

// Lays the slabs flat at height 0. Slabs that share an edge have nothing between them, so together
// they should act as one surface.
Scene Roof(const std::vector<Slab>& slabs, double spacing = 0.1)
{
    Scene scene(spacing, 0.01);
    for (const auto& [corner, side1, side2] : slabs)
        scene.addRectangle({corner.x, corner.y, 0}, {side1.x, side1.y, 0}, {side2.x, side2.y, 0});
    return scene;
}

// A part of 20 x 7 with one of 12 x 5 on top of it, 200 in area. They meet at y = 7, which makes
// (12, 7) the corner that points inwards.
const std::vector<Slab> roofOfL = {{{0, 0}, {20, 0}, {0, 7}}, {{0, 7}, {12, 0}, {0, 5}}};

/// The starts of the sides, where the building was made. Each side must start where the one before ends.
std::vector<RyGePoint2d> CornersOf(const OutlineResult& result, const Site& site)
{
    std::vector<RyGePoint2d> corners;
    // Starting with the last side means that the first one is compared with it, so the ring has to
    // be closed as well. There must be at least one side, which is why callers assert success
    // first.
    const CurveRecord2d* before = &result.outlineCurves.back();
    // Gives one world coordinate of a side's start. The matrix is stored row by row, and the point
    // has no height in the plan, so m[2] drops out and m[3] adds the shift.
    const auto at = [&](int row, const CurveRecord2d& side) {
        const double* m = result.toWorld + 4 * row;
        return m[0] * side.d0 + m[1] * side.d1 + m[3];
    };
    for (const CurveRecord2d& side : result.outlineCurves) {
        EXPECT_EQ(side.kind, CurveRecord2d::line);
        EXPECT_LT(std::hypot(side.d0 - before->d2, side.d1 - before->d3), 1e-6);
        before = &side;
        corners.push_back(site.frame().project({at(0, side), at(1, side), at(2, side)}));
    }
    return corners;
}

TEST(Outline, FollowsTheRoof)
{
    struct Case {
        const char* what;
        std::vector<Slab> slabs;
        std::vector<RyGePoint2d> corners;
    };
    // Corners go around the outer ring only. The courtyard is enclosed and leaves a plain
    // rectangle of four corners, while the forecourt is open between x = 3 and x = 7 at the top
    // and so adds four corners of its own. In the last case the main building is a ring 1.5 wide
    // with about 375 of area in a square of 4096, and the shed is a solid 4 x 4 beside it. The
    // outline must still be that of the ring.
    const Case cases[] = {
        {"L", roofOfL, {{0, 0}, {20, 0}, {20, 7}, {12, 7}, {12, 12}, {0, 12}}},
        {"across the axes", {{{0, 0}, {8, 8}, {-5, 5}}}, {{0, 0}, {8, 8}, {3, 13}, {-5, 5}}},
        {"hexagon",
         {{{0, 0}, {10, 0}, {-5, 8.66}}, {{0, 0}, {-5, 8.66}, {-5, -8.66}}, {{0, 0}, {-5, -8.66}, {10, 0}}},
         {{10, 0}, {5, 8.66}, {-5, 8.66}, {-10, 0}, {-5, -8.66}, {5, -8.66}}},
        {"around a courtyard",
         {{{0, 0}, {20, 0}, {0, 4}},
          {{0, 4}, {4, 0}, {0, 7}},
          {{16, 4}, {4, 0}, {0, 7}},
          {{0, 11}, {20, 0}, {0, 4}}},
         {{0, 0}, {20, 0}, {20, 15}, {0, 15}}},
        {"around a forecourt with short sides",
         {{{0, 0}, {10, 0}, {0, 3}}, {{0, 3}, {3, 0}, {0, 5}}, {{7, 3}, {3, 0}, {0, 5}}},
         {{0, 0}, {10, 0}, {10, 8}, {7, 8}, {7, 3}, {3, 3}, {3, 8}, {0, 8}}},
        {"of the main building, when a polygon finds only the shed",
         {{{-20, 30}, {4, 0}, {0, 4}},
          {{0, 0}, {64, 0}, {0, 1.5}},
          {{0, 1.5}, {1.5, 0}, {0, 61}},
          {{62.5, 1.5}, {1.5, 0}, {0, 61}},
          {{0, 62.5}, {64, 0}, {0, 1.5}}},
         {{0, 0}, {64, 0}, {64, 64}, {0, 64}}},
    };
    for (const Case& c : cases) {
        const Scene roof = Roof(c.slabs);
        // Taken from the scene before the far point joins the data, so it is the lowest height of
        // the roof itself.
        const double lowest = std::ranges::min(roof.points(), {}, &RyGePoint3d::z).z;
        for (const Site& site : sites) {
            SCOPED_TRACE(testing::Message() << c.what << ", " << site.what);
            std::vector<Point3d> points = site.place(roof);
            points.push_back({1e7, 1e7, -1e7});
            TestData data(points);
            OutlineResult result;
            ASSERT_EQ(GenerateOutline(data.handle, {.upDirection = ToVector3d(site.up)}, result, nullptr),
                      ErrorCode::Success);

            const std::vector<RyGePoint2d> corners = CornersOf(result, site);
            EXPECT_EQ(corners.size(), c.corners.size());
            EXPECT_LT(DistanceOfCorners(c.corners, corners), 0.2);
            std::vector<RyGePoint2d> polygon;
            for (const Point3d& p : result.outlinePoints) {
                polygon.push_back(site.frame().project(ToRyGePoint3d(p)));
                // The outline has to lie level at the lowest height of the roof, and the far point
                // must not pull it down.
                ASSERT_NEAR(site.frame().height(ToRyGePoint3d(p)), lowest, 1e-6);
            }
            const double area = std::abs(AreaOfPolygon(c.corners));
            // The area may be off by 2 percent, which is 4 for the L of 200. It is taken without
            // its sign because the polygon may run either way round.
            EXPECT_NEAR(std::abs(AreaOfPolygon(polygon)), area, 0.02 * area);
            EXPECT_GE(result.boundaryPoints.size(), polygon.size());
        }
    }
}

TEST(Outline, FollowsCeilingsWhereRaysMeetThemFarApart)
{
    struct Case {
        const char* what;
        std::vector<Slab> slabs;
        std::vector<RyGePoint2d> corners, stations;
    };
    // The ceilings are 1.3 above the stations. From (2, 2) the corner (9, 5) is about 7.6 away in
    // plan, so rays arrive there at some 10 degrees and their points lie far apart, while those
    // overhead are close together. The L has one station in each arm.
    const Case cases[] = {
        {"rectangle from near one end",
         {{{0, 0}, {9, 0}, {0, 5}}},
         {{0, 0}, {9, 0}, {9, 5}, {0, 5}},
         {{2, 2}}},
        {"L from two stations",
         {{{0, 0}, {9, 0}, {0, 4}}, {{0, 4}, {4, 0}, {0, 4}}},
         {{0, 0}, {9, 0}, {9, 4}, {4, 4}, {4, 8}, {0, 8}},
         {{7, 2.5}, {1.5, 6}}},
    };
    for (const Case& c : cases) {
        TripodScan scan(0.002);
        for (const auto& [corner, side1, side2] : c.slabs)
            scan.addRectangle({corner.x, corner.y, 2.8}, {side1.x, side1.y, 0}, {side2.x, side2.y, 0});
        for (const RyGePoint2d& station : c.stations)
            scan.takeFrom({station.x, station.y, 1.5}, 0.01);
        for (const Site& site : sites) {
            SCOPED_TRACE(testing::Message() << c.what << ", " << site.what);
            TestData data(site.place(scan));
            OutlineResult result;
            ASSERT_EQ(GenerateOutline(data.handle, {.upDirection = ToVector3d(site.up)}, result, nullptr),
                      ErrorCode::Success);
            const std::vector<RyGePoint2d> corners = CornersOf(result, site);
            EXPECT_EQ(corners.size(), c.corners.size());
            EXPECT_LT(DistanceOfCorners(c.corners, corners), 0.3);
        }
    }
}

/// Where the wall between them meets the outer one, nothing closes the gap.
TEST(Outline, DoesNotTurnIntoTheWallBetweenTwoRooms)
{
    constexpr double wall = 0.2;
    // The spacing of 0.015 is far below the 0.2 between the rooms, so the gap shows clearly in the
    // points.
    Scene rooms(0.015, 0.002);
    // The rooms start at x = 0 and x = 3.2 and are 3 wide. Between x = 3 and x = 3.2 both long
    // sides are open, and the outline has to pass straight over that, giving 6.2 x 5 with four
    // corners.
    for (const double x : {0.0, 3.0 + wall}) {
        for (const double y : {0.0, 5.0})
            rooms.addRectangle({x, y, 0}, {3, 0, 0}, {0, 0, 0.3});
        for (const double end : {x, x + 3.0})
            rooms.addRectangle({end, 0, 0}, {0, 5, 0}, {0, 0, 0.3});
    }
    TestData data(sites[0].place(rooms));
    OutlineResult result;
    ASSERT_EQ(GenerateOutline(data.handle, {}, result, nullptr), ErrorCode::Success);
    const std::vector<RyGePoint2d> corners = {{0, 0}, {6 + wall, 0}, {6 + wall, 5}, {0, 5}},
                                   found = CornersOf(result, sites[0]);
    EXPECT_EQ(found.size(), corners.size());
    EXPECT_LT(DistanceOfCorners(corners, found), 0.1);
}

/// Its walls tell where it ends, also where points on the floor lie far apart.
TEST(Outline, KeepsTheSmallSidesOfARoomWithWalls)
{
    const std::vector<RyGePoint2d> corners = {{0, 0}, {9, 0}, {9, 4}, {8, 4}, {8, 5}, {0, 5}};
    TripodScan scan(0.002);
    scan.addRectangle({0, 0, 0}, {9, 0, 0}, {0, 4, 0});
    scan.addRectangle({0, 4, 0}, {8, 0, 0}, {0, 1, 0});
    // Puts a wall 3 high on each side of the room. The remainder leads from the last corner back
    // to the first, without which the ring would stay open at x = 0.
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const RyGePoint2d &from = corners[i], &to = corners[(i + 1) % corners.size()];
        scan.addRectangle({from.x, from.y, 0}, {to.x - from.x, to.y - from.y, 0}, {0, 0, 3});
    }
    scan.takeFrom({2, 2, 1.5}, 0.01);
    TestData data(sites[0].place(scan));
    OutlineResult result;
    ASSERT_EQ(GenerateOutline(data.handle, {}, result, nullptr), ErrorCode::Success);
    const std::vector<RyGePoint2d> found = CornersOf(result, sites[0]);
    EXPECT_EQ(found.size(), corners.size());
    // The notch at (8, 4) measures only 1 x 1. The tolerance is a third of that for the bare
    // ceilings above, because here the walls mark the edge.
    EXPECT_LT(DistanceOfCorners(corners, found), 0.1);
}

/// Of a house scanned from the street, the roof is missing, and the wall behind a hedge.
TEST(Outline, GoesOnWhereAPieceOfWallIsMissing)
{
    // The front at y = 0 lacks the piece from x = 5 to x = 8, and there is neither floor nor roof
    // to fill it in.
    Scene scene(0.1, 0.01);
    scene.addRectangle({0, 0, 0}, {5, 0, 0}, {0, 0, 3});
    scene.addRectangle({8, 0, 0}, {4, 0, 0}, {0, 0, 3});
    scene.addRectangle({0, 8, 0}, {12, 0, 0}, {0, 0, 3});
    for (const double x : {0.0, 12.0})
        scene.addRectangle({x, 0, 0}, {0, 8, 0}, {0, 0, 3});
    // The panes of windows.
    for (const double y : {0.15, 7.85}) {
        // The panes stand 0.15 inside the front and back walls and run parallel to them. The
        // outline must keep to the walls and not step back to the glass.
        for (const double x : {1.0, 3.0, 8.5, 10.0})
            scene.addRectangle({x, y, 1}, {1.2, 0, 0}, {0, 0, 1.4});
    }
    TestData data(sites[0].place(scene));
    OutlineResult result;
    ASSERT_EQ(GenerateOutline(data.handle, {}, result, nullptr), ErrorCode::Success);
    const std::vector<RyGePoint2d> corners = CornersOf(result, sites[0]);
    // One corner more than the four of the house is accepted, provided that the corners still lie
    // within 0.2.
    EXPECT_LE(corners.size(), 5);
    EXPECT_LT(DistanceOfCorners({{0, 0}, {12, 0}, {12, 8}, {0, 8}}, corners), 0.2);
}

TEST(Outline, OfAFurnishedHouse)
{
    const House house(0.08, 2, 2);
    TestData data(sites[0].place(house.scene()));
    OutlineResult result;
    // A curve left over from before. Success has to replace it, since a stale side would break the
    // chain in CornersOf and add a fifth corner.
    result.outlineCurves.resize(1);
    ASSERT_EQ(GenerateOutline(data.handle, {}, result, nullptr), ErrorCode::Success);
    const std::vector<RyGePoint2d> corners = CornersOf(result, sites[0]);
    EXPECT_EQ(corners.size(), 4);
    EXPECT_LT(DistanceOfCorners({{-0.4, -0.4}, {10.9, -0.4}, {10.9, 9.0}, {-0.4, 9.0}}, corners), 0.2);
}

TEST(Outline, CanBeFollowedAndStopped)
{
    TestData data(Roof(roofOfL).hostPoints());
    OutlineResult result;
    // The values stop the run early, twice near a quarter and once late, so that cancelling is
    // tried at different stages. The same result serves all the runs and must stay empty until one
    // completes.
    for (const double cancelAt : {0.05, 0.25, 0.3, 0.85}) {
        ProgressRecorder host(cancelAt);
        EXPECT_EQ(GenerateOutline(data.handle, {}, result, &host), ErrorCode::Cancelled) << cancelAt;
        EXPECT_TRUE(result.outlinePoints.empty());
    }
    ProgressRecorder host;
    ASSERT_EQ(GenerateOutline(data.handle, {}, result, &host), ErrorCode::Success);
    EXPECT_TRUE(host.isComplete());
    EXPECT_EQ(host.messages, std::vector<std::string>{"Generate Outline"});
}

TEST(Outline, LeavesTheResultAloneWithoutOne)
{
    Scene wall(0.05, 0.005);
    wall.addRectangle({0, 0, 0}, {10, 0, 0}, {0, 0, 6});
    // A single coordinate that is not a number, among otherwise good points of the L, is enough to
    // make the call fail.
    std::vector<Point3d> withoutNumber = Roof(roofOfL).hostPoints();
    withoutNumber[5].x = std::numeric_limits<double>::quiet_NaN();
    // Two unit squares 1e6 apart in both x and y. At a spacing of 0.1 the whole extent is ten
    // million spacings wide, although nearly all of it is empty.
    std::vector<Point3d> scattered = Roof({{{0, 0}, {1, 0}, {0, 1}}}).hostPoints();
    for (Point3d p : Roof({{{0, 0}, {1, 0}, {0, 1}}}).hostPoints())
        scattered.push_back({p.x + 1e6, p.y + 1e6, p.z});
    struct Case {
        const char* what;
        std::vector<Point3d> points;
        Vector3d up;
        ErrorCode code;
    };
    // Only a direction without length counts as invalid input. Data that yield no outline are
    // reported as failed.
    const Case cases[] = {
        {"one point", {{1, 2, 3}}, {0, 0, 1}, ErrorCode::Failed},
        {"three points", {{1, 2, 3}, {2, 2, 3}, {1, 3, 3}}, {0, 0, 1}, ErrorCode::Failed},
        {"one place", std::vector<Point3d>(1000, {1, 2, 3}), {0, 0, 1}, ErrorCode::Failed},
        {"only a wall", wall.hostPoints(), {0, 0, 1}, ErrorCode::Failed},
        {"a point that is no number", withoutNumber, {0, 0, 1}, ErrorCode::Failed},
        {"two places far apart", scattered, {0, 0, 1}, ErrorCode::Failed},
        {"no way up", Roof(roofOfL).hostPoints(), {0, 0, 0}, ErrorCode::InvalidInput},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        TestData data(c.points);
        OutlineResult result;
        result.outlineCurves.resize(1);
        EXPECT_EQ(GenerateOutline(data.handle, {.upDirection = c.up}, result, nullptr), c.code);
        EXPECT_EQ(result.outlineCurves.size(), 1);
        // The matrix must still hold its initial zero, which shows that nothing was written before
        // the failure was noticed.
        EXPECT_EQ(result.toWorld[15], 0.0);
    }
}

}  // namespace
}  // namespace Norvane::Ko
