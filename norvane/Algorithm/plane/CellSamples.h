#pragma once

#include <cstddef>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The places in `points` of the `count` points nearest to the one at `start`, without itself. For the few
/// points of a cell this is faster than an index.
std::vector<std::size_t> NearestTo(std::size_t start, const std::vector<RyGePoint3d>& points,
                                   std::size_t count);

}  // namespace Norvane::Ko::detail
