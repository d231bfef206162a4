#pragma once

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The two angles of a direction: azimuth about +Z from +X in [0, 2 pi), polar angle from +Z in [0, pi].
struct DirectionAngles {
    double azimuth = 0.0;
    double polarAngle = 0.0;
};

/// Angles of `direction`, which need not be of unit length. A zero or non-finite direction counts as +Z.
DirectionAngles AnglesOfDirection(const RyGeVector3d& direction);

/// The unit direction of any two angles.
RyGeVector3d DirectionOfAngles(const DirectionAngles& angles);

}  // namespace Norvane::Ko::detail
