/*
 * Checks that the heights of floors and ceilings are found as levels, wherever the building stands
 * and however it is turned. Boxes, furnished houses and scanned rooms supply points with known
 * heights, and ExtractLevelLocation returns one point for each level together with axes, extents
 * and a matrix. Other level surfaces, such as window sills and cupboards, must not be counted.
 * Without a level, the result has to remain untouched.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "norvane/api/Buildings.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "tests/support/House.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/Rooms.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

/// Two storeys of 10 x 8 x 3.
Scene TwoStoreys()
{
    // The ceiling of the lower storey and the floor of the upper one share the height 3, so levels
    // are expected at 0, 3 and 6 and not four of them.
    Scene scene(0.08, 0.005);
    scene.addBox({0, 0, 0}, {10, 8, 3});
    scene.addBox({0, 0, 3}, {10, 8, 6});
    return scene;
}

TEST(StoreyLevels, AreFoundWhereverTheBuildingStands)
{
    struct Case {
        const char* what;
        RyGePoint3d origin;
        RyGeVector3d up;
    };
    const Case cases[] = {
        {"upright", {}, {0, 0, 1}},
        {"in map coordinates", {500000, 5000000, 100}, {0, 0, 1}},
        {"upside down", {}, {0, 0, -1}},
        {"lying on its side", {1, 2, 3}, {5, 0, 0}},
        {"tilted", {-100, 20, 3}, {0.2, -0.3, 0.9}},
        {"all but upright in map coordinates", {500000, 5000000, 100}, {0.001, 0, 1}},
    };
    const Scene scene = TwoStoreys();
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        // The frame needs a unit vector, while the function below gets the direction as listed,
        // for instance with a length of 5 for the building on its side.
        const detail::PlaneFrame plan(c.origin, c.up.normalized());
        const auto place = [&](double x, double y, double height) {
            return plan.lift({x, y}) + height * plan.w;
        };
        std::vector<Point3d> points;
        for (const RyGePoint3d& p : scene.points())
            points.push_back(ToPoint3d(place(p.x, p.y, p.z)));
        // An echo from behind a window.
        points.push_back(ToPoint3d(place(1e4, -300.0, 200.0)));

        TestData data(points);
        const double spacing = data.handle.getDensity(1000, 5);
        LevelExtractResult result;
        ASSERT_EQ(ExtractLevelLocation(data.handle, {.upDirection = ToVector3d(c.up)}, result, nullptr),
                  ErrorCode::Success);
        ASSERT_EQ(result.levelPoints.size(), 3);
        // Each level is marked by a point above the middle of the plan, (5, 4), at heights 0, 3
        // and 6. The far echo must not draw that middle away.
        for (int i = 0; i < 3; ++i)
            EXPECT_LT(ToRyGePoint3d(result.levelPoints[i]).distanceTo(place(5, 4, 3 * i)), 0.05);
        // The extents are ten spacings larger than the building. With a spacing of 0.08 the side
        // of 10 would give 10.8.
        EXPECT_NEAR(result.extentX, 10 + 10 * spacing, 0.05);
        EXPECT_NEAR(result.extentY, 8 + 10 * spacing, 0.05);
        EXPECT_LT((ToRyGeVector3d(result.xAxis) - plan.u).length(), 1e-12);
        EXPECT_LT((ToRyGeVector3d(result.yAxis) - plan.v).length(), 1e-12);
        // Entries 3, 7 and 11 are the shift of a matrix stored by rows. They stay zero even in map
        // coordinates, so the matrix only turns.
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(result.toWorld[4 * i + 3], 0.0);
    }
}

TEST(StoreyLevels, AreSlabsAndNoWindowSills)
{
    struct Case {
        const char* what;
        double mezzanine;  // its width
        std::size_t levels;
    };
    for (const auto& [what, mezzanine, levels] : {Case{"a flat", 0.0, 2}, Case{"with a mezzanine", 3.5, 3}}) {
        SCOPED_TRACE(what);
        Scene scene(0.06, 0.004);
        scene.addBox({0, 0, 0}, {10, 8, 5});
        // The mezzanine covers 3.5 x 8, or 28 of the 80 of the floor, and has to count as a level.
        if (mezzanine > 0.0) scene.addRectangle({0, 0, 2.6}, {mezzanine, 0, 0}, {0, 8, 0});
        // Deep windows, whose heads and sills have the same heights.
        for (const double x : {0.5, 2.5, 4.5, 6.5, 8.5}) {
            // Ten pieces of 1.3 x 0.4 at each height add up to only 5.2. That is repeated at one
            // height throughout the flat but must not pass for a slab.
            for (const double height : {0.9, 4.0}) {
                scene.addRectangle({x, 8, height}, {1.3, 0, 0}, {0, 0.4, 0});
                scene.addRectangle({x, 0, height}, {1.3, 0, 0}, {0, -0.4, 0});
            }
        }
        TestData data(scene.hostPoints());
        LevelExtractResult result;
        ASSERT_EQ(ExtractLevelLocation(data.handle, {}, result, nullptr), ErrorCode::Success);
        EXPECT_EQ(result.levelPoints.size(), levels);
        EXPECT_NEAR(result.levelPoints.front().z, 0.0, 0.06);
        EXPECT_NEAR(result.levelPoints.back().z, 5.0, 0.06);
    }
}

TEST(StoreyLevels, OfAFurnishedHouse)
{
    const House house(0.11, 2, 2);
    TestData data(house.scene().hostPoints());
    LevelExtractResult result;
    ASSERT_EQ(ExtractLevelLocation(data.handle, {}, result, nullptr), ErrorCode::Success);
    ASSERT_GE(result.levelPoints.size(), 3);
    for (const Point3d& level : result.levelPoints) {
        // Accepts a level within 0.1 of some face whose normal points straight up. The test leaves
        // open which of these faces are found, and only rules out levels elsewhere.
        const bool isFloorOrCeiling = std::ranges::any_of(house.faces(), [&](const House::Face& face) {
            return face.normal.z == 1.0 && std::abs(level.z - face.corner.z) < 0.1;
        });
        EXPECT_TRUE(isFloorOrCeiling) << level.z;
    }
}

TEST(StoreyLevels, AreNeitherCupboardsNorOffByFurniture)
{
    for (const unsigned seed : {7, 15}) {
        SCOPED_TRACE(seed);
        // The seed goes into both the rooms and the scan, so each of the two runs has its own
        // layout and can be repeated.
        const Rooms rooms({.rows = 2}, seed);
        const Scan scan = TakeScan(rooms.place, ScanKind::handHeld, seed, {60'000, 60'000});
        TestData data(scan.points);
        LevelExtractResult result;
        ASSERT_EQ(ExtractLevelLocation(data.handle, {}, result, nullptr), ErrorCode::Success);
        ASSERT_EQ(result.levelPoints.size(), rooms.levels.size());
        // The tolerance of 0.02 is the tightest for heights here, so points on furniture may
        // hardly shift a level.
        for (std::size_t i = 0; i < rooms.levels.size(); ++i)
            EXPECT_NEAR(result.levelPoints[i].z, rooms.levels[i], 0.02);
    }
}

TEST(StoreyLevels, LeaveTheResultAloneWithoutALevel)
{
    Scene wall(0.05, 0.005);
    wall.addRectangle({0, 0, 0}, {10, 0, 0}, {0, 0, 6});
    struct Case {
        const char* what;
        std::vector<Point3d> points;
        Vector3d up;
        ErrorCode code;
    };
    const Case cases[] = {
        {"only a wall", wall.hostPoints(), {0, 0, 1}, ErrorCode::Failed},
        {"one point", {{1, 2, 3}}, {0, 0, 1}, ErrorCode::Failed},
        {"one place", std::vector<Point3d>(1000, {1, 2, 3}), {0, 0, 1}, ErrorCode::Failed},
        {"no way up", TwoStoreys().hostPoints(), {0, 0, 0}, ErrorCode::InvalidInput},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        TestData data(c.points);
        LevelExtractResult result;
        // A level that the caller already had. Its survival shows that a failed call does not
        // clear the list.
        result.levelPoints = {{7, 7, 7}};
        EXPECT_EQ(ExtractLevelLocation(data.handle, {.upDirection = c.up}, result, nullptr), c.code);
        EXPECT_EQ(result.levelPoints.size(), 1);
        EXPECT_EQ(result.toWorld[15], 0.0);
    }
}

TEST(StoreyLevels, CanBeFollowed)
{
    TestData data(TwoStoreys().hostPoints());
    LevelExtractResult result;
    ProgressRecorder host;
    EXPECT_EQ(ExtractLevelLocation(data.handle, {}, result, &host), ErrorCode::Success);
    EXPECT_TRUE(host.isComplete());
    EXPECT_EQ(host.messages, std::vector<std::string>{"Extracting Elevation Information"});
}

}  // namespace
}  // namespace Norvane::Ko
