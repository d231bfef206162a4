#pragma once

#include "norvane/Algorithm/lidar/LiDARClustering.h"

namespace Norvane::Ko {

/// Finds clusters without examples, as bees find flowers: the best of several solutions, the sites, are
/// searched for better ones nearby, while all others are given up for new random ones.
class SwarmBeeCluster final : public LiDARClustering {
public:
    /// `InvalidInput` for a negative size of the population, `Failed` for 0.
    ErrorCode Cluster(PCDataBase& data, const std::vector<int>& indices,
                      const CategoryClusteringOption& option, ClusterSolution& result,
                      Progress& progress) override;

private:
    using Population = std::vector<ClusterSolution>;

    /// These append to the population, or answer `Cancelled`.
    ErrorCode ScoutRandomSites(std::size_t count, Population& population, Progress& progress) const;
    ErrorCode SearchSelectedSites(const Population& population, Population& next,
                                  const Progress& progress) const;

    ErrorCode SearchSiteNeighbourhood(const ClusterSolution& site, const Population& population,
                                      ClusterSolution& candidate, const Progress& progress) const;
    /// Lets the population evolve. It comes and stays sorted, the best site first.
    ErrorCode Evolve(Population& population, Progress& progress) const;

    std::size_t selectedSites_ = 0, eliteSites_ = 0;
};

}  // namespace Norvane::Ko
