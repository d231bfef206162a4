#pragma once

#include "norvane/Algorithm/lidar/LiDARClustering.h"

namespace Norvane::Ko {

/// Finds clusters from examples, which are drawn to their own cluster and away from all others.
class SSKernelKMCluster final : public LiDARClustering {
public:
    /// `labelledGroups` holds points that belong to the first, second, ... cluster.
    explicit SSKernelKMCluster(const std::vector<std::vector<int>>& labelledGroups)
        : labelledGroups_(labelledGroups)
    {
    }

    /// `InvalidInput` for fewer groups than clusters and for examples that are not among `indices`.
    ErrorCode Cluster(PCDataBase& data, const std::vector<int>& indices,
                      const CategoryClusteringOption& option, ClusterSolution& result,
                      Progress& progress) override;

private:
    /// From point numbers to places among the samples. False for an example that is no sample.
    bool LabelSamples(std::size_t pointCount, const std::vector<int>& indices);
    ErrorCode SeedCentroidsFromGroups(ClusterSolution& seed, const Progress& progress) const;
    ErrorCode SemiKernelKMeansIterate(ClusterSolution& solution, Progress& progress) const;

    struct Choice {
        int cluster;
        double cost;
    };
    Choice CheapestCluster(std::size_t sample, const std::vector<ClusterFeature>& centroids) const;
    double SemiKernelCost(std::size_t sample, std::size_t cluster, double squaredDistance) const;

    std::vector<std::vector<int>> labelledGroups_;
    /// The group of each sample, or -1.
    std::vector<int> sampleLabels_;
    double labelWeight_ = 0.0;
};

}  // namespace Norvane::Ko
