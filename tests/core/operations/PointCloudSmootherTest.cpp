/*
 * Runs SmoothPointCloud over made-up clouds whose true surface is known and measures how far the
 * points lie from it before and after. Grid makes a regular sheet, and Smoothed passes a cloud
 * through the smoother with default options, checking success and progress on the way. The tests
 * pair points by their place in the list, so the result must keep the size and order of the input.
 */
#include "norvane/core/operations/PointCloudSmoother.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "norvane/api/PointDataOperations.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

constexpr int side = 60;

// The engine starts from a fixed seed, so each call draws the same noise. Point 125 lies at x = 5,
// y = 2, because i / side is an integer division.
std::vector<Point3d> Grid(double noise, double slopeX, double slopeY)
{
    std::mt19937 engine(5);
    std::normal_distribution<double> height(0.0, 1.0);
    std::vector<Point3d> points;
    for (int i = 0; i < side * side; ++i) {
        const double x = i % side, y = i / side;
        points.push_back({x, y, slopeX * x + slopeY * y + noise * height(engine)});
    }
    return points;
}

std::vector<Point3d> Smoothed(const std::vector<Point3d>& points)
{
    TestData data(points);
    SmoothOption option;
    SmoothedResult result;
    ProgressRecorder host;
    EXPECT_EQ(SmoothPointCloud(data.handle, option, result, &host), ErrorCode::Success);
    EXPECT_TRUE(host.isComplete());
    return result.points;
}

TEST(PointCloudSmoother, TakesTheNoiseOffAPlane)
{
    const std::vector<Point3d> points = Grid(0.1, 0.0, 0.0), smoothed = Smoothed(points);
    ASSERT_EQ(smoothed.size(), points.size());
    double before = 0.0, after = 0.0;
    for (int i = 0; i < side * side; ++i) {
        const int x = i % side, y = i / side;
        // The outer five rows on each side are left out, so x and y from 5 to 54 count.
        if (std::min(x, y) < 5 || std::max(x, y) >= side - 5) continue;
        before += points[i].z * points[i].z;
        after += smoothed[i].z * smoothed[i].z;
        EXPECT_LT(std::hypot(smoothed[i].x - x, smoothed[i].y - y), 0.02);
    }
    // Both sums run over the same points, so their number cancels out and the root is the ratio of
    // the two root mean square heights.
    EXPECT_LT(std::sqrt(after / before), 0.35);
}

TEST(PointCloudSmoother, TripodScansKeepTheirEdgesAndRadii)
{
    TripodScan scan(0.002);
    scan.addBox({0, 0, 0}, {9, 5, 2.5});
    scan.addBox({6, 1, 0}, {7, 1.5, 1});
    scan.addCylinder({3, 4, 0}, {0, 0, 2.5}, 0.3);
    scan.takeFrom({2, 2, 1.5}, 0.015);
    const std::vector<Point3d> smoothed = Smoothed(scan.hostPoints());
    ASSERT_EQ(smoothed.size(), scan.points().size());
    // Root mean square distance from the true surface over the points with labels first to last,
    // both included. At least one point must carry such a label, or it divides zero by zero.
    const auto noiseOf = [&](int first, int last, const auto& pointAt) {
        double sum = 0.0, count = 0.0;
        for (std::size_t i = 0; i < smoothed.size(); ++i) {
            const int label = scan.labels()[i];
            if (label < first || label > last) continue;
            sum += std::pow(scan.distanceFrom(label, pointAt(i)), 2);
            ++count;
        }
        return std::sqrt(sum / count);
    };
    constexpr int pipe = 12;
    // Six labels for each box, then one for the cylinder. Measured apart, a badly smoothed small
    // box can't hide behind the many points of the large one.
    for (const auto& [first, last] : {std::pair(0, 5), std::pair(6, 11), std::pair(pipe, pipe)}) {
        SCOPED_TRACE(first);
        const double before = noiseOf(first, last, [&](std::size_t i) { return scan.points()[i]; });
        const double after = noiseOf(first, last, [&](std::size_t i) { return ToRyGePoint3d(smoothed[i]); });
        EXPECT_LT(after, 0.7 * before);
    }
}

TEST(PointCloudSmoother, LeavesAPlaneAlone)
{
    const std::vector<Point3d> points = Grid(0.0, 0.3, -0.7), smoothed = Smoothed(points);
    ASSERT_EQ(smoothed.size(), points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        EXPECT_NEAR(smoothed[i].x, points[i].x, 1e-9);
        EXPECT_NEAR(smoothed[i].y, points[i].y, 1e-9);
        EXPECT_NEAR(smoothed[i].z, points[i].z, 1e-9);
    }
}

TEST(PointCloudSmoother, KeepsAPointWithoutNeighbours)
{
    std::vector<Point3d> points = Grid(0.0, 0.0, 0.0);
    points.push_back({30, 30, 1000});
    const std::vector<Point3d> smoothed = Smoothed(points);
    EXPECT_EQ(smoothed.back().z, 1000.0);
}

TEST(PointCloudSmoother, PointsInOnePlaceStayTogether)
{
    // Scanners put points without an answer into the origin. Each has all the others as neighbours.
    std::vector<Point3d> points = Grid(0.1, 0.0, 0.0);
    // They go to the front, so indices 0 to 89,999 are the coinciding points. The grid's own
    // corner at x = 0, y = 0 has a noisy height and comes behind them, outside the comparison.
    points.insert(points.begin(), 90'000, {0, 0, 0});
    const std::vector<Point3d> smoothed = Smoothed(points);
    for (int i = 1; i < 90'000; ++i)
        ASSERT_EQ(smoothed[i].z, smoothed[0].z);
}

TEST(PointCloudSmoother, NoDataFails)
{
    PCDataHandle empty;
    SmoothOption option;
    // One point is there beforehand, so that the size check shows that a failed call leaves the
    // result as it was.
    SmoothedResult result{{{1, 2, 3}}};
    EXPECT_EQ(SmoothPointCloud(empty, option, result, nullptr), ErrorCode::Failed);
    EXPECT_EQ(result.points.size(), 1u);
}

}  // namespace
}  // namespace Norvane::Ko
