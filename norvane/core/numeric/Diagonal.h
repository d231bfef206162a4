#pragma once

#include <algorithm>
#include <cmath>
#include <span>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Length of the diagonal of the rectangle around points, of which there is one at least. What must be small
/// or large in any unit is measured by it.
inline double DiagonalAround(std::span<const RyGePoint2d> points)
{
    const auto [left, right] = std::ranges::minmax(points, {}, &RyGePoint2d::x);
    const auto [bottom, top] = std::ranges::minmax(points, {}, &RyGePoint2d::y);
    return std::hypot(right.x - left.x, top.y - bottom.y);
}

}  // namespace Norvane::Ko::detail
