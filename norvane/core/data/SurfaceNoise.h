#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// How the points of a scan scatter about its surfaces.
struct SurfaceNoise {
    /// How many neighbours of a point tell the normal of its surface all the same.
    std::size_t neighbours = 10;
    /// A standard deviation; 0 where it is well below the point spacing.
    double deviation = 0.0;
};

/// Replaces `nearest` by the `count` points nearest to point `i`, which comes first.
using FindNearestPoints =
    std::function<void(std::size_t i, std::size_t count, std::vector<RyGePoint3d>& nearest)>;

/// Looks at some hundred of `pointCount` points, taken from all over them. Points that lie on no surface at
/// this scale, such as those of trees, count as free of noise.
SurfaceNoise EstimateSurfaceNoise(std::size_t pointCount, const FindNearestPoints& findNearest);

}  // namespace Norvane::Ko::detail
