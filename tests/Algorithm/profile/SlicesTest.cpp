/*
 * Checks how point clouds are cut by planes: single slices, evenly spaced series, the points
 * around a plane, and the handler beneath them. The clouds are synthetic, mostly cylinders of
 * radius 1, so a test can work out the expected points itself by measuring each point's distance
 * to the plane. The fixture holds the handle; a test fills it first and then slices it, while
 * tests of SlicingHandler pass their data directly. Normals of various lengths are used
 * throughout, because the length must not affect the thickness or the step.
 */
#include "norvane/api/Slices.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <random>

#include "norvane/Algorithm/profile/SlicingHandler.h"
#include "norvane/core/data/PCDataDefault.h"
#include "tests/support/LineScan.h"

namespace Norvane::Ko {
namespace {

/// Points on a cylinder of radius 1 about the z axis, at heights from `bottom` to `top`.
void AddCylinder(double bottom, double top, int count, std::vector<Point3d>& points)
{
    // The seed is the same in each call and the points are appended. Two calls with different
    // heights therefore give two pieces of one column, repeatable from run to run.
    std::mt19937 random(7);
    std::uniform_real_distribution<double> angle(0.0, 2.0 * std::numbers::pi), height(bottom, top);
    for (int i = 0; i < count; ++i) {
        const double a = angle(random);
        points.push_back({std::cos(a), std::sin(a), height(random)});
    }
}

class Slices : public testing::Test {
protected:
    // ASSERT_EQ returns from the function it stands in, so this has to be a void function.
    void fill(const std::vector<Point3d>& points)
    {
        ASSERT_EQ(PCDataFactory::getFactory().initializePCData(handle, points, false, nullptr),
                  ErrorCode::Success);
    }

    PCDataHandle handle;

private:
    // Built from `handle`, so `handle` must be declared first. Members are destroyed in reverse
    // order, so this one goes while the handle still exists.
    ScopeDataHandle scope_{handle};
};

Point3d Transform(const double (&m)[16], const Point2d& p)
{
    // The matrix is 4 by 4, stored row by row. A point of the slice has z = 0, which is why m[2],
    // m[6] and m[10] do not appear.
    return {m[0] * p.x + m[1] * p.y + m[3], m[4] * p.x + m[5] * p.y + m[7], m[8] * p.x + m[9] * p.y + m[11]};
}

TEST_F(Slices, ProjectionTakesExactlyThePointsOfTheSlab)
{
    std::vector<Point3d> points;
    AddCylinder(0, 4, 20000, points);
    fill(points);
    SliceResult result;
    ASSERT_EQ(SlicePoints(handle, {{0, 0, 2}, {0, 0, 3}, SliceType::Projection}, result, nullptr),
              ErrorCode::Success);

    // A single slice reaches two densities to either side of its plane. The density is asked for
    // with the same arguments wherever a test needs the thickness of a slab.
    const double halfThickness = 2.0 * handle.getDensity(400, 10);
    const auto near = [&](const Point3d& p) { return std::abs(p.z - 2.0) <= halfThickness; };
    EXPECT_EQ(result.points.size(),
              static_cast<std::size_t>(std::count_if(points.begin(), points.end(), near)));
    ASSERT_EQ(result.points2d.size(), result.points.size());
    for (std::size_t i = 0; i < result.points.size(); ++i) {
        // Points in space and in the plane belong together by index, and the transform must lead
        // from one to the other. Projection runs along z here, so the radius stays 1 and just the
        // height changes.
        const Point3d p = result.points[i], transformed = Transform(result.transform, result.points2d[i]);
        ASSERT_NEAR(p.z, 2.0, 1e-9);
        ASSERT_NEAR(std::hypot(p.x, p.y), 1.0, 1e-9);
        ASSERT_LE(std::hypot(p.x - transformed.x, p.y - transformed.y, p.z - transformed.z), 1e-9);
    }
}

TEST_F(Slices, IntersectionCrossesTheSurface)
{
    std::vector<Point3d> points;
    AddCylinder(0, 4, 20000, points);
    fill(points);
    SliceResult result;
    // A tilted plane, 0.3 x + z = 2. It meets the cylinder at heights from 1.7 to 2.3, well inside
    // the cloud.
    const SliceOption option = {{0, 0, 2}, {0.3, 0, 1}, SliceType::Intersection};
    ASSERT_EQ(SlicePoints(handle, option, result, nullptr), ErrorCode::Success);
    ASSERT_GT(result.points.size(), 200u);
    for (const Point3d& p : result.points) {
        ASSERT_NEAR(0.3 * p.x + p.z - 2.0, 0.0, 1e-9);
        // Points of an intersection are computed between points of the cloud, so they may lie
        // slightly off the cylinder, unlike projected ones.
        ASSERT_NEAR(std::hypot(p.x, p.y), 1.0, 0.02);
    }
}

TEST_F(Slices, CutsBetweenTheLinesOfAVehiclesScanAreWhole)
{
    constexpr double distance = 0.15;
    constexpr std::size_t pointsInLine = 690;
    constexpr int count = 12;
    fill(LineScan(distance / 0.01).points);
    for (const SliceType type : {SliceType::Projection, SliceType::Intersection}) {
        SCOPED_TRACE(static_cast<int>(type));
        const Point3d start = {1, 2.03, 0.7};
        // Twelve cuts, 0.0125 apart, cover one distance between scan lines, so most of them fall
        // between two lines. A thirteenth would repeat the position of the first.
        const double step = distance / count;
        for (int i = 0; i < count; ++i) {
            SliceResult slice;
            ASSERT_EQ(SlicePoints(handle, {{1, start.y + i * step, 0.7}, {0, 1, 0}, type}, slice, nullptr),
                      ErrorCode::Success);
            EXPECT_GE(slice.points.size(), pointsInLine);
        }
        std::vector<SliceResult> series;
        ASSERT_EQ(MultiSlicePoints(handle, {count, step, start, {0, 1, 0}, type}, series, nullptr),
                  ErrorCode::Success);
        // No cut may be left out, although a series skips slices without points.
        EXPECT_EQ(series.size(), static_cast<std::size_t>(count));
        for (const SliceResult& slice : series)
            EXPECT_GE(slice.points.size(), pointsInLine);
    }
}

TEST_F(Slices, SeriesSkipsEmptySlicesAndPlacesEachResult)
{
    std::vector<Point3d> points;
    AddCylinder(0, 1, 10000, points);
    // Leaves a gap from 1 to 2 between the two pieces.
    AddCylinder(2, 3, 10000, points);
    fill(points);
    for (const SliceType type : {SliceType::Projection, SliceType::Intersection}) {
        for (const double normalLength : {1.0, 2.0}) {
            // A slice exactly at the end of a piece has no points on one side.
            const double start = type == SliceType::Projection ? 0.0 : 0.1;
            const MultiSliceOption option = {6, 0.5, {0, 0, start}, {0, 0, normalLength}, type};
            std::vector<SliceResult> results;
            ASSERT_EQ(MultiSlicePoints(handle, option, results, nullptr), ErrorCode::Success);
            std::vector<double> heights;
            for (const SliceResult& result : results) {
                // Skipped slices leave no placeholder, so the index does not tell the plane. The
                // height has to be read from the shift in z.
                heights.push_back(result.transform[11]);
                for (const Point3d& p : result.points)
                    ASSERT_NEAR(p.z, heights.back(), 1e-9);
            }
            // Projection planes lie at 0, 0.5, 1, 1.5, 2 and 2.5, and 1.5 falls into the gap.
            // Intersection planes start at 0.1, and both 1.1 and 1.6 fall into it. A normal of
            // length 2 must not double the step.
            const std::vector<double> expected = type == SliceType::Projection
                                                     ? std::vector<double>{0, 0.5, 1, 2, 2.5}
                                                     : std::vector<double>{0.1, 0.6, 2.1, 2.6};
            ASSERT_EQ(heights.size(), expected.size());
            for (std::size_t i = 0; i < heights.size(); ++i)
                EXPECT_DOUBLE_EQ(heights[i], expected[i]);
        }
    }
}

TEST_F(Slices, SeriesGivesTheSectionsOfSingleSlices)
{
    std::vector<Point3d> points;
    AddCylinder(0, 4, 20000, points);
    fill(points);
    std::vector<SliceResult> series;
    ASSERT_EQ(
        MultiSlicePoints(handle, {3, 1.0, {0, 0, 1}, {0, 1, 1}, SliceType::Projection}, series, nullptr),
        ErrorCode::Success);
    ASSERT_EQ(series.size(), 3u);
    // A slab of a series is half as thick as a single one.
    const double halfThickness = handle.getDensity(400, 10);
    for (std::size_t j = 0; j < series.size(); ++j) {
        const auto near = [&](const Point3d& p) {
            // The factor sqrt(0.5) brings the normal (0, 1, 1) to unit length, so this is the
            // distance to plane j. A point at y = 0 and z = 2.414 gives 1.414 * 0.707 = 1 and lies
            // on the plane with j = 1.
            return std::abs((p.y + p.z - 1.0) * std::sqrt(0.5) - static_cast<double>(j)) <= halfThickness;
        };
        EXPECT_EQ(series[j].points.size(),
                  static_cast<std::size_t>(std::count_if(points.begin(), points.end(), near)));
    }
}

TEST_F(Slices, SeriesIsThinInAWideScan)
{
    // A slope in a box with room for billions of cells as wide as a slab.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> along(0.0, 100.0), across(0.0, 0.1);
    std::vector<Point3d> points;
    for (int i = 0; i < 20000; ++i) {
        const double a = along(random);
        points.push_back({a, a + across(random), a});
    }
    fill(points);
    std::vector<SliceResult> series;
    ASSERT_EQ(MultiSlicePoints(handle, {1, 1.0, {0, 0, 50}, {0, 0, 1}}, series, nullptr), ErrorCode::Success);
    // On the slope x equals z, so the distance from x = 50 is the distance from the plane, and
    // projecting along z keeps it. The factor 1.001 leaves room for rounding.
    for (const Point3d& p : series[0].points)
        EXPECT_NEAR(p.x, 50.0, 1.001 * handle.getDensity(400, 10));
}

TEST_F(Slices, SeriesCostsOnlyTheSlicesThatHoldPoints)
{
    std::vector<Point3d> points;
    AddCylinder(0, 4, 20000, points);
    // A single point far up stretches the range of the series to a billion steps.
    points.push_back({0, 0, 1e9});
    fill(points);
    constexpr int most = std::numeric_limits<int>::max();
    std::vector<SliceResult> series;
    ASSERT_EQ(MultiSlicePoints(handle, {most, 1.0, {0, 0, 0.5}, {0, 0, 1}}, series, nullptr),
              ErrorCode::Success);
    // Planes at 0.5, 1.5, 2.5 and 3.5 meet the cylinder. The far point lies midway between two
    // planes and belongs to neither. Visiting all two billion planes one by one would take far too
    // long.
    EXPECT_EQ(series.size(), 4U);
}

TEST_F(Slices, SeriesWithinABox)
{
    std::vector<Point3d> points;
    AddCylinder(0, 2, 10000, points);
    PCDataDefault data(points);
    SlicingHandler handler;
    // The box contains the cylinder in y and z but starts at x = 0, so half of the ring is cut
    // off.
    ASSERT_EQ(handler.SlicingPointCloud_Multiple(data, {0, -2, 0}, {2, 2, 2}, {0, 0, 1}, {0, 0, 1}, 0.5, 1,
                                                 DummyProgress::instance(), SliceType::Projection),
              ErrorCode::Success);
    ASSERT_EQ(handler.GetPointsOnMultiPlane_3D().size(), 1u);
    EXPECT_GT(handler.GetPointsOnMultiPlane_3D()[0].size(), 50u);
    // Projection along z leaves x alone, so the limit of the box still holds for the projected
    // points.
    for (const RyGePoint3d& p : handler.GetPointsOnMultiPlane_3D()[0])
        EXPECT_GE(p.x, 0.0);
}

TEST_F(Slices, HandlerKnowsItsDataAndAxes)
{
    std::vector<Point3d> points;
    AddCylinder(0, 2, 5000, points);
    PCDataDefault data(points);
    SlicingHandler handler;
    std::vector<std::size_t> between;
    const auto findBetween = [&] {
        return handler.GetPointsBetween({0, 0, 0.5}, {0, 0, 1}, {0, 0, 1}, {0, 0, 1}, between,
                                        DummyProgress::instance());
    };
    // Nothing has been sliced yet, so the handler has no data to search.
    EXPECT_EQ(findBetween(), ErrorCode::InvalidInput);
    ASSERT_EQ(handler.SlicingPointCloud_Single(data, {0, 0, 1}, {1, 0, 0}, DummyProgress::instance(),
                                               SliceType::Projection),
              ErrorCode::Success);
    // The slice before this supplied the data. Its own plane, across x, has no bearing on the two
    // planes given here.
    EXPECT_EQ(findBetween(), ErrorCode::Success);
    // Points exactly on either plane count as between them.
    const auto isBetween = [](const Point3d& p) { return p.z >= 0.5 && p.z <= 1.0; };
    EXPECT_EQ(between.size(), static_cast<std::size_t>(std::ranges::count_if(points, isBetween)));

    const detail::PlaneFrame& frame = handler.GetFrame();
    const double* m = handler.GetTransformMatrix();
    // Here the matrix is 3 by 3, stored row by row, with the axes u, v and w as its columns.
    EXPECT_EQ((RyGeVector3d{m[0], m[3], m[6]}), frame.u);
    EXPECT_EQ((RyGeVector3d{m[1], m[4], m[7]}), frame.v);
    EXPECT_EQ((RyGeVector3d{m[2], m[5], m[8]}), frame.w);
}

TEST_F(Slices, PointsFromSlicePlane)
{
    std::vector<Point3d> points;
    std::mt19937 random(3);
    std::uniform_real_distribution<double> unit(0.0, 1.0);
    for (int i = 0; i < 50000; ++i)
        points.push_back({unit(random), unit(random), 20.0 * unit(random)});
    fill(points);
    const double spacing = handle.getDensity(1000, 10);
    // The expected half width is half the factor times the spacing, but not less than 15 spacings:
    // a factor of 10 would give 5 and is raised to 15, 30 gives 15, and 60 gives 30.
    for (const auto& [factor, halfWidths] : {std::pair{10.0, 15.0}, {30.0, 15.0}, {60.0, 30.0}}) {
        PointsFromSlicePlaneResult result;
        ASSERT_EQ(GetPointsFromSlicePlane(handle, {factor, {0, 0, 10}, {0, 0, 5}}, result, nullptr),
                  ErrorCode::Success);
        std::vector<double> expected, actual;
        for (const Point3d& p : points) {
            if (std::abs(p.z - 10.0) <= halfWidths * spacing) expected.push_back(p.z);
        }
        for (const Point3d& p : result.points)
            actual.push_back(p.z);
        // Comparing the lists and not just their sizes shows that the points keep their order and
        // their exact heights. The normal of length 5 must not widen the slab.
        EXPECT_EQ(actual, expected);
    }
}

TEST_F(Slices, BadInputAnswersACode)
{
    std::vector<Point3d> points;
    AddCylinder(0, 1, 5000, points);
    PCDataHandle empty;
    SliceResult slice;
    std::vector<SliceResult> slices;
    PointsFromSlicePlaneResult around;
    // Comes before `fill`, while the fixture's handle is not involved; `empty` never gets any
    // points.
    EXPECT_EQ(SlicePoints(empty, {{}, {0, 0, 1}, {}}, slice, nullptr), ErrorCode::InvalidInput);
    fill(points);
    // None of these can be brought to unit length: one is zero, the others are not finite.
    const Vector3d normals[] = {{0, 0, 0}, {0, 0, NAN}, {0, INFINITY, 0}};
    for (const Vector3d& normal : normals) {
        EXPECT_EQ(SlicePoints(handle, {{0, 0, 0.5}, normal, {}}, slice, nullptr), ErrorCode::InvalidInput);
        EXPECT_EQ(MultiSlicePoints(handle, {2, 0.1, {}, normal, {}}, slices, nullptr),
                  ErrorCode::InvalidInput);
        EXPECT_EQ(GetPointsFromSlicePlane(handle, {30, {}, normal}, around, nullptr),
                  ErrorCode::InvalidInput);
    }
    EXPECT_EQ(MultiSlicePoints(handle, {-1, 0.1, {}, {0, 0, 1}, {}}, slices, nullptr),
              ErrorCode::InvalidInput);
    // A count below zero is invalid input, while a count of zero is accepted but yields no slice,
    // which answers Failed.
    EXPECT_EQ(MultiSlicePoints(handle, {0, 0.1, {}, {0, 0, 1}, {}}, slices, nullptr), ErrorCode::Failed);
    for (const SliceType type : {SliceType::Projection, SliceType::Intersection}) {
        // The plane is valid but far above the cylinder, which ends at 1. A slice without points
        // answers Failed, not an empty success.
        EXPECT_EQ(SlicePoints(handle, {{0, 0, 9}, {0, 0, 1}, type}, slice, nullptr), ErrorCode::Failed);
        EXPECT_EQ(MultiSlicePoints(handle, {3, 1, {0, 0, 9}, {0, 0, 1}, type}, slices, nullptr),
                  ErrorCode::Failed);
    }
    EXPECT_TRUE(slice.points.empty() && slices.empty() && around.points.empty());
}

TEST_F(Slices, CoincidingPoints)
{
    // A cloud without any extent, in which all distances between points are zero.
    fill(std::vector<Point3d>(100, Point3d{1, 2, 3}));
    SliceResult slice;
    std::vector<SliceResult> slices;
    EXPECT_EQ(SlicePoints(handle, {{1, 2, 3}, {0, 0, 1}, SliceType::Projection}, slice, nullptr),
              ErrorCode::Success);
    // All the points lie on the plane itself, so the slab takes them however thin it is.
    EXPECT_EQ(slice.points.size(), 100u);
    // An intersection needs points on both sides of the plane, and here there are none.
    EXPECT_EQ(SlicePoints(handle, {{1, 2, 3}, {0, 0, 1}, SliceType::Intersection}, slice, nullptr),
              ErrorCode::Failed);
    EXPECT_EQ(MultiSlicePoints(handle, {2, 1, {1, 2, 3}, {0, 0, 1}, {}}, slices, nullptr), ErrorCode::Failed);
}

}  // namespace
}  // namespace Norvane::Ko
