/*
 * Turns cosine and sine pairs or unit vectors into angles, first pulling slightly overlong values
 * back to 1, and builds a reflection matrix from two angles.
 */
#include "norvane/core/numeric/Angles.h"

#include <cmath>
#include <numbers>

namespace Norvane::Ko::detail {

namespace {

constexpr double twoPi = 2.0 * std::numbers::pi;
/// How far rounding may carry a cosine, a sine or a unit coordinate beyond its range.
constexpr double unitSlack = 1e-6;

double ClampToUnit(double value)
{
    if (value > 1.0 && value <= 1.0 + unitSlack) return 1.0;
    if (value < -1.0 && value >= -1.0 - unitSlack) return -1.0;
    return value;
}

}  // namespace

double AngleFromCosSin(double c, double s)
{
    c = ClampToUnit(c);
    s = ClampToUnit(s);
    if (s >= 0.0) return std::acos(c);
    // For a negative sine the arc cosine is mirrored, or the arc sine used where the cosine is
    // positive: c = 0, s = -1 gives 2 pi - pi / 2 = 3 pi / 2.
    const double angle = c <= 0.0 ? twoPi - std::acos(c) : std::asin(s) + twoPi;
    // A tiny negative sine can round to 2 pi, which is out of range.
    return angle == twoPi ? 0.0 : angle;
}

double AzimuthOfUnitVector(const RyGeVector3d& v)
{
    if (std::abs(v.z - 1.0) < unitSlack || std::abs(v.z + 1.0) < unitSlack) return 0.0;
    const double r = std::sqrt(1.0 - v.z * v.z);
    return AngleFromCosSin(v.x / r, v.y / r);
}

void MatrixFromTwoAngles(double a, double b, double m[9])
{
    const double sa = std::sin(a), ca = std::cos(a), sb = std::sin(b), cb = std::cos(b);
    m[0] = sa * sa - ca * ca * cb;
    m[1] = m[3] = -(cb + 1.0) * ca * sa;
    m[2] = m[6] = ca * sb;
    m[4] = ca * ca - sa * sa * cb;
    m[5] = m[7] = sa * sb;
    m[8] = cb;
}

}  // namespace Norvane::Ko::detail
