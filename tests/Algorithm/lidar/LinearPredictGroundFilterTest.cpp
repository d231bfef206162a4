/*
 * Runs the predictive ground filter on synthetic terrain and compares classes, heights above
 * ground and terrain points with what is known from the generating formulas. Small helpers build
 * grids of points, run the filter and read back the heights that it leaves in the data, so a
 * height can be read only after a run on the same data. Exact layouts pin down thresholds and
 * output order, while random landscapes are judged by the share of points classed correctly. The
 * last tests cover bad sizes, points that are no numbers, data on disk and cancelling.
 */
#include "norvane/Algorithm/lidar/LinearPredictGroundFilter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <numeric>
#include <random>

#include "norvane/Algorithm/lidar/GroundTile.h"
#include "norvane/core/operations/DataAccess.h"
#include "tests/support/Landscape.h"
#include "tests/support/Outdoors.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

GroundFilterOption Unrefined(double tileSize)
{
    // Without outlier removal and refinement, a test sees what the prediction alone decides, so
    // limits such as the 0.3 m thickness can be checked sharply.
    GroundFilterOption option = defaultGroundFilterOption();
    option.tileSize = tileSize;
    option.removeOutliers = option.refineGround = false;
    return option;
}

GroundFilteringResult Filter(TestData& data, const GroundFilterOption& option)
{
    GroundFilteringResult result;
    // Besides the returned classes, the run stores a height above ground in each point of the
    // data. A failure is reported but does not stop the test, and the result is returned as it
    // stands.
    EXPECT_EQ(GroundFilteringEx(data.handle, result, option, nullptr), ErrorCode::Success);
    return result;
}

float HeightAboveGround(TestData& data, std::size_t i)
{
    // Reads what the latest run left in the record, so Filter has to come first.
    return GetPCData(data.handle)->getPCPoint(i).heightAboveGround;
}

/// Square root of the mean square.
double SizeOf(const std::vector<double>& errors)
{
    const double squares = std::inner_product(errors.begin(), errors.end(), errors.begin(), 0.0);
    return std::sqrt(squares / static_cast<double>(errors.size()));
}

/// columns x rows points, 1 m apart.
template <class Height>
std::vector<Point3d> Grid(int columns, int rows, const Height& height)
{
    std::vector<Point3d> points;
    // The row index runs fastest: point n lies at i = n / rows, j = n % rows. Tests rely on this
    // order to find a point again.
    for (int i = 0; i < columns; ++i) {
        for (int j = 0; j < rows; ++j)
            points.push_back({static_cast<double>(i), static_cast<double>(j), height(i, j)});
    }
    return points;
}

TEST(LinearPredictGroundFilter, HousesStandOnASlope)
{
    const auto isHouse = [](int i, int j) {
        return (i >= 20 && i <= 34 && j >= 18 && j <= 30) || (i >= 60 && i <= 70 && j >= 60 && j <= 75);
    };
    const auto slope = [](double x, double y) { return 0.02 * x - 0.01 * y; };
    // Both houses are flat offsets of 8 m on top of the slope, so the true height above ground is
    // 8 or 0 at every point.
    TestData data(Grid(100, 100, [&](int i, int j) { return slope(i, j) + (isHouse(i, j) ? 8.0 : 0.0); }));
    const GroundFilteringResult result = Filter(data, Unrefined(50.0));
    for (std::size_t n = 0; n < result.pointClasses.size(); ++n) {
        // Undoes the order of Grid for 100 rows: point 2018 is i = 20, j = 18, a corner of the
        // first house.
        const bool onHouse = isHouse(static_cast<int>(n / 100), static_cast<int>(n % 100));
        ASSERT_EQ(result.pointClasses[n], onHouse ? nonGroundClass : groundClass) << n;
        ASSERT_NEAR(HeightAboveGround(data, n), onHouse ? 8.0 : 0.0, 0.2);
    }
    // 400 terrain points over a plot of about 100 m by 100 m make one for every 5 m by 5 m. They
    // must follow the slope under the houses as well, where there are no ground points.
    EXPECT_EQ(result.terrainPoints.size(), 400U);
    for (const Point3d& p : result.terrainPoints)
        EXPECT_NEAR(p.z, slope(p.x, p.y), 0.1);
}

TEST(LinearPredictGroundFilter, GroundIsThirtyCentimetresThick)
{
    std::vector<Point3d> points = Grid(40, 40, [](int, int) { return 0.0; });
    // The two extra points lie just below and just above 0.3 m. The grid has 40 * 40 = 1600
    // points, so they get the numbers 1600 and 1601, and only the last one is non-ground.
    points.push_back({12.5, 12.5, 0.29});
    points.push_back({22.5, 22.5, 0.31});
    TestData data(points);
    std::vector<std::uint8_t> expected(1601, groundClass);
    expected.push_back(nonGroundClass);
    EXPECT_EQ(Filter(data, Unrefined(100.0)).pointClasses, expected);
    EXPECT_NEAR(HeightAboveGround(data, 1600), 0.29, 1e-5);
    EXPECT_NEAR(HeightAboveGround(data, 1601), 0.31, 1e-5);

    // The list is appended to: the -1 already there stays in front, followed by the number of the
    // one non-ground point.
    std::vector<int> nonGround = {-1};
    EXPECT_EQ(RunLinearPredictGroundFilter(*GetPCData(data.handle), Unrefined(100.0), nonGround,
                                           DummyProgress::instance()),
              ErrorCode::Success);
    EXPECT_EQ(nonGround, (std::vector<int>{-1, 1601}));
}

TEST(LinearPredictGroundFilter, TerrainOfManyShapes)
{
    struct Case {
        const char* what;
        double (*ground)(double x, double y);
        double groundShare;
    };
    // The shares differ because edges and steeper ground cost some points. The slopes have
    // gradients of length 0.1 and 0.2, for instance the root of 0.08² + 0.06². The ditch is 1 m
    // deep, level within 0.4 m of x = 44 and back at the surface 2.4 m from it.
    const Case cases[] = {
        {"flat", [](double, double) { return 0.0; }, 0.999},
        {"a slope of 10 %", [](double x, double y) { return 0.08 * x - 0.06 * y; }, 0.999},
        {"a slope of 20 %", [](double x, double y) { return 0.16 * x - 0.12 * y; }, 0.98},
        {"hills", [](double x, double y) { return 3.0 * std::sin(x / 25.0) * std::cos(y / 30.0); }, 0.99},
        // What is lost lies along the upper edges, and counts as part of an object there.
        {"terraces", [](double x, double) { return std::floor(x / 40.0); }, 0.95},
        {"a ditch", [](double x, double) { return std::clamp(0.5 * std::abs(x - 44.0) - 1.2, -1.0, 0.0); },
         0.98},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        constexpr double far = 5e6;
        LandscapeScan scan = ScanLandscape(25000, c.ground);
        // At 5e6 neighbouring float values are 0.5 m apart, so the filter passes only if it does
        // not squeeze such coordinates into single precision before taking an offset off.
        for (Point3d& p : scan.points)
            p = {p.x + far, p.y + far, p.z + 300.0};
        // These three come after the landscape and its labels. The first is far from everything
        // else and counts as ground; the others hang high above and deep below the scene. A tiling
        // that spans the whole extent at 1e9 would need an enormous number of tiles.
        scan.add({1e9, 1e9, 1e9}, groundClass);
        scan.add({far + 30.0, far + 60.0, 5000.0}, nonGroundClass);
        scan.add({far + 50.0, far + 50.0, -500.0}, nonGroundClass);
        TestData data(scan.points);
        const std::vector<std::uint8_t> classes = Filter(data, defaultGroundFilterOption()).pointClasses;
        const ClassShares right = CompareClasses(scan, classes);
        EXPECT_GT(right.ground, c.groundShare);
        EXPECT_GT(right.others, 0.999);
        // The last point added is the one at -500. It is checked by itself because a single wrong
        // point would vanish in the shares.
        EXPECT_EQ(classes.back(), nonGroundClass) << "an error of the scanner";
    }
}

TEST(LinearPredictGroundFilter, StrayPointsBelowCostNoGround)
{
    for (const double slope : {0.0, 0.3}) {
        SCOPED_TRACE(slope);
        const auto ground = [=](double x, double y) { return slope * x + 2.0 * std::sin(y / 20.0); };
        LandscapeScan scan = ScanLandscape(40000, ground);
        TestData without(scan.points);
        // Taken before the strays are added, so it is the yardstick: the original points must get
        // exactly the same classes with and without them.
        const std::vector<std::uint8_t> expected = Filter(without, defaultGroundFilterOption()).pointClasses;
        AddStraysBelow(scan, ground);
        TestData data(scan.points);
        const std::vector<std::uint8_t> classes = Filter(data, defaultGroundFilterOption()).pointClasses;
        // The strays follow the original points, so the classes are compared over the old length,
        // and the loop below looks at the strays alone.
        EXPECT_TRUE(std::equal(expected.begin(), expected.end(), classes.begin()));
        for (std::size_t i = expected.size(); i < classes.size(); ++i) {
            EXPECT_EQ(classes[i], nonGroundClass);
            // Height above ground is signed: a point below the surface has a negative height
            // instead of being cut off at zero.
            EXPECT_LT(HeightAboveGround(data, i), -1.5);
        }
    }
}

TEST(LinearPredictGroundFilter, FewEchoesFromTheGroundOfDenseWoodsSuffice)
{
    for (const bool hasStrays : {false, true}) {
        for (const DenseWood& wood : {DenseWood{1.0, 0.02, 0.0}, {2.0, 0.01, 25.0}, {4.0, 0.01, 12.0}}) {
            SCOPED_TRACE(testing::Message() << wood.pointsPerSquareMetre << ", " << hasStrays);
            LandscapeScan scan = ScanDenseWood(wood, 2);
            const auto ground = [&](double x, double y) { return wood.heightAt(x, y); };
            // Strays have to be added before the data is built and before the shares are taken, as
            // CompareClasses matches classes with the labels in the scan.
            if (hasStrays) AddStraysBelow(scan, ground, 0.001);
            TestData data(scan.points);
            const ClassShares right =
                CompareClasses(scan, Filter(data, defaultGroundFilterOption()).pointClasses);
            EXPECT_GT(right.ground, 0.95);
            EXPECT_GT(right.others, 0.99);
        }
    }
}

TEST(LinearPredictGroundFilter, UnevenGroundOfSteepWoodsIsGround)
{
    LandscapeScan scan = ScanDenseWood({1.0, 0.1, 28.0}, 1);
    // Bumps of up to 0.6 m are added to every point, plants included, so heights over the ground
    // and the labels remain true. They add a gradient of up to 0.6 / 1.5 = 0.4 along x and 0.6 / 2
    // = 0.3 along y.
    for (Point3d& p : scan.points)
        p.z += 0.6 * std::sin(p.x / 1.5) * std::sin(p.y / 2.0);
    TestData data(scan.points);
    const ClassShares right = CompareClasses(scan, Filter(data, defaultGroundFilterOption()).pointClasses);
    EXPECT_GT(right.ground, 0.97);
    EXPECT_GT(right.others, 0.99);
}

TEST(LinearPredictGroundFilter, GroundClimbsTheFacesOfQuarriesButNoWallsAndCars)
{
    struct Case {
        Land land;
        ScanKind kind;
    };
    for (const auto& [land, kind] : {Case{Land::town, ScanKind::inLines},
                                     {Land::motorway, ScanKind::inLines},
                                     {Land::quarry, ScanKind::severalTripods}})
    {
        SCOPED_TRACE(static_cast<int>(land));
        const Outdoors street(land, 80.0, 2);
        const Scan scan = TakeScan(street.place, kind, 2, {50'000, 80'000});
        TestData data(scan.points);
        const std::vector<std::uint8_t> classes = Filter(data, defaultGroundFilterOption()).pointClasses;
        // Four tallies: ground points and those of them classed as ground, then points high above
        // ground and those of them wrongly classed as ground.
        double ground = 0.0, found = 0.0, high = 0.0, taken = 0.0;
        for (std::size_t i = 0; i < classes.size(); ++i) {
            // Scan coordinates differ from those of the place, so each point is mapped back before
            // its height is compared with the surface.
            const RyGePoint3d p = scan.toPlace(scan.points[i]);
            const bool isFound = classes[i] == groundClass;
            if (street.thingOf(scan.labels[i]).kind == Outdoors::Kind::ground) {
                ground += 1.0;
                found += isFound;
            } else if (p.z > street.heightAt(p.x, p.y) + 1.0) {
                high += 1.0;
                taken += isFound;
            }
        }
        // Multiplying instead of dividing avoids a division by zero. The strict comparisons also
        // fail if the scan holds no ground or nothing high, so an empty tally cannot pass
        // unnoticed.
        EXPECT_GT(found, 0.99 * ground);
        EXPECT_LT(taken, 0.01 * high);
    }
}

TEST(LinearPredictGroundFilter, TheFootOfASlopeIsFoundWhateverTheOrder)
{
    struct Case {
        const char* what;
        double (*ground)(double x, double y);
    };
    // Each shape has a foot where level ground turns into a slope or a low point the filter has to
    // start from: the hillside bends at x = 60, and the hillock, 10 m high, meets the plain 20 m
    // from its centre.
    const Case cases[] = {
        {"a hillside", [](double x, double) { return std::max(0.5 * (x - 60.0), 0.0); }},
        {"a bowl", [](double x, double) { return x * x / 250.0; }},
        {"a hillock",
         [](double x, double y) { return std::max(10.0 - 0.5 * std::hypot(x - 50.0, y - 50.0), 0.0); }},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        LandscapeScan scan = ScanLandscape(40000, c.ground);
        for (const int order : {1, 2}) {
            // Two generators with the same seed and two lists of equal length give the same
            // permutation, so each point keeps its class. The second round shuffles the order left
            // by the first.
            std::ranges::shuffle(scan.points, std::mt19937(order));
            std::ranges::shuffle(scan.classes, std::mt19937(order));
            TestData data(scan.points);
            const GroundFilteringResult result = Filter(data, defaultGroundFilterOption());
            const ClassShares right = CompareClasses(scan, result.pointClasses);
            EXPECT_GT(right.ground, 0.999);
            EXPECT_GT(right.others, 0.999);

            std::vector<double> heightErrors, terrainErrors;
            for (std::size_t i = 0; i < scan.points.size(); ++i) {
                const Point3d& p = scan.points[i];
                // Compares the stored height with the true one for every point, plants and objects
                // included, so a surface that is off shows even where the classes are right.
                heightErrors.push_back(HeightAboveGround(data, i) - (p.z - c.ground(p.x, p.y)));
            }
            for (const Point3d& p : result.terrainPoints)
                terrainErrors.push_back(p.z - c.ground(p.x, p.y));
            EXPECT_LT(SizeOf(heightErrors), 0.3);
            EXPECT_LT(SizeOf(terrainErrors), 0.3);
        }
    }
}

TEST(LinearPredictGroundFilter, SlopesMayFallToAnySide)
{
    constexpr double pi = std::numbers::pi;
    for (int side = 0; side < 8; ++side) {
        SCOPED_TRACE(side);
        // The direction turns by 45 degrees for each side and has length one, so the slope is 30
        // degrees on all eight; only the direction changes. This catches a filter that favours the
        // order in which it visits cells.
        const double alongX = std::cos(side * pi / 4), alongY = std::sin(side * pi / 4);
        const LandscapeScan scan = ScanLandscape(
            15000, [&](double x, double y) { return std::tan(pi / 6) * (alongX * x + alongY * y); });
        TestData data(scan.points);
        const ClassShares right =
            CompareClasses(scan, Filter(data, defaultGroundFilterOption()).pointClasses);
        EXPECT_GT(right.ground, 0.99);
        EXPECT_GT(right.others, 0.99);
        std::vector<double> heights;
        for (std::size_t i = 0; i < scan.points.size(); ++i) {
            // Only true ground points are collected. Their height should be zero, so the root mean
            // square of the heights is itself the error.
            if (scan.classes[i] == groundClass) heights.push_back(HeightAboveGround(data, i));
        }
        EXPECT_LT(SizeOf(heights), 0.15);
    }
}

TEST(LinearPredictGroundFilter, SmallPlotsOnSlopesAreGround)
{
    // The gradient is the root of 0.37² + 0.28², about 0.46. The smallest plot is just 6 m wide,
    // and not even a point at its edge may be lost.
    for (const int side : {7, 12, 20, 45}) {
        SCOPED_TRACE(side);
        // 25 degrees.
        TestData data(Grid(side, side, [](int i, int j) { return 0.37 * i + 0.28 * j; }));
        const std::vector<std::uint8_t> classes = Filter(data, defaultGroundFilterOption()).pointClasses;
        EXPECT_EQ(std::ranges::count(classes, groundClass), side * side);
    }
}

TEST(LinearPredictGroundFilter, RoughGroundIsGround)
{
    std::mt19937 random(1);
    // With a deviation of 0.1 m, about 0.3 % of the points lie more than 0.3 m from the mean
    // level, which is why the test allows for a loss of 1 %.
    std::normal_distribution<double> roughness(0.0, 0.1);
    TestData data(Grid(120, 120, [&](int, int) { return roughness(random); }));
    const std::vector<std::uint8_t> classes = Filter(data, defaultGroundFilterOption()).pointClasses;
    EXPECT_GT(std::ranges::count(classes, groundClass), 0.99 * 120 * 120);
}

TEST(LinearPredictGroundFilter, SteepGroundIsNone)
{
    // 50 degrees.
    TestData data(Grid(60, 60, [](int i, int) { return 1.19 * i; }));
    GroundFilterOption option = Unrefined(100.0);
    // With no terrain wanted, a plot without any ground is a valid answer: every point is
    // non-ground. The run below asks for terrain too, has no ground to make it from, and fails
    // with no classes given out.
    option.collectTerrain = false;
    EXPECT_EQ(Filter(data, option).pointClasses, std::vector<std::uint8_t>(3600, nonGroundClass));

    GroundFilteringResult result;
    EXPECT_EQ(GroundFilteringEx(data.handle, result, Unrefined(100.0), nullptr), ErrorCode::Failed);
    EXPECT_TRUE(result.pointClasses.empty());
}

TEST(LinearPredictGroundFilter, WithoutHierarchyTheLowestPointOfACellIsTerrain)
{
    TestData data({{0, 0, 5}, {1, 4, 3}, {7, 1, 4}, {8, 8, 2}, {9, 9, 1}});
    GroundFilterOption option = Unrefined(100.0);
    option.hierarchicalFiltering = false;
    const GroundFilteringResult result = Filter(data, option);
    EXPECT_EQ(result.pointClasses, std::vector<std::uint8_t>(5, groundClass));
    ASSERT_EQ(result.terrainPoints.size(), 3U);
    // Each terrain point sits at the lower corner of its 5 m cell but has the height of the lowest
    // point inside. Points (0, 0, 5) and (1, 4, 3) share the first cell, which gives (0, 0, 3).
    // The cell at (0, 5) holds no points and is left out.
    const double expected[][3] = {{0, 0, 3}, {5, 0, 4}, {5, 5, 1}};
    for (std::size_t i = 0; i < 3; ++i) {
        const Point3d& p = result.terrainPoints[i];
        EXPECT_TRUE(p.x == expected[i][0] && p.y == expected[i][1] && p.z == expected[i][2]) << i;
    }
}

TEST(LinearPredictGroundFilter, PointsThatAreNoNumbersKeepTheirClass)
{
    constexpr double none = std::numeric_limits<double>::quiet_NaN();
    std::vector<Point3d> points = Grid(50, 50, [](int, int) { return 1.0; });
    points[7] = {none, 1, 1};
    points[8].z = std::numeric_limits<double>::infinity();
    TestData data(points);
    std::vector<std::uint8_t> expected(2500, groundClass);
    // The two points get no class from the filter and stay at 0, without making the run fail or
    // disturbing the classes of their neighbours.
    expected[7] = expected[8] = 0;
    EXPECT_EQ(Filter(data, defaultGroundFilterOption()).pointClasses, expected);
}

TEST(LinearPredictGroundFilter, FiltersDataOnDisk)
{
    TestDataOnDisk data(Grid(40, 40, [](int i, int j) { return i == 20 && j == 20 ? 3.0 : 0.0; }));
    GroundFilteringResult result;
    EXPECT_EQ(GroundFilteringEx(data.handle, result, defaultGroundFilterOption(), nullptr),
              ErrorCode::Success);
    ASSERT_EQ(result.pointClasses.size(), 1600U);
    // The height is read back from the data rather than worked out from the grid, so the check
    // does not depend on the order in which the points are stored.
    for (std::size_t i = 0; i < 1600; ++i)
        EXPECT_EQ(result.pointClasses[i], data.handle.pointAt(i).z > 0.0 ? nonGroundClass : groundClass);
}

TEST(LinearPredictGroundFilter, SizesOutOfRange)
{
    constexpr double none = std::numeric_limits<double>::quiet_NaN();
    struct Case {
        double tileSize, cellSize;
        ErrorCode code;
    };
    // A tile needs more than two cells to a side: 10 / 5 fails while 15 / 5 succeeds. The extreme
    // sizes must not overflow when the extent is divided by them. NaN needs care, since every
    // ordered comparison with it is false.
    const Case cases[] = {
        {0.0, 5.0, ErrorCode::InvalidInput},  {100.0, -1.0, ErrorCode::InvalidInput},
        {none, 5.0, ErrorCode::InvalidInput}, {100.0, none, ErrorCode::InvalidInput},
        {10.0, 5.0, ErrorCode::Failed},       {15.0, 5.0, ErrorCode::Success},
        {1e300, 5.0, ErrorCode::Success},     {100.0, 1e-300, ErrorCode::Success},
        {1e-300, 1e-301, ErrorCode::Success},
    };
    TestData data(Grid(30, 30, [](int, int) { return 1.0; }));
    for (const Case& c : cases) {
        GroundFilterOption option = defaultGroundFilterOption();
        option.tileSize = c.tileSize;
        option.cellSize = c.cellSize;
        GroundFilteringResult result;
        EXPECT_EQ(GroundFilteringEx(data.handle, result, option, nullptr), c.code)
            << c.tileSize << ", " << c.cellSize;
        // On an error no classes are given out; on success there is one for each of the 30 * 30
        // points.
        EXPECT_EQ(result.pointClasses.size(), c.code == ErrorCode::Success ? 900U : 0U);
    }
}

TEST(LinearPredictGroundFilter, LevelsOfATile)
{
    // Only the ratio of tile to cell matters here: ratios of 2, 8, 10, 20 and 200 give 0, 2, 3, 3
    // and 4 levels. No levels at a ratio of 2 goes with the failure of 10 / 5 in SizesOutOfRange.
    EXPECT_EQ(detail::CountLevels(100.0, 5.0), 3);
    EXPECT_EQ(detail::CountLevels(5.0, 0.5), 3);
    EXPECT_EQ(detail::CountLevels(100.0, 0.5), 4);
    EXPECT_EQ(detail::CountLevels(40.0, 5.0), 2);
    EXPECT_EQ(detail::CountLevels(10.0, 5.0), 0);
}

TEST(LinearPredictGroundFilter, CanBeCancelled)
{
    TestData data(ScanLandscape(5000, [](double, double) { return 0.0; }).points);
    // The moments are spread over the run to reach different stages of it. Wherever it stops,
    // neither classes nor terrain points may be given out.
    for (const double at : {0.0, 0.1, 0.5, 0.65, 0.75, 0.9}) {
        ProgressRecorder cancelling(at);
        GroundFilteringResult result;
        EXPECT_EQ(GroundFilteringEx(data.handle, result, defaultGroundFilterOption(), &cancelling),
                  ErrorCode::Cancelled)
            << at;
        EXPECT_TRUE(result.pointClasses.empty() && result.terrainPoints.empty());
    }
    // The same data is filtered once more to the end, so a cancelled run must not leave it
    // unusable.
    ProgressRecorder patient;
    GroundFilteringResult result;
    EXPECT_EQ(GroundFilteringEx(data.handle, result, defaultGroundFilterOption(), &patient),
              ErrorCode::Success);
    EXPECT_TRUE(patient.isComplete());
}

}  // namespace
}  // namespace Norvane::Ko
