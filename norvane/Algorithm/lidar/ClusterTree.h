#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Algorithm/lidar/MeanShiftClustering.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// A way from one cluster to another.
struct ClusterEdge {
    std::size_t cluster = 0;
    /// The smallest distance between points of the two.
    double gap = 0.0;
};

/// For each cluster the edges to others. They connect all clusters in the shortest way between their centres,
/// without any detour.
using ClusterTree = std::vector<std::vector<ClusterEdge>>;

/// Fills an empty tree.
ErrorCode BuildClusterTree(const std::vector<RyGePoint3d>& points, const std::vector<PointCluster>& clusters,
                           ClusterTree& tree, Progress& progress);

/// Appends the clusters of each object. Clusters belong to one object when the others that the tree leads to
/// over small gaps draw their centres to within 3 units of length.
ErrorCode GroupClusters(const std::vector<PointCluster>& clusters, const ClusterTree& tree,
                        std::vector<std::vector<std::size_t>>& objects, Progress& progress);

}  // namespace Norvane::Ko::detail
