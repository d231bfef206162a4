#pragma once

#include <span>
#include <vector>

#include "norvane/api/Lidar.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

struct ClusterFeatures {
    /// One entry a sample.
    std::vector<ClusterFeature> samples;
    /// Random cluster centres lie between 0 and these, which are 0 for a feature that no sample has. Centres
    /// far off in such a feature would get no samples, and kinds would be missed.
    ClusterFeature upperBounds{};
};

/// Describes the points `indices`, which must exist, among all points of `data`. `Cancelled` or `Success`.
ErrorCode ComputeClusterFeatures(PCDataBase& data, const std::vector<int>& indices, ClusterFeatures& features,
                                 Progress& progress);

/// How much normals agree, from 0 to 1, whatever their signs: the mean over all pairs. 0 for fewer than 4.
/// Changes their order and signs.
double ComputeNormalConsistency(std::span<RyGeVector3d> normals);

}  // namespace Norvane::Ko::detail
