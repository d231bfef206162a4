#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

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
    return defaultExtendPerpendicularPlaneOption(ToPoint3d(frame.lift({0, 4}) + 1.5 * frame.w),
                                                 ToVector3d(3.0 * frame.u), 0.02);
}

TEST(PerpendicularPlane, IsTheWallAroundThePickedPoint)
{
    const Scene room = Room();
    const auto wallSize = std::ranges::count(room.labels(), room.labels().front());
    for (const Site& site : sites) {
        SCOPED_TRACE(site.what);
        const detail::PlaneFrame frame = site.frame();
        std::vector<Point3d> points = site.place(room);
        points.push_back(ToPoint3d(frame.lift({0, 1e6})));
        TestData data(points);
        ExtendPerpendicularPlaneOption option = Pick(site);
        ExtendPerpendicularPlaneResult wall;
        ASSERT_EQ(ExtendPerpendicularPlane(data.handle, option, wall, nullptr), ErrorCode::Success);
        EXPECT_TRUE(IsAlong(wall.normal, frame.u));
        EXPECT_GT(wall.points.size(), 0.85 * wallSize);
        for (const Point3d& p : wall.points)
            ASSERT_LT(std::abs(frame.project(ToRyGePoint3d(p)).x), 0.03);
        EXPECT_TRUE(wall.boundaryPoints.empty());
        EXPECT_TRUE(wall.curves.empty());

        constexpr int chainOfSides = 4;
        option.plane.computeBoundary = true;
        option.plane.boundaryMode = chainOfSides;
        ASSERT_EQ(ExtendPerpendicularPlane(data.handle, option, wall, nullptr), ErrorCode::Success);
        EXPECT_EQ(wall.curves.size(), 4);
    }
}

TEST(PerpendicularPlane, LeavesTheResultAloneWithoutOne)
{
    TestData room(Room().hostPoints()), fewPoints({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}});
    const auto pick = [](const Point3d& point, const Vector3d& normal) {
        return defaultExtendPerpendicularPlaneOption(point, normal, 0.02);
    };
    ExtendPerpendicularPlaneOption unknownBoundary = Pick(sites[0]);
    unknownBoundary.plane.computeBoundary = true;
    unknownBoundary.plane.boundaryMode = 5;
    struct Case {
        const char* what;
        PCDataHandle& data;
        ExtendPerpendicularPlaneOption option;
        ErrorCode code;
    };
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
