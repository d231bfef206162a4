/*
 * Runs the road filter on made-up clouds whose roads, if there are any, lie along y around x = 0,
 * so a line can be judged by its x and its reach in y. RoadNetworkFilteringEx fills a result with
 * a class for each point and three parallel lists of lines: middles, first sides and second sides.
 * An index means the same road in all three, and a line may be empty, so the tests look for lines
 * with points before they measure them. The last test calls the curb detection alone, which writes
 * its classes into the records.
 */
#include "norvane/Algorithm/lidar/RoadNetworkFilter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

#include "norvane/core/data/PointRecords.h"
#include "norvane/core/operations/DataAccess.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

/// A road along y from 0 to `length`, `halfWidth` to either side of x = 0, with four points far beside it.
std::vector<Point3d> Road(double halfWidth, double length, double step, double farAside)
{
    std::vector<Point3d> points;
    // The steps in use, 0.5 and 0.25, are exact in binary, so both loops reach their last value
    // without rounding errors.
    for (double x = -halfWidth; x <= halfWidth; x += step) {
        for (double y = 0.0; y <= length; y += step)
            points.push_back({x, y, 0.0});
    }
    // These points widen the extent of the cloud without adding ground next to the road.
    for (const double x : {-farAside, farAside}) {
        points.push_back({x, 0.0, 0.0});
        points.push_back({x, length, 0.0});
    }
    return points;
}

/// A street between pavements that are `curb` higher, with both edges of its curbs at x = -3 and x = 3.
std::vector<Point3d> Street(double curb)
{
    std::vector<Point3d> points = Road(5.0, 40.0, 0.25, 25.0);
    // Points from 3 up to and including 5 are raised; the four far ones stay at 0, as they lie
    // beyond 5.
    for (Point3d& p : points)
        p.z = std::abs(p.x) < 3.0 || std::abs(p.x) > 5.0 ? 0.0 : curb;
    // The grid alone would spread the step over the gap from 2.75 to 3; these rows bring low and
    // high points within 0.07 of each other.
    for (double y = 0.0; y <= 40.0; y += 0.25) {
        for (const double side : {-1.0, 1.0}) {
            points.push_back({side * 2.95, y, 0.0});
            points.push_back({side * 3.02, y, curb});
        }
    }
    return points;
}

TEST(RoadNetworkFilter, FindsTheMiddleOfARoad)
{
    TestData data(Road(4.0, 80.0, 0.5, 30.0));
    RoadNetworkFilterOption option;
    option.sigma = 2.31;
    RoadFeatureResult result;
    ProgressRecorder host;
    ASSERT_EQ(RoadNetworkFilteringEx(data.handle, option, result, &host), ErrorCode::Success);
    EXPECT_TRUE(host.isComplete());

    ASSERT_EQ(result.pointClasses.size(), data.handle.size());
    // Road() gives 17 * 161 + 4 = 2741 points here, so 54 may miss the ground class, which leaves
    // room for the four far ones.
    EXPECT_GE(std::ranges::count(result.pointClasses, groundClass), 0.98 * data.handle.size());
    ASSERT_EQ(result.centerLines.size(), static_cast<std::size_t>(result.lineCount));
    ASSERT_EQ(result.firstSideLines.size(), result.centerLines.size());
    ASSERT_EQ(result.secondSideLines.size(), result.centerLines.size());
    const auto isFound = [](const std::vector<Point3d>& line) { return !line.empty(); };
    // lineCount includes the empty entries, so only lines with points are counted as roads.
    ASSERT_EQ(std::ranges::count_if(result.centerLines, isFound), 1);
    const std::vector<Point3d>& line = *std::ranges::find_if(result.centerLines, isFound);
    for (const Point3d& p : line)
        EXPECT_LE(std::abs(p.x), 0.6);
    const auto [first, last] = std::ranges::minmax(line, {}, &Point3d::y);
    EXPECT_LT(first.y, 3.0);
    EXPECT_GT(last.y, 77.0);
}

/// How far along y the lines reach that keep to within a metre of x = 0.
double LengthOfMiddle(const RoadFeatureResult& result)
{
    double length = 0.0;
    for (const std::vector<Point3d>& line : result.centerLines) {
        // One point beyond a metre rules out the whole line. The check for an empty line has to
        // come first, as minmax needs at least one element.
        if (line.empty() || std::ranges::any_of(line, [](const Point3d& p) { return std::abs(p.x) > 1.0; }))
            continue;
        const auto [first, last] = std::ranges::minmax(line, {}, &Point3d::y);
        // Pieces add up: a middle broken into 0 to 40 and 45 to 100 still counts 95.
        length += last.y - first.y;
    }
    return length;
}

TEST(RoadNetworkFilter, FindsTheRoadInANarrowStripWhateverTheOrder)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> fraction(0.0, 1.0);
    std::vector<Point3d> points;
    // The strip is 14 m wide and 100 m long with 10 points per square metre. y grows with i, so
    // the first cloud comes sorted along the road.
    for (int i = 0; i < 14000; ++i) {
        const double x = 14.0 * fraction(random) - 7.0;
        points.push_back({x, i / 140.0, std::abs(x) < 4.0 ? 0.0 : 1.0 + fraction(random)});
    }
    TestData inOrder(points);
    std::ranges::shuffle(points, random);
    TestData shuffled(points);
    RoadFeatureResult results[2];
    ASSERT_EQ(RoadNetworkFilteringEx(inOrder.handle, {}, results[0], nullptr), ErrorCode::Success);
    ASSERT_EQ(RoadNetworkFilteringEx(shuffled.handle, {}, results[1], nullptr), ErrorCode::Success);
    // The size of the raster may vary by 5 percent with the order, but the road has to be found in
    // both clouds.
    EXPECT_NEAR(results[0].rasterRows, results[1].rasterRows, 0.05 * results[0].rasterRows);
    for (const RoadFeatureResult& result : results)
        EXPECT_GT(LengthOfMiddle(result), 90.0);
}

TEST(RoadNetworkFilter, StrayPointsBelowLeaveTheRoadWhole)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> fraction(0.0, 1.0);
    std::vector<Point3d> road;
    for (int i = 0; i < 60000; ++i) {
        const double x = 60.0 * fraction(random) - 30.0;
        road.push_back({x, i / 600.0, std::abs(x) < 4.0 ? 0.0 : 1.0 + fraction(random)});
    }
    for (const double depth : {10.0, 1000.0}) {
        SCOPED_TRACE(depth);
        std::vector<Point3d> points = road;
        // The strays lie at x = 2, 1, 0, -1, -2 and y = 10, 28, 46, 64, 82, all under the road,
        // where a hole in the ground could cut its middle line.
        for (int i = 0; i < 5; ++i)
            points.push_back({2.0 - i, 10.0 + 18.0 * i, -depth});
        TestData data(points);
        RoadFeatureResult result;
        ASSERT_EQ(RoadNetworkFilteringEx(data.handle, {}, result, nullptr), ErrorCode::Success);
        // y ends just under 100, so less than a metre may be lost in all.
        EXPECT_GT(LengthOfMiddle(result), 99.0);
    }
}

TEST(RoadNetworkFilter, FindsNoRoadsBetweenTreesOnAMeadow)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> fraction(0.0, 1.0);
    std::vector<Point3d> trees, points;
    // The z of a tree holds the radius of its crown, 1.5 to 3.5 m, not a height; isAbove compares
    // the distance in the plane with it.
    for (int i = 0; i < 100; ++i)
        trees.push_back({120.0 * fraction(random), 120.0 * fraction(random), 1.5 + 2.0 * fraction(random)});
    for (int i = 0; i < 100000; ++i) {
        Point3d p{120.0 * fraction(random), 120.0 * fraction(random), 0.0};
        const auto isAbove = [&](const Point3d& tree) {
            return std::hypot(p.x - tree.x, p.y - tree.y) < tree.z;
        };
        // Under a crown, seven points in ten go up to between 4 and 7 m and the rest stay on the
        // ground. The number is drawn only under a crown, so swapping the two conditions would
        // change the whole random sequence.
        if (std::ranges::any_of(trees, isAbove) && fraction(random) < 0.7) p.z = 4.0 + 3.0 * fraction(random);
        points.push_back(p);
    }
    TestData data(points);
    RoadFeatureResult result;
    ASSERT_EQ(RoadNetworkFilteringEx(data.handle, {}, result, nullptr), ErrorCode::Success);
    const auto isFound = [](const std::vector<Point3d>& line) { return !line.empty(); };
    EXPECT_LE(std::ranges::count_if(result.centerLines, isFound), 1);
}

TEST(RoadNetworkFilter, FindsCurbs)
{
    // Only the step of 0.15 counts as a curb: 0.3 is too high and 0.03 too low, and both must
    // leave the sides empty.
    for (const double curb : {0.15, 0.3, 0.03}) {
        SCOPED_TRACE(curb);
        TestData data(Street(curb));
        RoadNetworkFilterOption option;
        option.detectCurbs = true;
        option.sigma = 2.89;
        RoadFeatureResult result;
        ASSERT_EQ(RoadNetworkFilteringEx(data.handle, option, result, nullptr), ErrorCode::Success);
        // Longest means most points, not most metres. Its index also picks the two sides that
        // belong to it.
        const auto longest = std::ranges::max_element(result.centerLines, {}, &std::vector<Point3d>::size);
        ASSERT_NE(longest, result.centerLines.end());
        const std::size_t i = longest - result.centerLines.begin();
        for (const auto* sides : {&result.firstSideLines, &result.secondSideLines}) {
            const std::vector<Point3d>& side = (*sides)[i];
            if (curb != 0.15) {
                EXPECT_TRUE(side.empty());
                continue;
            }
            EXPECT_GE(side.size(), 100U);
            for (const Point3d& p : side)
                EXPECT_NEAR(std::abs(p.x), 3.0, 0.3);
        }
    }
}

TEST(RoadNetworkFilter, FindsTheEdgesOfARoadThroughSparseGround)
{
    std::vector<Point3d> points = Road(4.0, 80.0, 0.25, 30.0);
    for (int i = 9; i < 40; ++i) {
        for (int j = 0; j <= 160; ++j) {
            // As j grows, the sum runs through all remainders by 7, so two grid points in seven
            // stay: about 1.1 per square metre against 16 on the road. For i = 9 the first one
            // kept is j = 3, as 27 + 15 = 42.
            if ((3 * i + 5 * j) % 7 < 2)
                points.insert(points.end(), {{0.5 * i, 0.5 * j, 0}, {-0.5 * i, 0.5 * j, 0}});
        }
    }
    TestData data(points);
    RoadFeatureResult result;
    ASSERT_EQ(RoadNetworkFilteringEx(data.handle, defaultRoadNetworkFilterOption(), result, nullptr),
              ErrorCode::Success);
    const auto longest = std::ranges::max_element(result.centerLines, {}, &std::vector<Point3d>::size);
    ASSERT_NE(longest, result.centerLines.end());
    for (const auto* sides : {&result.firstSideLines, &result.secondSideLines}) {
        const std::vector<Point3d>& side = (*sides)[longest - result.centerLines.begin()];
        EXPECT_GE(side.size(), 20U);
        for (const Point3d& p : side)
            EXPECT_NEAR(std::abs(p.x), 4.3, 0.75);
    }
}

TEST(RoadNetworkFilter, AnswersOddInput)
{
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    const std::vector<Point3d> road = Road(4.0, 80.0, 0.5, 30.0);
    std::vector<Point3d> withStray = road, withNan = road;
    withStray.push_back({1e9, -1e9, 0.0});
    withNan.push_back({nan, 1.0, 1.0});
    // Sets one field through a pointer to member and leaves the others at their defaults, so a
    // case differs in a single option.
    const auto with = [](auto RoadNetworkFilterOption::* field, auto value) {
        RoadNetworkFilterOption option;
        option.*field = value;
        return option;
    };
    using Option = RoadNetworkFilterOption;
    struct Case {
        const char* what;
        std::vector<Point3d> points;
        RoadNetworkFilterOption option;
        ErrorCode code;
        bool findsRoad;
    };
    // A sigma of zero or NaN is no error but finds no road, while such a cell size factor still
    // finds one. The sigma of 6 is tried on a smaller cloud, 10 m by 10 m, where it is refused.
    const Case cases[] = {
        {"a point far away", withStray, {}, ErrorCode::Success, true},
        {"only classes", road, with(&Option::skipRasterStage, true), ErrorCode::Success, false},
        {"sigma 0", road, with(&Option::sigma, 0.0), ErrorCode::Success, false},
        {"sigma no number", road, with(&Option::sigma, nan), ErrorCode::Success, false},
        {"sigma too large", Road(4.0, 10.0, 0.5, 5.0), with(&Option::sigma, 6.0), ErrorCode::InvalidInput,
         false},
        {"only longer lines", road, with(&Option::minLineLength, 500.0), ErrorCode::Success, false},
        {"cells of no size", road, with(&Option::cellSizeFactor, 0.0), ErrorCode::Success, true},
        {"cell size no number", road, with(&Option::cellSizeFactor, nan), ErrorCode::Success, true},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        TestData data(c.points);
        RoadFeatureResult result;
        EXPECT_EQ(RoadNetworkFilteringEx(data.handle, c.option, result, nullptr), c.code);
        // The classes are complete even in the case that ends in InvalidInput. Raster rows need
        // success and the raster stage, but no line has to be found for them.
        EXPECT_EQ(result.pointClasses.size(), c.points.size());
        EXPECT_EQ(result.rasterRows > 0, c.code == ErrorCode::Success && !c.option.skipRasterStage);
        const auto isFound = [](const std::vector<Point3d>& line) { return !line.empty(); };
        EXPECT_EQ(std::ranges::any_of(result.centerLines, isFound), c.findsRoad);
    }
    RoadFeatureResult result;
    PCDataHandle empty;
    EXPECT_EQ(RoadNetworkFilteringEx(empty, {}, result, nullptr), ErrorCode::InvalidInput);
    EXPECT_TRUE(result.pointClasses.empty());
}

TEST(RoadNetworkFilter, CanBeCancelledAnywhere)
{
    const std::vector<Point3d> points = Street(0.15);
    for (const bool curbs : {false, true}) {
        for (const double at : {0.0, 0.1, 0.3, 0.5, 0.9, 0.95, 0.98}) {
            SCOPED_TRACE(testing::Message() << (curbs ? "curbs" : "edges") << " until " << at);
            TestData data(points);
            RoadNetworkFilterOption option;
            option.detectCurbs = curbs;
            RoadFeatureResult result;
            ProgressRecorder host(at);
            EXPECT_EQ(RoadNetworkFilteringEx(data.handle, option, result, &host), ErrorCode::Cancelled);
            // A cancelled run may leave entries in centerLines, but none with points that a caller
            // could take for a road.
            for (const std::vector<Point3d>& line : result.centerLines)
                EXPECT_TRUE(line.empty());
        }
    }
}

TEST(RoadNetworkFilter, MarksPointsOnCurbs)
{
    std::vector<Point3d> points = Street(0.15);
    const std::size_t alone = points.size();
    // This pair has the step of a curb, 0.15 over a distance of 0.05, but no neighbours that
    // continue it, so class 0 is expected.
    points.insert(points.end(), {{20.0, 20.0, 0.0}, {20.05, 20.0, 0.15}});
    points.push_back({std::numeric_limits<double>::quiet_NaN(), 0.0, 0.0});
    TestData data(points);
    RoadNetworkFilter filter({});
    ASSERT_EQ(filter.PointWiseCurbDetection(*GetPCData(data.handle)), ErrorCode::Success);
    const auto records = detail::RecordsOf(*GetPCData(data.handle));
    for (std::size_t i = 0; i < points.size(); ++i) {
        // The rows at 2.95, 3 and 3.02 are at most 0.05 off and have to be 3. Those at 2.75 and
        // 3.25 are 0.25 off, where either class is accepted. With NaN as x both comparisons are
        // false, so that point counts as away from the curb and must be 0.
        const double distance = std::abs(std::abs(points[i].x) - 3.0);
        const bool isOnCurb = i < alone && distance < 0.06;
        const bool isNearCurb = distance < 0.5;
        if (isOnCurb || !isNearCurb) {
            EXPECT_EQ(records[i].classCode, isOnCurb ? 3 : 0) << i;
        }
    }
}

}  // namespace
}  // namespace Norvane::Ko
