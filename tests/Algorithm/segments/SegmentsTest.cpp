/*
 * Checks that points are split into segments along the surfaces they were sampled from. The tests
 * build a synthetic scene whose points carry surface labels, or write points by formula, hand them
 * to SegmentPoints or SegmentPoints_Diff, and judge the handles that come back. Where labels
 * exist, SharesOfSurfaces traces segment points to their labels by exact coordinates, so the scene
 * given to it must be the one that was segmented, moved by the same vector. The other tests
 * compare segment counts, sizes or positions instead.
 */
#include "norvane/api/Segments.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "norvane/api/PointDataOperations.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

// Takes the points by value, so the caller's copy keeps its place and can be moved again by
// another vector.
std::vector<Point3d> Moved(std::vector<Point3d> points, const Vector3d& by)
{
    for (Point3d& p : points)
        p = {p.x + by.x, p.y + by.y, p.z + by.z};
    return points;
}

/// The share of each surface that came back as a segment of its own.
template <class Scan>
std::map<int, double> SharesOfSurfaces(const Scan& scene, const std::vector<PCDataHandle>& segments,
                                       const Vector3d& movedBy = {})
{
    // The key is the exact coordinates. Moving the points here with the same sums as in the test
    // gives bit-identical doubles, while a different movedBy would make the lookup below throw
    // std::out_of_range.
    std::map<std::array<double, 3>, int> labels;
    std::map<int, double> sizes, shares;
    const std::vector<Point3d> points = Moved(scene.hostPoints(), movedBy);
    for (std::size_t i = 0; i < points.size(); ++i) {
        labels[{points[i].x, points[i].y, points[i].z}] = scene.labels()[i];
        ++sizes[scene.labels()[i]];
    }
    for (const PCDataHandle& segment : segments) {
        std::map<int, std::size_t> counts;
        for (std::size_t i = 0; i < segment.size(); ++i) {
            const Point3d p = segment.pointAt(i);
            ++counts[labels.at({p.x, p.y, p.z})];
        }
        for (const auto& [label, count] : counts) {
            // A segment counts only if more than 99 in 100 of its points share a label, so a mixed
            // one adds nothing. The division rounds down: of 200 points 199 are enough, of 21 all
            // are needed. Several pure segments of one surface add up, so a share near 1 does not
            // prove that the surface stayed whole.
            if (count > segment.size() * 99 / 100) shares[label] += static_cast<double>(count) / sizes[label];
        }
    }
    return shares;
}

TEST(Segments, SurfacesPartAtTheEdgesOfARoom)
{
    Scene scene(0.05, 0.001);
    scene.addBox({0, 0, 0}, {4, 3, 2.5});
    scene.addSphere({2, 1.5, 1.2}, 0.5);
    // Both corners are the same, which puts the single clutter point at one far spot. It must not
    // become an eighth segment.
    scene.addClutter(1, {1e6, 1e6, 0}, {1e6, 1e6, 0});
    scene.shuffle();
    // The second round repeats the test at coordinates in the millions, where rounding to single
    // precision would blur the spacing of the points.
    for (const Vector3d& moved : {Vector3d{}, Vector3d{5e6, 5e6, 100}}) {
        TestData data(Moved(scene.hostPoints(), moved));
        NewData segments;
        ASSERT_EQ(SegmentPoints(data.handle, defaultSegmentOption(), segments.handles, nullptr),
                  ErrorCode::Success);
        // Six faces of the box and the sphere make seven.
        EXPECT_EQ(segments.handles.size(), 7U);
        const std::map<int, double> shares = SharesOfSurfaces(scene, segments.handles, moved);
        EXPECT_EQ(shares.size(), 7U);
        for (const auto& [label, share] : shares)
            EXPECT_GT(share, 0.85) << label;
    }
}

TEST(Segments, RoomsFromATripodPartToo)
{
    TripodScan scan(0.002);
    scan.addBox({0, 0, 0}, {7, 4, 2.5});
    scan.takeFrom({3.5, 2, 1.5}, 0.015);
    TestData data(scan.hostPoints());
    NewData segments;
    ASSERT_EQ(SegmentPoints(data.handle, {}, segments.handles, nullptr), ErrorCode::Success);
    const std::map<int, double> shares = SharesOfSurfaces(scan, segments.handles);
    EXPECT_EQ(shares.size(), 6U);
    for (const auto& [label, share] : shares)
        EXPECT_GT(share, 0.95) << label;
}

TEST(Segments, BothFacesOfAThinWallPart)
{
    Scene wall(0.055, 0.002);
    wall.addRectangle({0, 0, 0}, {4, 0, 0}, {0, 0, 3});
    // The second face lies only 0.1 behind the first and is parallel to it, so the direction of
    // the surface alone cannot tell them apart.
    wall.addRectangle({0, 0.1, 0}, {4, 0, 0}, {0, 0, 3});
    TestData data(wall.hostPoints());
    NewData segments;
    ASSERT_EQ(SegmentPoints(data.handle, {}, segments.handles, nullptr), ErrorCode::Success);
    const std::map<int, double> shares = SharesOfSurfaces(wall, segments.handles);
    EXPECT_EQ(shares.size(), 2U);
    for (const auto& [label, share] : shares)
        EXPECT_GT(share, 0.95) << label;
}

TEST(Segments, PointsWithoutNormalBelongToTheirSurface)
{
    Scene scene(0.05, 0.001);
    scene.addBox({0, 0, 0}, {4, 3, 2.5});
    const std::vector<Point3d> points = scene.hostPoints();
    std::vector<Vector3d> normals;
    // The size before the push is the index of the new normal, so points 0, 5, 10 and so on get
    // NaN. If those points were left out, about 0.8 of a face would remain, and the limit of 0.95
    // below would fail.
    for (const RyGeVector3d& normal : scene.normals())
        normals.push_back(normals.size() % 5 == 0 ? Vector3d{NAN, NAN, NAN} : ToVector3d(normal));
    PCDataHandle data;
    const ScopeDataHandle owner(data);
    PCDataFactory::getFactory().initializePCData(data, &points, &normals, nullptr, nullptr, nullptr, nullptr,
                                                 nullptr, false, nullptr);
    NewData segments;
    ASSERT_EQ(SegmentPoints(data, {}, segments.handles, nullptr), ErrorCode::Success);
    const std::map<int, double> shares = SharesOfSurfaces(scene, segments.handles);
    EXPECT_EQ(shares.size(), 6U);
    for (const auto& [label, share] : shares)
        EXPECT_GT(share, 0.95) << label;
}

TEST(Segments, AreTheSameAfterCalcNormals)
{
    Scene scene(0.05, 0.002);
    scene.addBox({0, 0, 0}, {4, 3, 2.5});
    scene.addBox({1, 1, 0}, {1.5, 1.4, 0.5});
    // Segments a fresh copy of the same points, after CalcNormals if an option is given, and
    // returns the segment sizes in order. It uses EXPECT because ASSERT returns without a value,
    // which a lambda with a result does not allow.
    const auto sizesAfter = [&](const NormalEstimationOption* option) {
        TestData data(scene.hostPoints());
        NormalEstimationResult normals;
        if (option != nullptr) {
            EXPECT_EQ(CalcNormals(data.handle, *option, normals, nullptr), ErrorCode::Success);
        }
        NewData segments;
        EXPECT_EQ(SegmentPoints(data.handle, defaultSegmentOption(), segments.handles, nullptr),
                  ErrorCode::Success);
        std::vector<std::size_t> sizes;
        for (const PCDataHandle& segment : segments.handles)
            sizes.push_back(segment.size());
        return sizes;
    };
    const std::vector<std::size_t> sizes = sizesAfter(nullptr);
    // The room alone has six faces. The small box may add more, so only a lower bound is asked
    // for.
    EXPECT_GE(sizes.size(), 6U);
    for (const int neighbours : {10, 30, 60}) {
        for (const bool orient : {false, true}) {
            NormalEstimationOption option = defaultNormalEstimationOption();
            option.k = neighbours;
            option.orient = orient;
            // Comparing the vectors also compares the order of the segments, not just their sizes.
            EXPECT_EQ(sizesAfter(&option), sizes) << neighbours << " neighbours, oriented " << orient;
        }
    }
}

TEST(Segments, APlaneIsOneSegmentAtAnyAngle)
{
    // The third pair is slanted to all axes and not at right angles: 2*1 + 1*(-4) + 3*2 = 4, so
    // the shape is a parallelogram.
    const RyGeVector3d sides[][2] = {{{2, 0, 0}, {0, 3, 0}}, {{0, 2, 0}, {0, 0, 3}}, {{2, 1, 3}, {1, -4, 2}}};
    for (const auto& [side1, side2] : sides) {
        for (const double angle : {0.0, 10.0, 100.0}) {
            Scene scene(0.1);
            scene.addRectangle({1, 2, 3}, side1, side2);
            TestData data(scene.hostPoints());
            NewData segments;
            ASSERT_EQ(SegmentPoints(data.handle, {false, angle}, segments.handles, nullptr),
                      ErrorCode::Success);
            ASSERT_EQ(segments.handles.size(), 1U);
            // The single segment must hold all points, those along the border included.
            EXPECT_EQ(segments.handles[0].size(), scene.size());
        }
    }
}

TEST(Segments, SmallOnesAreDroppedAndOthersAppended)
{
    std::vector<Point3d> points;
    // Two patches, 100 apart in x at 2000 and 2100, in rows of five with a step of 0.1. The one of
    // 20 points must be dropped and the one of 21 kept, which pins the limit between them.
    for (const int size : {20, 21}) {
        for (int i = 0; i < size; ++i)
            points.push_back({100.0 * size, 0.1 * (i % 5), 0.1 * (i / 5)});
    }
    TestData data(points);
    NewData segments;
    // The handles are not cleared between the rounds, so the second call must add its segment
    // behind the first and bring the count to 2.
    for (const std::size_t count : {1, 2}) {
        ASSERT_EQ(SegmentPoints(data.handle, defaultSegmentOption(), segments.handles, nullptr),
                  ErrorCode::Success);
        ASSERT_EQ(segments.handles.size(), count);
        EXPECT_EQ(segments.handles.back().size(), 21U);
    }
}

TEST(Segments, DataOnDiskIsSplitToo)
{
    Scene scene(0.1);
    scene.addBox({0, 0, 0}, {4, 3, 2.5});
    TestDataOnDisk data(scene.hostPoints());
    NewData segments;
    EXPECT_EQ(SegmentPoints(data.handle, defaultSegmentOption(), segments.handles, nullptr),
              ErrorCode::Success);
    EXPECT_EQ(SharesOfSurfaces(scene, segments.handles).size(), 6U);
    // The variant refuses the same data on disk that SegmentPoints has just split.
    EXPECT_EQ(SegmentPoints_Diff(data.handle, defaultSegmentOption(), segments.handles, nullptr),
              ErrorCode::Failed);
}

TEST(Segments, TheDomeOfATankIsApartFromItsWallInEveryUnit)
{
    Scene scene(0.1);
    scene.addCylinder({0, 0, 0}, {0, 0, 5}, 2.0);
    scene.addSphere({0, 0, 5}, 2.0);
    std::vector<Point3d> points = scene.hostPoints();
    // Removes the lower half of the sphere, which would hang inside the tank. The wall has radius
    // 2, and the margin of 0.0001 keeps rounding from removing it too.
    std::erase_if(points, [](const Point3d& p) { return std::hypot(p.x, p.y) < 1.9999 && p.z < 5.0; });
    // One point far out, scaled along with the rest, must not form a third segment.
    points[100] = {1e6, 1e6, 1e6};
    std::vector<std::size_t> sizesInMetres;
    for (const double metre : {1.0, 1000.0, 0.001}) {
        SCOPED_TRACE(metre);
        std::vector<Point3d> scaled;
        for (const Point3d& p : points)
            scaled.push_back({metre * p.x, metre * p.y, metre * p.z});
        TestData data(scaled);
        NewData segments;
        ASSERT_EQ(SegmentPoints_Diff(data.handle, defaultSegmentOption(), segments.handles, nullptr),
                  ErrorCode::Success);
        ASSERT_EQ(segments.handles.size(), 2U);
        std::vector<std::size_t> sizes;
        for (const PCDataHandle& segment : segments.handles) {
            // Heights in metres run from 0 to 7, so the first point replaces both start values.
            double low = 10.0, high = 0.0;
            for (std::size_t i = 0; i < segment.size(); ++i) {
                low = std::min(low, segment.pointAt(i).z / metre);
                high = std::max(high, segment.pointAt(i).z / metre);
            }
            // A segment that starts below 0.2 is the wall and must end below 5. Any other must be
            // the dome, which may take in a strip of wall down to 3.8 and has to reach almost to
            // its top at 7.
            EXPECT_TRUE(low < 0.2 ? high < 5.0 : low > 3.8 && high > 6.9) << low << " to " << high;
            sizes.push_back(segment.size());
        }
        // The round in metres comes first and sets the sizes that the other units must match
        // exactly.
        if (sizesInMetres.empty()) sizesInMetres = sizes;
        EXPECT_EQ(sizes, sizesInMetres);
    }
}

TEST(Segments, PointsThatCrowdNearTheScannerStayWithTheirSurface)
{
    Scene scene(0.1);
    scene.addCylinder({0, 0, 0}, {0, 0, 5}, 2.0);
    scene.addSphere({0, 0, 5}, 2.0);
    std::vector<Point3d> points = scene.hostPoints();
    std::erase_if(points, [](const Point3d& p) { return std::hypot(p.x, p.y) < 1.9999 && p.z < 5.0; });
    constexpr int crowd = 30000;
    for (int i = 0; i < crowd; ++i) {
        // 100 rows of 300 points, about 0.002 apart along the wall and 0.004 in height, against a
        // far thinner scene around them.
        const double angle = 0.001 * (i % 300);
        points.push_back({2.0 * std::cos(angle), 2.0 * std::sin(angle), 1.0 + 0.004 * (i / 300)});
    }
    TestData data(points);
    NewData segments;
    ASSERT_EQ(SegmentPoints_Diff(data.handle, defaultSegmentOption(), segments.handles, nullptr),
              ErrorCode::Success);
    ASSERT_EQ(segments.handles.size(), 1U);
    int found = 0;
    for (std::size_t i = 0; i < segments.handles[0].size(); ++i) {
        const Point3d p = segments.handles[0].pointAt(i);
        // The window just encloses the crowd: its smallest x is 2 cos(0.299), about 1.91, and its
        // highest row is at 1.396. Wall points of the scene also fall into it, so the count may
        // exceed the crowd.
        found += p.x > 1.9 && p.z >= 1.0 && p.z < 1.4;
    }
    EXPECT_GE(found, crowd);
}

}  // namespace
}  // namespace Norvane::Ko
