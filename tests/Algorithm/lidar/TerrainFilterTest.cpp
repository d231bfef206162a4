/*
 * Checks which points ExtractTerrainPoints takes for ground on scans whose true classes are known.
 * Terrain() returns its indices sorted and GroundOf() lists the true ones in the same ascending
 * form, so the two compare directly; where some errors are allowed, the indices become classes and
 * CompareClasses() gives the shares that are right. Other tests look at the grid output, at
 * cancelling and, through TerrainOfProfile(), at the walk along a single strip.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <random>

#include "norvane/Algorithm/lidar/TerrainStrips.h"
#include "norvane/api/Lidar.h"
#include "tests/support/Landscape.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();

std::vector<int> Terrain(const std::vector<Point3d>& points, const TerrainExtractOption& option = {},
                         ErrorCode expected = ErrorCode::Success)
{
    TestData data(points);
    TerrainExtractResult result;
    EXPECT_EQ(ExtractTerrainPoints(data.handle, option, result, nullptr), expected);
    std::ranges::sort(result.terrainIndices);
    return result.terrainIndices;
}

std::vector<int> GroundOf(const LandscapeScan& scan)
{
    std::vector<int> ground;
    for (std::size_t i = 0; i < scan.classes.size(); ++i) {
        if (scan.classes[i] == groundClass) ground.push_back(static_cast<int>(i));
    }
    return ground;
}

TEST(TerrainFilter, GroundUnderTreetops)
{
    for (const Vector3d& movedBy : {Vector3d{}, Vector3d{5e6, 5e6, 300}, Vector3d{456789.12, 5412345.67, 0}})
    {
        LandscapeScan scan = ScanTreetops(movedBy);
        EXPECT_EQ(Terrain(scan.points), GroundOf(scan));
        // Labelled as ground, the far point has to be taken as terrain, and the huge extent it
        // gives the scan must not change the other classes.
        scan.add({1e9, 1e9, 1e9}, groundClass);
        EXPECT_EQ(Terrain(scan.points), GroundOf(scan));
    }
}

TEST(TerrainFilter, StrayPointsBelowAreNoTerrain)
{
    for (const double depth : {10.0, 1000.0}) {
        LandscapeScan scan = ScanTreetops();
        scan.add({30.2, 30.2, -depth}, nonGroundClass);
        scan.add({42.2, 43.2, -2 * depth}, nonGroundClass);
        EXPECT_EQ(Terrain(scan.points), GroundOf(scan)) << depth;
    }
}

TEST(TerrainFilter, ManyStrayPointsBelowChangeNothing)
{
    for (const double slope : {0.0, 0.3}) {
        const auto ground = [=](double x, double y) { return std::sin(x / 30.0) + slope * y; };
        LandscapeScan scan = ScanLandscape(40000, ground);
        // The two runs are compared with each other, not with the true ground. The strays come
        // after the scan's own points, so the indices still match.
        const std::vector<int> expected = Terrain(scan.points);
        AddStraysBelow(scan, ground);
        EXPECT_EQ(Terrain(scan.points), expected) << slope;
    }
}

TEST(TerrainFilter, MostOfALandscape)
{
    const LandscapeScan scan =
        ScanLandscape(40000, [](double x, double y) { return std::sin(x / 30) + y / 20; });
    std::vector<std::uint8_t> classes(scan.points.size(), nonGroundClass);
    for (const int i : Terrain(scan.points))
        classes[i] = groundClass;
    const ClassShares right = CompareClasses(scan, classes);
    EXPECT_GT(right.ground, 0.99);
    EXPECT_GT(right.others, 0.9);
}

TEST(TerrainFilter, HillsidesBehindHouses)
{
    constexpr double degree = std::numbers::pi / 180.0;
    // (0.6, 0.8) has length 1, so the land slopes by exactly 15 degrees, along neither axis.
    LandscapeScan scan = ScanLandscape(
        40000, [=](double x, double y) { return std::tan(15.0 * degree) * (0.6 * x + 0.8 * y); });
    for (const int order : {0, 1, 2}) {
        SCOPED_TRACE(order);
        // Generators with the same seed give two lists of equal length the same permutation, so
        // each point keeps its class. The shuffles build on one another from round to round.
        std::ranges::shuffle(scan.points, std::mt19937(order));
        std::ranges::shuffle(scan.classes, std::mt19937(order));
        std::vector<std::uint8_t> classes(scan.points.size(), nonGroundClass);
        for (const int i : Terrain(scan.points))
            classes[i] = groundClass;
        const ClassShares right = CompareClasses(scan, classes);
        EXPECT_GT(right.ground, 0.985);
        EXPECT_GT(right.others, 0.7);
    }
}

TEST(TerrainFilter, SlopesGoOnBeyondGapsInTheScan)
{
    std::vector<Point3d> points;
    for (int x = 0; x < 120; ++x) {
        for (int y = 0; y < 55; ++y) {
            if (y <= 20 || y >= 35) points.push_back({1.0 * x, 1.0 * y, 0.2 * y});
        }
    }
    // 41 rows of 120 points remain, 21 of them before the gap, so 95 percent is out of reach
    // without the far side. Across the gap the ground climbs from 4 to 7 m.
    EXPECT_GT(Terrain(points).size(), 0.95 * static_cast<double>(points.size()));
}

TEST(TerrainFilter, RoofsWithMorePointsThanTheGroundAreNoTerrain)
{
    LandscapeScan scan;
    for (double x = 0.0; x < 60.0; x += 0.5) {
        for (double y = 0.0; y < 60.0; y += 0.5) {
            const bool isRoof = x > 10.0 && x < 25.0 && y > 10.0 && y < 25.0;
            // The second point doubles the density on the roof: 2 * 29 * 29 = 1682 points, with
            // none on the ground beneath.
            if (isRoof) scan.add({x + 0.2, y + 0.2, 7.0}, nonGroundClass);
            scan.add({x, y, isRoof ? 7.0 : 0.0}, isRoof ? nonGroundClass : groundClass);
        }
    }
    EXPECT_EQ(Terrain(scan.points), GroundOf(scan));
}

TEST(TerrainFilter, ReadsDataOnDisk)
{
    TestDataOnDisk data(ScanTreetops().points);
    TerrainExtractResult result;
    EXPECT_EQ(ExtractTerrainPoints(data.handle, {}, result, nullptr), ErrorCode::Success);
    EXPECT_EQ(result.terrainIndices.size(), 3600U);
    for (const int i : result.terrainIndices)
        EXPECT_NEAR(data.handle.pointAt(i).z, 0.1 * data.handle.pointAt(i).y, 1e-9);
}

TEST(TerrainFilter, GridPointsAreALattice)
{
    for (const Vector3d& movedBy : {Vector3d{}, Vector3d{5e6, 5e6, 300}}) {
        TestData data(ScanTreetops(movedBy).points);
        TerrainExtractResult centres, means;
        // Grid output must leave the list of indices alone; the 7 shows whether it does.
        centres.terrainIndices = {7};
        TerrainExtractOption option{.gridOutput = true, .cellCentreXY = true};
        ASSERT_EQ(ExtractTerrainPoints(data.handle, option, centres, nullptr), ErrorCode::Success);
        option.cellCentreXY = false;
        ASSERT_EQ(ExtractTerrainPoints(data.handle, option, means, nullptr), ErrorCode::Success);
        EXPECT_EQ(centres.terrainIndices, std::vector<int>{7});

        const double pitch = 1.5 * option.cellFactor * data.handle.getDensity(1000, 5);
        ASSERT_EQ(centres.gridPoints.size(), means.gridPoints.size());
        // The ground spans 59 m each way and a started cell counts as a whole one: a pitch of 1.5
        // would give 40 * 40 points.
        EXPECT_EQ(centres.gridPoints.size(), std::pow(std::ceil(59.0 / pitch), 2));
        const Point3d& first = centres.gridPoints.front();
        EXPECT_NEAR(first.x, movedBy.x + pitch / 2, 1e-5);
        EXPECT_NEAR(first.y, movedBy.y + pitch / 2, 1e-5);
        for (std::size_t i = 0; i < centres.gridPoints.size(); ++i) {
            const Point3d &centre = centres.gridPoints[i], &mean = means.gridPoints[i];
            // remainder() measures to the nearest multiple of the pitch, so a rounding error on
            // the low side gives a tiny negative number rather than almost a whole pitch.
            EXPECT_NEAR(std::remainder(centre.x - first.x, pitch), 0.0, 1e-8);
            EXPECT_NEAR(std::remainder(centre.y - first.y, pitch), 0.0, 1e-8);
            EXPECT_NEAR(mean.x, centre.x, pitch / 2);
            EXPECT_NEAR(mean.y, centre.y, pitch / 2);
            // Both modes give the same height. It fits the slope at the mean place, as the mean of
            // points on a plane lies on that plane; at the cell centre it can be off by up to 0.1
            // * pitch / 2.
            EXPECT_EQ(mean.z, centre.z);
            EXPECT_NEAR(mean.z - movedBy.z, 0.1 * (mean.y - movedBy.y), 1e-6);
        }
    }
}

/// Follows the terrain over cells of a metre, where it may rise by a metre, with the heights of the points in
/// each of them.
std::vector<double> TerrainOfProfile(const std::vector<std::vector<double>>& cells)
{
    std::vector<RyGePoint3d> points;
    for (std::size_t c = 0; c < cells.size(); ++c) {
        for (const double z : cells[c])
            points.push_back({0.0, static_cast<double>(c), z});
    }
    std::vector<std::uint32_t> terrain;
    // 45 degrees over a cell of 1 m make the limit of 1 m. The indices keep the order of the walk,
    // which the cases check as well.
    detail::ClassifyTerrainStrips(points, {.cellLength = 1.0, .slopeAngle = 45.0}, terrain);
    std::vector<double> heights;
    for (const std::uint32_t i : terrain)
        heights.push_back(points[i].z);
    return heights;
}

TEST(TerrainFilter, FollowsTheTerrainFromItsPlainestPart)
{
    using Heights = std::vector<double>;
    struct Case {
        const char* what;
        std::vector<std::vector<double>> cells;
        Heights terrain;
    };
    // The walk starts where two points lie at 0; it goes on first, then back.
    const Case cases[] = {
        {"rises both ways", {{1.6}, {0.8}, {0, 0}, {0.9}, {1.8}}, {0, 0, 0.9, 1.8, 0.8, 1.6}},
        {"a step up ends it", {{1.6}, {0, 0}, {0.1}, {1.2}, {1.3}, {0.2}}, {0, 0, 0.1, 0.2}},
        {"the height of a cell counts after it", {{0, 0}, {0.9, 1.8}, {1.8}}, {0, 0, 0.9, 1.8}},
        {"may fall, and rise from the highest place", {{0, 0}, {0.5}, {-1}, {1.4}}, {0, 0, 0.5, -1, 1.4}},
        {"passes gaps", {{0, 0}, {}, {}, {0.9}}, {0, 0, 0.9}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(TerrainOfProfile(c.cells), c.terrain);
    }
}

TEST(TerrainFilter, FewOrBadPoints)
{
    // Two points in different places are enough; one alone or a thousand in one place are not. A
    // coordinate of NaN or 1e200 fails the whole call instead of being left out.
    EXPECT_EQ(Terrain({{0, 0, 0}, {1, 0, 0}}), (std::vector<int>{0, 1}));
    Terrain({{0, 0, 0}}, {}, ErrorCode::Failed);
    Terrain(std::vector<Point3d>(1000, {1, 2, 3}), {}, ErrorCode::Failed);
    Terrain({{0, 0, 0}, {1, 0, 0}, {2, notANumber, 0}}, {}, ErrorCode::Failed);
    Terrain({{0, 0, 0}, {1, 0, 0}, {1e200, 0, 0}}, {}, ErrorCode::Failed);
    // Both lie in squares of their own, but three are needed.
    Terrain({{0, 0, 0}, {1, 0, 0}}, {.cellFactor = 0.1, .gridOutput = true}, ErrorCode::Failed);

    const std::vector<Point3d> points = ScanTreetops().points;
    // 1e308 is finite, but little more scaling takes it past the largest double, about 1.8e308.
    for (const double size : {0.0, -1.0, notANumber, 1e308})
        Terrain(points, {.cellFactor = size}, ErrorCode::InvalidInput);
    Terrain(points, {.slopeAngle = notANumber}, ErrorCode::InvalidInput);
    PCDataHandle nothing;
    TerrainExtractResult result;
    // An empty handle is reported as Failed, not as InvalidInput like a bad option.
    EXPECT_EQ(ExtractTerrainPoints(nothing, {}, result, nullptr), ErrorCode::Failed);
}

TEST(TerrainFilter, CanBeCancelled)
{
    TestData data(ScanTreetops().points);
    TerrainExtractResult result;
    for (const double progress : {0.0, 0.1, 0.3, 0.5}) {
        ProgressRecorder cancelling(progress);
        EXPECT_EQ(ExtractTerrainPoints(data.handle, {}, result, &cancelling), ErrorCode::Cancelled);
        // The same result goes into each round, and a cancelled run must leave no indices in it.
        EXPECT_TRUE(result.terrainIndices.empty());
    }
    ProgressRecorder patient;
    EXPECT_EQ(ExtractTerrainPoints(data.handle, {}, result, &patient), ErrorCode::Success);
    EXPECT_TRUE(patient.isComplete());
    EXPECT_EQ(patient.messages, std::vector<std::string>{"Extracting Terrain Points"});
}

}  // namespace
}  // namespace Norvane::Ko
