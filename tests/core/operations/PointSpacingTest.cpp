/*
 * Checks the spacing that PointSpacing finds for a whole cloud with mean(), for a share of it with
 * around() and near a place with at(). WithMisses runs one check on the same points in memory and
 * on disk, with as many points in the origin added, so each expectation also says that those don't
 * count. The other tests build the spacing directly from data or an index that offers no usable
 * distance, where it has to be zero.
 */
#include "norvane/core/operations/PointSpacing.h"

#include <gtest/gtest.h>

#include <limits>

#include "norvane/core/operations/DataAccess.h"
#include "tests/support/LineScan.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko::detail {
namespace {

/// Calls `check`(spacing, data) for the same points in memory and on disk, half of them rays that hit
/// nothing.
template <class Check>
void WithMisses(std::vector<Point3d> points, const Check& check)
{
    // Moves the real points 500 km away from the origin before the misses are added there. In the
    // other order the misses would move along and lie among the real points. Places that the
    // checks ask for need the same shift.
    for (Point3d& p : points)
        p.x += 500'000.0;
    points.insert(points.end(), points.size(), {0, 0, 0});
    TestData inMemory(points);
    TestDataOnDisk onDisk(points);
    for (PCDataHandle* handle : {&inMemory.handle, &onDisk.handle}) {
        SCOPED_TRACE(handle == &onDisk.handle ? "on disk" : "in memory");
        PCDataBase& data = *GetPCData(*handle);
        check(PointSpacing(data, SpacingBy::ten), data);
    }
}

TEST(PointSpacing, IsTheSameAllOverAnEvenScan)
{
    Scene scene(0.05, 0.002);
    scene.addBox({0, 0, 0}, {4, 3, 2.5});
    WithMisses(scene.hostPoints(), [](const PointSpacing& spacing, PCDataBase& data) {
        const double mean = MeanSpacing(data, SpacingBy::ten);
        EXPECT_NEAR(mean, 1.2 * 0.05, 0.005);
        EXPECT_NEAR(spacing.mean(), mean, 1e-12);
        // From here on the comparisons are exact: on an even scan the mean itself is returned, not
        // a value close to it. This also holds in the origin, among the misses, and for a place
        // that is no number.
        EXPECT_EQ(spacing.around(0.1), spacing.mean());
        EXPECT_EQ(spacing.around(spacing.nearlyAll), spacing.mean());
        EXPECT_EQ(spacing.at({500'000.0, 0, 0}), spacing.mean());
        EXPECT_EQ(spacing.at({0, 0, 0}), spacing.mean());
        EXPECT_EQ(spacing.at({std::numeric_limits<double>::quiet_NaN(), 0, 0}), spacing.mean());
    });
}

TEST(PointSpacing, FollowsTheDistanceFromTheScanner)
{
    TripodScan scan(0.002);
    scan.addRectangle({0, 0, 0}, {12, 0, 0}, {0, 8, 0});
    scan.takeFrom({2, 2, 2}, 0.02);
    WithMisses(scan.hostPoints(), [](const PointSpacing& spacing, PCDataBase&) {
        // Right below, rays are 4 cm apart; 5 m away 11 cm along their rows, which lie 29 cm apart.
        EXPECT_NEAR(spacing.at({500'002.0, 4, 0}), 0.06, 0.015);
        EXPECT_NEAR(spacing.at({500'007.0, 2, 0}), 0.25, 0.07);
        EXPECT_LT(spacing.around(0.5), spacing.mean());
        EXPECT_GT(spacing.around(spacing.nearlyAll), 3.0 * spacing.mean());
    });
}

TEST(PointSpacing, IsTheDistanceOfAScannersLines)
{
    for (const double ratio : {6.0, 50.0}) {
        SCOPED_TRACE(ratio);
        const LineScan scan(ratio);
        WithMisses(scan.points, [&](const PointSpacing& spacing, PCDataBase&) {
            // The lines are 0.06 and 0.5 apart. The close points along a line must not pull the
            // spacing below that distance.
            const double distance = 0.01 * ratio;
            EXPECT_NEAR(spacing.mean(), distance, 0.1 * distance);
            EXPECT_NEAR(spacing.around(spacing.nearlyAll), distance, 0.1 * distance);
            EXPECT_NEAR(spacing.at({500'001.0, 10 * distance, 0}), distance, 0.1 * distance);
        });
    }
}

TEST(PointSpacing, IsNothingAmongPointsThatAreNoNumbers)
{
    std::vector<Point3d> points(100, {1, 2, 3});
    // The other 99 points coincide, so no pair is left with a distance that is a number above
    // zero.
    points[7].x = std::numeric_limits<double>::quiet_NaN();
    TestData data(points);
    const PointSpacing spacing(*GetPCData(data.handle), SpacingBy::ten);
    EXPECT_EQ(spacing.mean(), 0.0);
    EXPECT_EQ(spacing.at({1, 2, 3}), 0.0);
}

TEST(PointSpacing, OfAPart)
{
    const std::vector<RyGePoint3d> coinciding(100, {1, 2, 3}), two = {{0, 0, 0}, {1, 0, 0}};
    for (const std::vector<RyGePoint3d>& points : {std::vector<RyGePoint3d>(), coinciding}) {
        const KNNProducer index(&points);
        const PointSpacing spacing(index, SpacingBy::five);
        EXPECT_EQ(spacing.mean(), 0.0);
        EXPECT_EQ(spacing.around(0.5), 0.0);
        EXPECT_EQ(spacing.at({1, 2, 3}), 0.0);
    }
    // The temporary index lives until the end of this statement, long enough for the spacing that
    // uses it.
    EXPECT_GT(PointSpacing(KNNProducer(&two), SpacingBy::five).mean(), 0.0);
}

}  // namespace
}  // namespace Norvane::Ko::detail
