#pragma once

#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Points around one place where they lie densest.
struct PointCluster {
    /// Their mean position.
    RyGePoint3d centre;
    /// Their places among all points, in increasing order.
    std::vector<int> members;
};

/// Finds small clusters, about 10 `spacing` apart, for an empty list. Points without another one within 25
/// `spacing` are in none. `Failed` for fewer than 2 points.
ErrorCode BuildPointClusters(const std::vector<RyGePoint3d>& points, double spacing,
                             std::vector<PointCluster>& clusters, Progress& progress);

}  // namespace Norvane::Ko::detail
