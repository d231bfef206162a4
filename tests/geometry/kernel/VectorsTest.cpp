/*
 * Checks the basic vector operations, above all at their limits: differences of just the
 * tolerance, vectors too short to normalise, and zero vectors in tests of direction.
 */
#include "norvane/geometry/kernel/Vectors.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

using std::numbers::pi;

TEST(Vectors, EqualityUsesTheToleranceAndItsRelativeMode)
{
    RyGeTol relative;
    relative.relativeMode = 1;
    struct Case {
        const char* what;
        RyGePoint3d a, b;
        RyGeTol tol;
        bool equal;
    };
    // At 1e6 the relative tolerance grows to 1e-10 * 1e6 = 1e-4, so 0.9e-4 passes. At 0.1 it is
    // still 1e-10, and 2e-10 fails.
    const Case cases[] = {
        {"exactly the tolerance apart", {0, 0, 0}, {1e-10, 0, 0}, {}, true},
        {"a little more", {0, 0, 0}, {1.0000001e-10, 0, 0}, {}, false},
        {"relative: far from the origin", {1e6, 0, 0}, {1e6 + 0.9e-4, 0, 0}, relative, true},
        {"relative: below one the tolerance stays", {0.1, 0, 0}, {0.1 + 2e-10, 0, 0}, relative, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(c.a.isEqualTo(c.b, c.tol), c.equal);
        // Equality must not depend on which side is asked, even if the tolerance is scaled.
        EXPECT_EQ(c.b.isEqualTo(c.a, c.tol), c.equal);
    }
}

TEST(Vectors, NormalisationLeavesTinyVectorsAlone)
{
    // A length of 1e-12 is still left as it is, while twice that is scaled to 1.
    EXPECT_EQ((RyGeVector3d{1e-12, 0, 0}.normalized()), (RyGeVector3d{1e-12, 0, 0}));
    EXPECT_DOUBLE_EQ((RyGeVector3d{0, 2e-12, 0}.normalized().y), 1.0);
    EXPECT_EQ((RyGeVector2d{1e-13, 0}.normalizeInPlace()), (RyGeVector2d{1e-13, 0}));
}

TEST(Vectors, DirectionTests)
{
    const RyGeVector3d v = {1, 2, 3}, zero;
    EXPECT_TRUE(v.isParallelWithin(-2.0 * v));
    EXPECT_FALSE(v.isCodirectionalWithin(-2.0 * v));
    EXPECT_TRUE(v.isCodirectionalWithin(2.0 * v));
    EXPECT_TRUE(v.isPerpendicularWithin({3, 0, -1}));
    // The zero vector is perpendicular to every vector here, but parallel only to itself.
    EXPECT_TRUE(v.isPerpendicularWithin(zero));
    EXPECT_FALSE(v.isParallelWithin(zero));
    EXPECT_TRUE(zero.isParallelWithin(zero));
}

TEST(Vectors, PerpendicularVector)
{
    // Includes directions along each axis, one close to z, and a short one, since the result must
    // have length 1 whatever goes in.
    const RyGeVector3d directions[] = {{0, 0, 1},       {1, 0, 0},  {0, 1, 0},
                                       {0.01, 0.01, 1}, {-3, 4, 5}, {1e-3, 0, 1e-9}};
    for (const RyGeVector3d& v : directions) {
        const RyGeVector3d perpendicular = v.perpendicularVector();
        EXPECT_NEAR(perpendicular.length(), 1.0, 1e-15);
        EXPECT_NEAR(perpendicular.dotProduct(v), 0.0, 1e-15);
    }
    EXPECT_EQ((RyGeVector3d{0, 0, 1}.perpendicularVector()), (RyGeVector3d{1, 0, 0}));
    // Nothing is perpendicular to no direction, so zero comes back instead of a division by zero.
    EXPECT_EQ(RyGeZeroVector3d.perpendicularVector(), RyGeZeroVector3d);
}

TEST(Vectors, RotationIsRightHandedWhateverTheLengthOfTheAxis)
{
    RyGeVector3d v = {1, 0, 2};
    // The axis has length 5 and must be normalised first, or the result would be stretched. A
    // quarter turn takes x to y and leaves z alone.
    v.rotateBy(pi / 2, {0, 0, 5});
    EXPECT_TRUE(v.isEqualTo({0, 1, 2}));
}

}  // namespace
