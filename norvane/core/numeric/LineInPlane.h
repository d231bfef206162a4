#pragma once

#include <cmath>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// An unbounded line in a plane. Places on it are distances from its origin.
struct LineInPlane {
    RyGePoint2d origin;
    /// Of unit length.
    RyGeVector2d direction = {1.0, 0.0};

    RyGePoint2d at(double place) const { return origin + place * direction; }
    /// The place of the foot of `p`.
    double placeOf(const RyGePoint2d& p) const { return (p - origin).dotProduct(direction); }
    double distanceTo(const RyGePoint2d& p) const
    {
        const RyGeVector2d d = p - origin;
        return std::abs(d.x * direction.y - d.y * direction.x);
    }
};

/// A part of a line, from its lower place to its higher one.
struct LineStretch {
    double start = 0.0, end = 0.0;
};

}  // namespace Norvane::Ko::detail
