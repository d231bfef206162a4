/*
 * Checks that votes over directions lead from surface normals back to cylinder axes. The normals
 * of a cylinder are perpendicular to its axis, so their great circles cross there and the peak of
 * the votes gives the axis. MapOf maps the normals and then accumulates the circles, in that
 * order, before a test asks for peaks; AngleBetween turns a peak into an error.
 */
#include "norvane/Algorithm/PrimitiveShape/GaussMapping.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "norvane/core/numeric/Directions.h"
#include "tests/support/ShapeSamples.h"

namespace {

using namespace Norvane::Ko;

constexpr double degree = std::numbers::pi / 180.0;

GaussMapping MapOf(const std::vector<RyGeVector3d>& normals)
{
    GaussMapping map;
    EXPECT_EQ(map.MapNormals(normals, DummyProgress::instance()), ErrorCode::Success);
    EXPECT_EQ(map.AccumulateGreatCircles(DummyProgress::instance()), ErrorCode::Success);
    return map;
}

// The length of the cross product of two unit vectors is the sine of their angle, so an axis and
// its opposite count as equal. The result lies between 0 and a quarter turn.
double AngleBetween(const GaussMapping::Peak& peak, const RyGeVector3d& axis)
{
    const RyGeVector3d found = detail::DirectionOfAngles({peak.azimuth, peak.polarAngle});
    return std::asin(found.crossProduct(axis).length());
}

TEST(GaussMapping, AxisOfOneCylinder)
{
    ShapeSampler sampler(1);
    std::vector<RyGeVector3d> axes = {{0, 0, 1}, {1, 0, 0}, {0, -1, 0}, {0.01, 0, 1}, {1, 1, -0.01}};
    for (int i = 0; i < 20; ++i)
        axes.push_back(sampler.direction());
    for (const RyGeVector3d& axis : axes) {
        SCOPED_TRACE(testing::Message() << axis.x << ' ' << axis.y << ' ' << axis.z);
        const auto cylinder = MakeCylinder({}, axis, 1.0, 2.0);
        const auto peak = MapOf(sampler.sample(cylinder, 100).normals).FindPeak();
        ASSERT_TRUE(peak);
        EXPECT_LE(AngleBetween(*peak, cylinder.axis), degree);
        EXPECT_GE(peak->votes, 100);
    }
}

TEST(GaussMapping, SeveralAxesOneAfterTheOther)
{
    ShapeSampler sampler(2);
    const auto large = MakeCylinder({}, {1, 2, 3}, 1.0, 2.0),
               small = MakeCylinder({}, {-3, 1, 0.1}, 1.0, 2.0);
    // The 400 normals of the large cylinder go in first, so indices 0 to 399 belong to it when
    // PassesThrough is asked below.
    std::vector<RyGeVector3d> normals = sampler.sample(large, 400).normals;
    const auto others = sampler.sample(small, 300).normals;
    normals.insert(normals.end(), others.begin(), others.end());

    GaussMapping map = MapOf(normals);
    std::vector<GaussMapping::Peak> peaks;
    ASSERT_EQ(map.FindPeaks(2, peaks, DummyProgress::instance()), ErrorCode::Success);
    EXPECT_LE(AngleBetween(peaks[0], large.axis), degree);
    EXPECT_LE(AngleBetween(peaks[1], small.axis), degree);
    int supporting = 0;
    for (std::size_t i = 0; i < 400; ++i)
        supporting += map.PassesThrough(i, peaks[0].cell);
    EXPECT_GE(supporting, 200);
}

TEST(GaussMapping, OddNormals)
{
    const double nan = std::nan("");
    // All of them count as +Y, whose great circle runs through the pole.
    const auto peak = MapOf({{0, 0, 0}, {nan, 0, 1}, {0, -2, 0}}).FindPeak();
    ASSERT_TRUE(peak);
    EXPECT_EQ(peak->polarAngle, 0.0);
    EXPECT_EQ(peak->votes, 6);

    GaussMapping none = MapOf({});
    // A map of no normals still has a peak, with zero votes, but FindPeaks refuses it. A map that
    // was never filled has no peak at all.
    ASSERT_TRUE(none.FindPeak());
    EXPECT_EQ(none.FindPeak()->votes, 0);
    std::vector<GaussMapping::Peak> peaks;
    EXPECT_EQ(none.FindPeaks(1, peaks, DummyProgress::instance()), ErrorCode::Failed);
    EXPECT_FALSE(GaussMapping().FindPeak());
}

}  // namespace
