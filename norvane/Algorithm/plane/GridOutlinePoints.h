#pragma once

#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The points along those stretches of the outer rim that run parallel to the axes, cell by cell; the rims of
/// holes don't count. The outermost point of each cell comes twice. `spacing` is the mean distance between
/// neighbouring points, and cells are `cellFactor` times as wide.
std::vector<RyGePoint2d> GridOutlinePoints(std::vector<RyGePoint2d> points, double spacing,
                                           double cellFactor);

}  // namespace Norvane::Ko::detail
