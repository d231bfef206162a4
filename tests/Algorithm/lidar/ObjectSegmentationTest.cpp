/*
 * Checks how points are grouped into objects and ground segments, both by the segmentation alone,
 * which gets a list of point numbers, and by the call that can filter the ground first. Scenes are
 * built in a fixed order, ground before cubes, so the expected objects are simply ranges of point
 * numbers. Results are appended to what the caller passes in. The lists are sorted before
 * comparing wherever their order does not matter.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <numeric>

#include "norvane/api/Lidar.h"
#include "tests/support/Landscape.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

using PointLists = std::vector<std::vector<int>>;

std::vector<int> Numbers(std::size_t first, std::size_t end)
{
    // The range is half open: Numbers(3, 6) gives 3, 4, 5.
    std::vector<int> numbers(end - first);
    std::iota(numbers.begin(), numbers.end(), static_cast<int>(first));
    return numbers;
}

/// The lists by their first points, each in increasing order.
PointLists Sorted(PointLists lists)
{
    // The inner lists have to be sorted first, since the outer sort compares them from their first
    // elements on.
    for (std::vector<int>& list : lists)
        std::ranges::sort(list);
    std::ranges::sort(lists);
    return lists;
}

void AddGround(std::vector<Point3d>& points, int columns, int rows, double spacing)
{
    for (int i = 0; i < columns; ++i) {
        for (int j = 0; j < rows; ++j)
            points.push_back({spacing * i, spacing * j, 0.0});
    }
}

/// The surface of a cube of 4 m, as 386 points.
void AddCube(std::vector<Point3d>& points, const Point3d& corner)
{
    constexpr int steps = 8;
    const auto isEnd = [](int i) { return i == 0 || i == steps; };
    for (int i = 0; i <= steps; ++i) {
        for (int j = 0; j <= steps; ++j) {
            for (int k = 0; k <= steps; ++k) {
                // Of the 9 * 9 * 9 = 729 grid points the inner 7 * 7 * 7 = 343 are skipped, which
                // leaves 386.
                if (isEnd(i) || isEnd(j) || isEnd(k))
                    points.push_back({corner.x + 0.5 * i, corner.y + 0.5 * j, corner.z + 0.5 * k});
            }
        }
    }
}

LiDARDataSegmentResult Segment(const std::vector<Point3d>& points, const LiDARObjectSegmentOption& option)
{
    TestData data(points);
    LiDARDataSegmentResult result;
    // All points go in, ground included, with no ground filtering before, so the segmentation has
    // to tell the ground from the objects itself.
    EXPECT_EQ(LiDARObjectSegmentEx(data.handle, Numbers(0, points.size()), option, result, nullptr),
              ErrorCode::Success);
    return result;
}

TEST(ObjectSegmentation, ObjectsOverTheGroundAndAcrossTiles)
{
    std::vector<Point3d> points;
    // The ground is 130 m long and so reaches over the tile border near x = 100. The first cube
    // spans x = 98 to 102 and lies across it, yet has to come out as one object, while the ground
    // comes in two segments.
    AddGround(points, 326, 101, 0.4);
    const std::size_t ground = points.size();
    AddCube(points, {98, 20, 2});
    AddCube(points, {40, 10, 2});
    const LiDARDataSegmentResult result = Segment(points, {});

    EXPECT_EQ(Sorted(result.objects),
              (PointLists{Numbers(ground, ground + 386), Numbers(ground + 386, ground + 772)}));
    EXPECT_EQ(result.groundSegments.size(), 2U);
    const auto first = result.classes.begin(), end = first + static_cast<std::ptrdiff_t>(ground);
    EXPECT_GE(std::count(first, end, groundClass), 0.995 * static_cast<double>(ground));
    // Only ground points get a class here; the 2 * 386 points of the cubes stay at 0.
    EXPECT_EQ(std::count(end, result.classes.end(), 0U), 772);
}

TEST(ObjectSegmentation, AStrayPointBelowOrAboveChangesNothing)
{
    std::vector<Point3d> points;
    AddGround(points, 100, 100, 0.4);
    AddCube(points, {20, 20, 2});
    const LiDARDataSegmentResult expected = Segment(points, {});
    for (const double height : {-1000.0, -10.0, -2.6, 100.0, 1000.0}) {
        SCOPED_TRACE(height);
        std::vector<Point3d> withStray = points;
        // Added last, the stray leaves all other numbers unchanged, so the lists can be compared
        // directly. Equal lists also mean that the stray itself is in none of them.
        withStray.push_back({10, 10, height});
        const LiDARDataSegmentResult result = Segment(withStray, {});
        EXPECT_EQ(result.objects, expected.objects);
        EXPECT_EQ(result.groundSegments, expected.groundSegments);
    }
}

TEST(ObjectSegmentation, ClumpsOfStrayPointsBelowChangeNothing)
{
    LandscapeScan scan;
    AddGround(scan.points, 100, 100, 0.4);
    AddCube(scan.points, {20, 20, 2});
    const LiDARDataSegmentResult expected = Segment(scan.points, {});
    // The strays must come after the expected result is taken, and they follow the 10000 ground
    // points and the 386 of the cube.
    AddStraysBelow(scan, [](double, double) { return 0.0; });
    const LiDARDataSegmentResult result = Segment(scan.points, {});
    EXPECT_EQ(result.objects, expected.objects);
    EXPECT_EQ(result.groundSegments, expected.groundSegments);

    TestData data(scan.points);
    LiDARDataSegmentResult filtered;
    ASSERT_EQ(LiDARDataSegmentEx(data.handle, {}, {}, filtered, nullptr), ErrorCode::Success);
    // With the ground filtered first, the strays must not turn up as objects either: the cube is
    // the only one.
    EXPECT_EQ(Sorted(filtered.objects), PointLists{Numbers(10000, 10386)});
}

TEST(ObjectSegmentation, JoinsTilesWithVoxelsOfDifferentSize)
{
    std::vector<Point3d> points;
    PointLists expected;
    const auto addLine = [&](const Point3d& start, const Vector3d& step, int count) {
        const std::size_t first = points.size();
        for (int i = 0; i < count; ++i)
            points.push_back({start.x + i * step.x, start.y + i * step.y, start.z + i * step.z});
        expected.push_back(Numbers(first, points.size()));
    };
    // The mast is so high that the voxels of its tile become larger.
    addLine({0, 0, 0}, {0, 0, 0.5}, 300);
    // Runs from x = 80 to 119.6 across the border at 100 and must stay in one piece although the
    // voxels differ on either side.
    addLine({80, 50, 20}, {0.4, 0, 0}, 100);
    // These two end at the border of the tiles, far apart.
    addLine({80, 5, 20}, {0.4, 0, 0}, 49);
    // The line before ends at x = 99.2 and this one starts at 101, but they are 90 m apart in y.
    // Joining whatever touches the border would merge them.
    addLine({101, 95, 20}, {0.4, 0, 0}, 50);
    // No sorting of the expected lists is needed, as the lines were added in increasing order of
    // their numbers.
    EXPECT_EQ(Sorted(Segment(points, {}).objects), expected);
}

TEST(ObjectSegmentation, KeepsSmallObjectsOnRequest)
{
    std::vector<Point3d> points = {{0, 0, 0}, {1.5, 0, 0}, {50, 50, 0}};
    LiDARObjectSegmentOption option;
    EXPECT_EQ(Segment(points, option).objects, PointLists());
    option.removeSmallSegments = false;
    // One of the two lists is empty, and the lone point 2 is in neither, so callers who keep small
    // segments must expect empty lists.
    EXPECT_EQ(Sorted(Segment(points, option).objects), (PointLists{{}, {0, 1}}));
}

TEST(ObjectSegmentation, AfterGroundFiltering)
{
    std::vector<Point3d> points;
    AddGround(points, 100, 90, 1.0);
    AddCube(points, {20, 20, 2});
    AddCube(points, {60, 40, 2});
    TestData data(points);
    LiDARDataSegmentResult result;
    // Earlier contents must survive: the new entries follow them, which gives 1 + 9000 + 772 =
    // 9773 classes. The numbers in the objects still count points of the data, not places in the
    // longer class list.
    result.classes = {7};
    result.objects = {{5}};
    ASSERT_EQ(LiDARDataSegmentEx(data.handle, {}, {}, result, nullptr), ErrorCode::Success);
    EXPECT_EQ(Sorted(result.objects), (PointLists{{5}, Numbers(9000, 9386), Numbers(9386, 9772)}));
    ASSERT_EQ(result.classes.size(), 9773U);
    EXPECT_EQ(result.classes[0], 7U);
    EXPECT_EQ(std::ranges::count(result.classes, groundClass), 9000);
    EXPECT_EQ(std::ranges::count(result.classes, nonGroundClass), 772);
}

TEST(ObjectSegmentation, LowFlatRoofsAreObjects)
{
    // The strict limits leave out points right on the edge. The roof covers less than 10 m by 8 m
    // and has no walls, so only its height of 3.5 m sets it apart.
    const auto isRoof = [](const Point3d& p) { return p.x > 10 && p.x < 20 && p.y > 10 && p.y < 18; };
    std::vector<Point3d> points;
    AddGround(points, 100, 100, 0.4);
    for (Point3d& p : points)
        p.z = isRoof(p) ? 3.5 : 0.0;
    TestData data(points);
    LiDARDataSegmentResult result;
    ASSERT_EQ(LiDARDataSegmentEx(data.handle, {}, {}, result, nullptr), ErrorCode::Success);
    ASSERT_EQ(result.objects.size(), 1U);
    for (std::size_t i = 0; i < points.size(); ++i)
        EXPECT_EQ(result.classes[i], isRoof(points[i]) ? nonGroundClass : groundClass);

    // The records remember how high they are.
    LiDARDataSegmentResult again;
    // The roof alone offers no ground to compare with, so this works only after the first call on
    // the same data has stored the heights.
    ASSERT_EQ(LiDARObjectSegmentEx(data.handle, result.objects.front(), {}, again, nullptr),
              ErrorCode::Success);
    EXPECT_EQ(again.objects.size(), 1U);
}

TEST(ObjectSegmentation, OfDataOnDisk)
{
    std::vector<Point3d> points;
    AddCube(points, {0, 0, 0});
    AddCube(points, {20, 0, 0});
    TestDataOnDisk data(points);
    LiDARObjectSegmentOption option;
    // There is no ground in this scene, so the filter is switched off and only the segmentation
    // runs.
    option.filterGround = 0;
    LiDARDataSegmentResult result;
    ASSERT_EQ(LiDARDataSegmentEx(data.handle, {}, option, result, nullptr), ErrorCode::Success);
    ASSERT_EQ(result.objects.size(), 2U);
    for (const std::vector<int>& object : result.objects) {
        // Points are told apart by position, not by number, so the check holds whatever order the
        // data on disk has. Each object must lie wholly on one side of x = 10.
        const auto isLeft = [&](int i) { return data.handle.pointAt(i).x < 10.0; };
        EXPECT_TRUE(std::ranges::all_of(object, isLeft) || std::ranges::none_of(object, isLeft));
    }
}

TEST(ObjectSegmentation, RefusesWhatIsNoInput)
{
    TestData data(ScanTreetops().points);
    struct Case {
        const char* what;
        std::vector<int> indices;
        double voxelSize;
        ErrorCode code;
    };
    // An empty list is a failure, while a wrong number or size is invalid input. 3750 is the first
    // number past the last point, and one bad number spoils the whole list.
    const Case cases[] = {
        {"no points", {}, 1.0, ErrorCode::Failed},
        {"negative index", {0, -1}, 1.0, ErrorCode::InvalidInput},
        {"index past the end", {3750}, 1.0, ErrorCode::InvalidInput},
        {"no size", {0, 1}, 0.0, ErrorCode::InvalidInput},
        {"size that is no number", {0, 1}, std::numeric_limits<double>::quiet_NaN(), ErrorCode::InvalidInput},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        LiDARObjectSegmentOption option;
        option.voxelSize = c.voxelSize;
        LiDARDataSegmentResult result;
        EXPECT_EQ(LiDARObjectSegmentEx(data.handle, c.indices, option, result, nullptr), c.code);
        EXPECT_TRUE(result.classes.empty() && result.objects.empty() && result.groundSegments.empty());
    }
}

TEST(ObjectSegmentation, CanBeCancelled)
{
    for (const double progress : {0.0, 0.05, 0.3, 0.72, 0.9}) {
        // Fresh data for each round, so nothing stored by one cancelled run can influence the
        // next.
        TestData data(ScanTreetops().points);
        ProgressRecorder cancelling(progress);
        LiDARDataSegmentResult result;
        EXPECT_EQ(LiDARDataSegmentEx(data.handle, {}, {}, result, &cancelling), ErrorCode::Cancelled);
        // Unlike the morphological filter on its own, this call gives out nothing when it is
        // stopped.
        EXPECT_TRUE(result.classes.empty() && result.objects.empty());
    }
}

}  // namespace
}  // namespace Norvane::Ko
