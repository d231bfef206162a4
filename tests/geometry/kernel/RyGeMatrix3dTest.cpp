/*
 * Checks transforms with 4 x 4 matrices on points and vectors, their inverses, and the comparison
 * of intervals. Expected points are worked out by hand or by going there and back again.
 */
#include "norvane/geometry/kernel/RyGeMatrix3d.h"

#include <gtest/gtest.h>

#include <numbers>

#include "norvane/geometry/kernel/RyGeInterval.h"

namespace {

using std::numbers::pi;

void ExpectNear(const RyGePoint3d& actual, const RyGePoint3d& expected, double within = 1e-12)
{
    EXPECT_LE(actual.distanceTo(expected), within) << actual.x << ' ' << actual.y << ' ' << actual.z;
}

TEST(RyGeMatrix3d, RotationAndScalingAboutACentre)
{
    // Turns about the vertical through (1, 0, 0): the offset (1, 0, 0) of the first point becomes
    // (0, 1, 0), which gives (1, 1, 0). The second point lies on the axis and stays.
    const RyGeMatrix3d rotation = RyGeMatrix3d::makeRotation(pi / 2, {0, 0, 1}, {1, 0, 0});
    ExpectNear(rotation * RyGePoint3d{2, 0, 0}, {1, 1, 0});
    ExpectNear(rotation * RyGePoint3d{1, 0, 5}, {1, 0, 5});
    // The offset from the centre is tripled: 1 + 3 * 1, 1 + 3 * 0 and 1 + 3 * -1.
    ExpectNear(RyGeMatrix3d::makeScaling(3, {1, 1, 1}) * RyGePoint3d{2, 1, 0}, {4, 1, -2});
}

TEST(RyGeMatrix3d, PointsAreMovedAndDividedVectorsAreNot)
{
    RyGeMatrix3d m = RyGeMatrix3d::makeTranslation({1, 2, 3});
    ExpectNear(m * RyGePoint3d{1, 0, 0}, {2, 2, 3});
    EXPECT_EQ((m * RyGeVector3d{1, 0, 0}), (RyGeVector3d{1, 0, 0}));
    // The last row now yields 2, by which the moved point (2, 2, 3) is divided.
    m(3, 3) = 2.0;
    ExpectNear(m * RyGePoint3d{1, 0, 0}, {1, 1, 1.5});
}

TEST(RyGeMatrix3d, InverseUndoesTheTransform)
{
    RyGeMatrix3d affine = RyGeMatrix3d::makeRotation(0.7, {1, 2, 3}, {4, 5, 6});
    // The result is also the left factor, so it must not be overwritten while it is still being
    // read.
    affine.multiply(affine, RyGeMatrix3d::makeScaling(2.5, {1, 0, 0}));
    RyGeMatrix3d projective = affine;
    projective(3, 0) = 0.1;
    // The divisor of a point is now 0.1 * x, which is 0.03 for the point below. An inverse that
    // divides by this corner entry would fail.
    projective(3, 3) = 0.0;
    for (const RyGeMatrix3d& m : {affine, projective}) {
        const RyGePoint3d p = {0.3, -2, 7};
        ExpectNear(m.inverse() * (m * p), p, 1e-11);
    }
}

TEST(RyGeMatrix3d, InverseOfASingularMatrixIsTheIdentity)
{
    // Scaling by 0 squeezes everything into one point, and a last row of zeros has no inverse
    // either. Both give the identity instead of undefined numbers.
    const RyGeMatrix3d flat = RyGeMatrix3d::makeScaling(0, {1, 2, 3});
    RyGeMatrix3d projective;
    projective(3, 3) = 0.0;
    EXPECT_TRUE(flat.inverse().equalsWithin(RyGeMatrix3d()));
    EXPECT_TRUE(projective.inverse().equalsWithin(RyGeMatrix3d()));
}

TEST(RyGeInterval, EqualityUsesTheFirstToleranceAndIgnoresOpenEnds)
{
    const RyGeInterval unit(0, 1);
    // A difference of 5e-13 passes and 2e-12 doesn't.
    EXPECT_TRUE(RyGeIntervalEquals(unit, RyGeInterval(0, 1 + 5e-13)));
    EXPECT_FALSE(RyGeIntervalEquals(unit, RyGeInterval(0, 1 + 2e-12)));
    RyGeInterval ray = unit;
    ray.boundedAbove = false;
    EXPECT_FALSE(RyGeIntervalEquals(unit, ray));
    RyGeInterval otherRay = ray;
    // The number stored for an open end has no meaning and must not count.
    otherRay.upper = 7;
    EXPECT_TRUE(RyGeIntervalEquals(ray, otherRay));
}

}  // namespace
