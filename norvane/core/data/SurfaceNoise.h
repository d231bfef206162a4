#pragma once

#include <cstddef>
#include <vector>

#include "norvane/api/Records.h"

class KNNProducer;

namespace Norvane::Ko::detail {

/// How the points of a scan scatter about its surfaces.
struct SurfaceNoise {
    /// How many neighbours of a point tell the normal of its surface all the same.
    std::size_t neighbours = 10;
    /// A standard deviation; 0 where it is well below the point spacing.
    double deviation = 0.0;
};

/// Looks at some hundred points from all over the list. Points that lie on no surface at this scale, such as
/// those of trees, count as free of noise.
SurfaceNoise EstimateSurfaceNoise(const std::vector<Point3d>& points, const KNNProducer& index);

}  // namespace Norvane::Ko::detail
