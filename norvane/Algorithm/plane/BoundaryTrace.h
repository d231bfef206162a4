#pragma once

#include <cstddef>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Walks around points from neighbour to neighbour, clockwise from the leftmost one, and answers the corners
/// of the walk. Each step takes the outermost of the `k` nearest points that doesn't cross the walk: a
/// smaller `k` follows the outline more closely. False when the walk ends before it comes back to its start;
/// `polygon` then holds the way so far.
bool TraceBoundaryPolygon(const std::vector<RyGePoint2d>& points, std::size_t k,
                          std::vector<RyGePoint2d>& polygon);

}  // namespace Norvane::Ko::detail
