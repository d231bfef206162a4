/*
 * Checks the mean distance and the scan type that are estimated from a cloud. Grid lays out a
 * square pattern whose spacing is known, flat or upright, and each test passes it through a handle
 * and compares the estimate with that spacing. The last test covers input too small for an
 * estimate.
 */
#include <gtest/gtest.h>

#include "norvane/api/PointDataOperations.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

/// 200 x 200 points, the first coordinate fastest: lying, or standing along y at a constant x or y.
std::vector<Point3d> Grid(double step, char constant = 'z')
{
    std::vector<Point3d> points;
    for (int i = 0; i < 200 * 200; ++i) {
        // The integer operations come first, so point 401 has u = 1 * step and v = 2 * step.
        const double u = i % 200 * step, v = i / 200 * step;
        points.push_back(constant == 'z'   ? Point3d{u, v, 0}
                         : constant == 'y' ? Point3d{u, 7, v}
                                           : Point3d{7, u, v});
    }
    return points;
}

TEST(SpacingEstimate, TellsScansByTheirSpacing)
{
    struct Case {
        double step, meanDistance;
        int type;
    };
    // The estimate grows in proportion to the step: 1.19266 times 0.2 is 0.23853. The finer grid
    // is type 0 and the coarser type 1.
    for (const Case& c : {Case{0.2, 0.238532060, 0}, Case{1.0, 1.192660301, 1}}) {
        SCOPED_TRACE(c.step);
        TestData data(Grid(c.step));
        LiDARTypeResult result;
        ASSERT_EQ(EstimateLiDARType(data.handle, result), ErrorCode::Success);
        EXPECT_NEAR(result.meanDistance, c.meanDistance, 1e-8);
        EXPECT_EQ(result.type, c.type);
    }
}

TEST(SpacingEstimate, WallsHaveTheSameSpacing)
{
    for (char constant : {'x', 'y'}) {
        SCOPED_TRACE(constant);
        TestData data(Grid(0.2, constant));
        MeanDistanceResult result;
        ASSERT_EQ(FastEstimateMeanDistance(data.handle, result), ErrorCode::Success);
        EXPECT_NEAR(result.meanDistance, 0.24, 0.02);
    }
}

TEST(SpacingEstimate, PointsInOnePlaceDontCount)
{
    // Where a scanner stands it puts all that it missed, in map coordinates far away.
    for (const Point3d& station :
         {Point3d{100.5, 100.5, 2.0}, Point3d{-50.0, -50.0, 0.0}, Point3d{-5e5, -5e6, 0.0}})
    {
        SCOPED_TRACE(station.x);
        std::vector<Point3d> points = Grid(1.0);
        points.insert(points.end(), 5000, station);
        TestData data(points);
        LiDARTypeResult result;
        ASSERT_EQ(EstimateLiDARType(data.handle, result), ErrorCode::Success);
        EXPECT_NEAR(result.meanDistance, 1.2, 0.05);
        EXPECT_EQ(result.type, 1);
    }
}

TEST(SpacingEstimate, NeedsTwoPoints)
{
    TestData one({{1, 2, 3}});
    PCDataHandle empty;
    // 42 is a mark: it must survive both failures, so a caller keeps the earlier value.
    MeanDistanceResult result{42.0};
    EXPECT_EQ(FastEstimateMeanDistance(one.handle, result), ErrorCode::Failed);
    EXPECT_EQ(FastEstimateMeanDistance(empty, result), ErrorCode::InvalidInput);
    EXPECT_EQ(result.meanDistance, 42.0);
}

}  // namespace
}  // namespace Norvane::Ko
