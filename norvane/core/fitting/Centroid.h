#pragma once

#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The mean of those `points` whose indices are listed, of which there is one at least.
template <class Indices>
RyGePoint3d Centroid(const std::vector<RyGePoint3d>& points, const Indices& indices)
{
    // Seen from the first of them, points in map coordinates lose no digits.
    const RyGePoint3d& first = points[indices.front()];
    RyGeVector3d sum;
    for (const auto i : indices)
        sum += points[i] - first;
    return first + 1.0 / static_cast<double>(indices.size()) * sum;
}

}  // namespace Norvane::Ko::detail
