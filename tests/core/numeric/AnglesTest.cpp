/*
 * Checks the conversions between unit vectors and angles: a full-circle angle from its cosine and
 * sine, the azimuth of a vector, and the matrix built from two angles. Angles are expected from 0
 * up to, but not including, a full turn.
 */
#include "norvane/core/numeric/Angles.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace Norvane::Ko::detail {
namespace {

constexpr double pi = std::numbers::pi;

TEST(Angles, AngleFromCosSinCoversTheCircle)
{
    for (int degrees = 0; degrees < 360; degrees += 15) {
        SCOPED_TRACE(degrees);
        const double angle = degrees * pi / 180.0;
        EXPECT_NEAR(AngleFromCosSin(std::cos(angle), std::sin(angle)), angle, 1e-7);
    }
    // A cosine slightly above 1, as rounding may leave it, is taken as 1, while 1.1 is beyond
    // rounding and gives NaN.
    EXPECT_EQ(AngleFromCosSin(1.0000005, 0.0), 0.0);
    EXPECT_EQ(AngleFromCosSin(1.0, -1e-18), 0.0) << "a full turn counts as none";
    EXPECT_TRUE(std::isnan(AngleFromCosSin(1.1, 0.0)));
}

TEST(Angles, AzimuthOfUnitVector)
{
    struct Case {
        const char* what;
        RyGeVector3d v;
        double azimuth;
    };
    // Along z there is no azimuth, and 0 is expected. The tilted vector has negative x and
    // positive y, so its azimuth lies in the second quadrant.
    const Case cases[] = {
        {"-z", {0, 0, -1}, 0.0},
        {"+z", {0, 0, 1}, 0.0},
        {"+y", {0, 1, 0}, pi / 2},
        {"-y", {0, -1, 0}, 3 * pi / 2},
        {"tilted", {-0.48, 0.36, 0.8}, pi - std::atan2(0.36, 0.48)},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_NEAR(AzimuthOfUnitVector(c.v), c.azimuth, 1e-12);
    }
}

TEST(Angles, MatrixFromTwoAnglesExchangesZWithTheDirection)
{
    const double a = 0.7, b = 1.9;
    double m[9];
    MatrixFromTwoAngles(a, b, m);
    const double direction[3] = {std::sin(b) * std::cos(a), std::sin(b) * std::sin(a), std::cos(b)};
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(m[3 * i + 2], direction[i], 1e-15);
        // The third column is the direction, so the matrix takes z to it; this product shows that
        // it also takes the direction back to (0, 0, 1).
        const double back =
            m[3 * i] * direction[0] + m[3 * i + 1] * direction[1] + m[3 * i + 2] * direction[2];
        EXPECT_NEAR(back, i == 2 ? 1.0 : 0.0, 1e-15);
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
