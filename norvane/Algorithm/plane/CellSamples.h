#pragma once

#include <cstddef>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The places in `points` of the `count` points nearest to the one at `start`, without itself. For the few
/// points of a cell this is faster than an index.
std::vector<std::size_t> NearestTo(std::size_t start, const std::vector<RyGePoint3d>& points,
                                   std::size_t count);

/// The ten points nearest to the one at `start`. Where these lie in a single line of the scanner they
/// determine no plane: then up to ten on the lines next to it follow, the nearest first, or there are none at
/// all without such a line.
std::vector<std::size_t> NearestAcrossLines(std::size_t start, const std::vector<RyGePoint3d>& points);

}  // namespace Norvane::Ko::detail
