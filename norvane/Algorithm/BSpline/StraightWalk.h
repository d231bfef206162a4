#pragma once

#include <cstddef>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The way along a curve that may cross itself: from one place to the next, straight on at a crossing. The
/// places are a `step` or a little more apart. Empty unless it leads past nearly all of them.
std::vector<std::size_t> WalkStraightOn(const std::vector<RyGePoint2d>& places, double step);

}  // namespace Norvane::Ko::detail
