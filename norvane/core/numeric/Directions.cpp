/*
 * Converts between directions and their two angles.
 */
#include "norvane/core/numeric/Directions.h"

#include <cmath>
#include <numbers>

namespace Norvane::Ko::detail {

DirectionAngles AnglesOfDirection(const RyGeVector3d& direction)
{
    const auto& [x, y, z] = direction;
    // One test of the sum catches an infinity or NaN in any component. The default angles mean +Z.
    if (!std::isfinite(x + y + z)) return {};
    constexpr double twoPi = 2.0 * std::numbers::pi;
    // Unlike an arc cosine these keep all digits near the poles.
    double azimuth = std::atan2(y, x);
    if (azimuth < 0.0) azimuth += twoPi;
    // A tiny negative azimuth such as -1e-20 plus 2 pi rounds to 2 pi itself, so it becomes 0.
    return {azimuth < twoPi ? azimuth : 0.0, std::atan2(std::hypot(x, y), z)};
}

RyGeVector3d DirectionOfAngles(const DirectionAngles& angles)
{
    const double sine = std::sin(angles.polarAngle);
    return {sine * std::cos(angles.azimuth), sine * std::sin(angles.azimuth), std::cos(angles.polarAngle)};
}

}  // namespace Norvane::Ko::detail
