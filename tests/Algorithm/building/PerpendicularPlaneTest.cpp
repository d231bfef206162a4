/*
 * Checks how a wall is grown from a picked point and a normal. Pick or a similar helper builds the
 * option, ExtendPerpendicularPlane collects the points of the wall, and their number is compared
 * with the number known to belong to it. Boundary and curves are filled in only when the option
 * asks for them. The harder scenes are a pick beside the wall and a scan in widely spaced lines
 * around a window, and the last tests cover failures, cancelling and progress.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "norvane/api/Buildings.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/Site.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

/// Of 10 x 8 x 3. The wall at x = 0 comes first.
Scene Room()
{
    Scene room(0.05, 0.005);
    room.addBox({0, 0, 0}, {10, 8, 3});
    return room;
}

/// Picks the wall at x = 0.
ExtendPerpendicularPlaneOption Pick(const Site& site)
{
    const detail::PlaneFrame frame = site.frame();
    // The point is the middle of the wall, 4 along its 8 and 1.5 up its 3. The normal is handed
    // over with a length of 3, so the function has to cope with one that is not a unit vector.
    return defaultExtendPerpendicularPlaneOption(ToPoint3d(frame.lift({0, 4}) + 1.5 * frame.w),
                                                 ToVector3d(3.0 * frame.u), 0.02);
}

TEST(PerpendicularPlane, IsTheWallAroundThePickedPoint)
{
    const Scene room = Room();
    // The first label is that of the wall at x = 0, so counting it gives the size of the wall.
    // This depends on the order in which the box adds its faces.
    const auto wallSize = std::ranges::count(room.labels(), room.labels().front());
    for (const Site& site : sites) {
        SCOPED_TRACE(site.what);
        const detail::PlaneFrame frame = site.frame();
        std::vector<Point3d> points = site.place(room);
        // This point lies exactly in the plane of the wall but 1e6 along it. Being in the plane is
        // not enough to belong to the wall.
        points.push_back(ToPoint3d(frame.lift({0, 1e6})));
        TestData data(points);
        ExtendPerpendicularPlaneOption option = Pick(site);
        ExtendPerpendicularPlaneResult wall;
        ASSERT_EQ(ExtendPerpendicularPlane(data.handle, option, wall, nullptr), ErrorCode::Success);
        EXPECT_TRUE(IsAlong(wall.normal, frame.u));
        EXPECT_GT(wall.points.size(), 0.85 * wallSize);
        // In the site's plan x is the distance from the wall, so no point of the floor, ceiling or
        // side walls may come in from further than 0.03.
        for (const Point3d& p : wall.points)
            ASSERT_LT(std::abs(frame.project(ToRyGePoint3d(p)).x), 0.03);
        EXPECT_TRUE(wall.boundaryPoints.empty());
        EXPECT_TRUE(wall.curves.empty());

        constexpr int chainOfSides = 4;
        // The second run asks for the boundary and writes into the same result, which had no
        // curves after the first.
        option.plane.computeBoundary = true;
        option.plane.boundaryMode = chainOfSides;
        ASSERT_EQ(ExtendPerpendicularPlane(data.handle, option, wall, nullptr), ErrorCode::Success);
        EXPECT_EQ(wall.curves.size(), 4);
    }
}

TEST(PerpendicularPlane, MayBePickedFromBesideTheWall)
{
    TestData room(Room().hostPoints());
    // Returns how many points the wall gets when it is picked at the given x, with a reach of 0.1.
    // Picks at -0.08 and 0.08 still have the wall within that reach and must find practically the
    // same points as one on it.
    const auto wallFrom = [&](double x) {
        ExtendPerpendicularPlaneResult wall;
        const auto pick = defaultExtendPerpendicularPlaneOption({x, 4, 1.5}, {1, 0, 0}, 0.1);
        EXPECT_EQ(ExtendPerpendicularPlane(room.handle, pick, wall, nullptr), ErrorCode::Success);
        return static_cast<double>(wall.points.size());
    };
    const double wallSize = wallFrom(0.0);
    ASSERT_GT(wallSize, 0.0);
    for (const double x : {-0.08, 0.08})
        EXPECT_NEAR(wallFrom(x), wallSize, 0.01 * wallSize) << x;
}

/// A wall of 4 x 2 with a window, the sides of which are 0.14 deep, in upright lines 0.1 apart.
TEST(PerpendicularPlane, OfAScanInLinesReachesTheWindow)
{
    constexpr double left = 1.35, right = 2.65, sill = 0.8, lintel = 1.7, depth = 0.14;
    // Along a line the points are 0.003 or 0.035 apart, while the lines are 0.1 apart. The spacing
    // across is thus about 33 or 3 times that along, and the growth has to bridge it in both
    // cases.
    for (const double step : {0.003, 0.035}) {
        // The fixed seed makes each step start from the same noise, so the counts can be repeated.
        std::mt19937 random(1);
        std::normal_distribution<double> noise(0.0, 0.002);
        std::vector<Point3d> points;
        const auto add = [&](double x, double y, double z) {
            points.push_back({x + noise(random), y + noise(random), z + noise(random)});
        };
        for (double z = 0.0; z < 2.0; z += step) {
            for (double x = 0.0; x < 4.0; x += 0.1) {
                if (x < left || x > right || z < sill || z > lintel) add(x, 0.0, z);
            }
        }
        // Counted before the sides of the window are added, so it covers the wall alone.
        const double wallSize = static_cast<double>(points.size());
        for (double z = sill; z < lintel; z += step) {
            for (double y = 0.02; y < depth; y += 0.03) {
                add(left, y, z);
                add(right, y, z);
            }
        }
        TestData data(points);
        // At a height of 0.4 the picks are below the sill at 0.8, so even those under the window
        // are on the wall.
        for (double x = 0.0; x < 4.0; x += 0.3) {
            SCOPED_TRACE(testing::Message() << step << ", " << x);
            const auto pick = defaultExtendPerpendicularPlaneOption({x, 0, 0.4}, {0, 1, 0}, 0.01);
            ExtendPerpendicularPlaneResult wall;
            ASSERT_EQ(ExtendPerpendicularPlane(data.handle, pick, wall, nullptr), ErrorCode::Success);
            // This allows a tilt of about a quarter of a degree. Points from the sides of the
            // window, which stand at right angles to the wall, would turn the plane if they were
            // taken in.
            EXPECT_GT(std::abs(wall.normal.y), 0.99999);
            // The bound works both ways: lines that were not reached lower the ratio, and points
            // from the sides of the window raise it.
            EXPECT_NEAR(static_cast<double>(wall.points.size()) / wallSize, 1.0, 0.01);
        }
    }
}

TEST(PerpendicularPlane, LeavesTheResultAloneWithoutOne)
{
    TestData room(Room().hostPoints()), fewPoints({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}});
    const auto pick = [](const Point3d& point, const Vector3d& normal) {
        return defaultExtendPerpendicularPlaneOption(point, normal, 0.02);
    };
    // A good pick whose only flaw is the boundary mode, so the failure can be put down to that.
    ExtendPerpendicularPlaneOption unknownBoundary = Pick(sites[0]);
    unknownBoundary.plane.computeBoundary = true;
    unknownBoundary.plane.boundaryMode = 5;
    struct Case {
        const char* what;
        // A reference, so several cases share one room. The two TestData objects above must
        // outlive the table.
        PCDataHandle& data;
        ExtendPerpendicularPlaneOption option;
        ErrorCode code;
    };
    // The first pick is 5 outside the room. The second is in the plane of the wall but 32 beyond
    // its end at y = 8, so the plane passes through points and yet none are near the pick.
    const Case cases[] = {
        {"nothing in the slab", room.handle, pick({-5, 4, 1.5}, {1, 0, 0}), ErrorCode::Failed},
        {"beside the room", room.handle, pick({0, 40, 1.5}, {1, 0, 0}), ErrorCode::Failed},
        {"no normal", room.handle, pick({0, 4, 1.5}, {0, 0, 0}), ErrorCode::InvalidInput},
        {"few points", fewPoints.handle, pick({0, 0, 0}, {0, 0, 1}), ErrorCode::InvalidInput},
        {"unknown boundary", room.handle, unknownBoundary, ErrorCode::Failed},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        ExtendPerpendicularPlaneResult result;
        result.curves.resize(1);
        EXPECT_EQ(ExtendPerpendicularPlane(c.data, c.option, result, nullptr), c.code);
        EXPECT_EQ(result.curves.size(), 1);
        EXPECT_TRUE(result.points.empty());
    }
}

TEST(PerpendicularPlane, CanBeFollowedAndStopped)
{
    TestData data(Room().hostPoints());
    ExtendPerpendicularPlaneResult result;
    ProgressRecorder impatient(0.6);
    // The room is used here without being placed, so the pick has to come from a site that leaves
    // coordinates as they are.
    EXPECT_EQ(ExtendPerpendicularPlane(data.handle, Pick(sites[0]), result, &impatient),
              ErrorCode::Cancelled);
    EXPECT_TRUE(result.points.empty());
    ProgressRecorder host;
    ASSERT_EQ(ExtendPerpendicularPlane(data.handle, Pick(sites[0]), result, &host), ErrorCode::Success);
    EXPECT_TRUE(host.isComplete());
    EXPECT_EQ(host.messages, std::vector<std::string>{"Extend perpendicular plane"});
}

}  // namespace
}  // namespace Norvane::Ko
