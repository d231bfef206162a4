/*
 * Checks the azimuth and polar angle of directions of any length, and that unit vectors come back
 * from their angles.
 */
#include "norvane/core/numeric/Directions.h"

#include <gtest/gtest.h>

#include <limits>
#include <numbers>

namespace Norvane::Ko::detail {
namespace {

constexpr double pi = std::numbers::pi;

TEST(Directions, AnglesOfDirection)
{
    struct Case {
        const char* what;
        RyGeVector3d direction;
        double azimuth, polarAngle;
    };
    // For {0, 1e-9, 1} the cosine of the tilt rounds to 1, so the polar angle cannot be had from z
    // alone. A y of -1e-20 would give an azimuth that rounds to a full turn, and 0 is expected
    // instead.
    const Case cases[] = {
        {"x axis", {1, 0, 0}, 0.0, pi / 2},
        {"any length", {0, -3, -3}, 3 * pi / 2, 3 * pi / 4},
        {"hardly tilted", {0, 1e-9, 1}, pi / 2, 1e-9},
        {"rounds above one", {0, 0, 1.0000000000000002}, 0.0, 0.0},
        {"downwards", {0, 0, -1}, 0.0, pi},
        {"just below the x axis", {1, -1e-20, 0}, 0.0, pi / 2},
        {"zero counts as +Z", {0, 0, 0}, 0.0, 0.0},
        {"so does what is no number", {1, std::numeric_limits<double>::quiet_NaN(), 0}, 0.0, 0.0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const DirectionAngles angles = AnglesOfDirection(c.direction);
        EXPECT_NEAR(angles.azimuth, c.azimuth, 1e-15);
        EXPECT_NEAR(angles.polarAngle, c.polarAngle, 1e-15);
    }
}

TEST(Directions, BackFromTheAngles)
{
    // These have length 1 up to rounding, since the length is not part of the angles and could not
    // come back.
    const RyGeVector3d directions[] = {{0.6, 0, -0.8}, {0, 1e-9, 1}, {-0.48, -0.36, 0.8}};
    for (const RyGeVector3d& v : directions)
        EXPECT_LE((DirectionOfAngles(AnglesOfDirection(v)) - v).length(), 1e-15);
}

}  // namespace
}  // namespace Norvane::Ko::detail
