/*
 * Compares the segments that SceneSegment fills in with known ranges of point numbers: the scan
 * lists 3600 points of ground first, then 75 for each of two treetops. SegmentsOf() sorts the
 * numbers inside a segment but not the segments themselves, so the ground has to come first in the
 * result.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "norvane/api/Lidar.h"
#include "tests/support/Landscape.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

using Segments = std::vector<std::vector<int>>;

Segments SegmentsOf(const std::vector<Point3d>& points, ErrorCode expected = ErrorCode::Success)
{
    TestData data(points);
    ObjectSegmentResult result;
    EXPECT_EQ(SceneSegment(data.handle, {}, result, nullptr), expected);
    for (std::vector<int>& segment : result.segments)
        std::ranges::sort(segment);
    return result.segments;
}

std::vector<int> Numbers(int first, int end)
{
    std::vector<int> numbers;
    for (int i = first; i < end; ++i)
        numbers.push_back(i);
    return numbers;
}

TEST(SceneSegmentation, TreetopsOverTheGround)
{
    const Segments expected = {Numbers(0, 3600), Numbers(3600, 3675), Numbers(3675, 3750)};
    for (const Vector3d& movedBy : {Vector3d{}, Vector3d{5e6, 5e6, 300}, Vector3d{456789.12, 5412345.67, 0}})
        EXPECT_EQ(SegmentsOf(ScanTreetops(movedBy).points), expected);
}

TEST(SceneSegmentation, StrayPointsBelowAreInNoSegment)
{
    LandscapeScan scan = ScanTreetops();
    const Segments expected = SegmentsOf(scan.points);
    // The strays are appended, so the other points keep their numbers and the expected segments
    // stay the same.
    AddStraysBelow(scan, [](double, double y) { return 0.1 * y; });
    EXPECT_EQ(SegmentsOf(scan.points), expected);
}

TEST(SceneSegmentation, WithoutObjects)
{
    std::vector<Point3d> points = ScanTreetops().points;
    points.resize(3600);
    // Without objects the call fails but still hands over the ground; a single point gives no
    // segment at all.
    EXPECT_EQ(SegmentsOf(points, ErrorCode::Failed), Segments{Numbers(0, 3600)});
    EXPECT_EQ(SegmentsOf({{1, 2, 3}}, ErrorCode::Failed), Segments());
}

TEST(SceneSegmentation, CanBeCancelled)
{
    TestData data(ScanTreetops().points);
    for (const double progress : {0.0, 0.1, 0.3, 0.6, 0.85, 0.94}) {
        ProgressRecorder cancelling(progress);
        ObjectSegmentResult result;
        EXPECT_EQ(SceneSegment(data.handle, {}, result, &cancelling), ErrorCode::Cancelled);
        // A run that was stopped may leave one segment, but never the ground together with an
        // object.
        EXPECT_LT(result.segments.size(), 2U);
    }
    // The same handle has to serve a full run after six cancelled ones.
    ProgressRecorder patient;
    ObjectSegmentResult result;
    EXPECT_EQ(SceneSegment(data.handle, {}, result, &patient), ErrorCode::Success);
    EXPECT_TRUE(patient.isComplete());
    EXPECT_EQ(patient.messages, std::vector<std::string>{"Point Cloud Segmentation"});
}

}  // namespace
}  // namespace Norvane::Ko
