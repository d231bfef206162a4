#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "norvane/Algorithm/lidar/ClusterFeatures.h"

namespace Norvane::Ko {

/// A way to sort points into clusters by their features. Each object serves one call.
class LiDARClustering {
public:
    virtual ~LiDARClustering() = default;

    /// Sorts the points `indices`, which must exist, into as many clusters as the option says. The result is
    /// written only on success.
    virtual ErrorCode Cluster(PCDataBase& data, const std::vector<int>& indices,
                              const CategoryClusteringOption& option, ClusterSolution& result,
                              Progress& progress) = 0;

    const std::vector<ClusterFeature>& features() const { return features_.samples; }

protected:
    /// Moves the centres into the middle of their samples until they rest. `Cancelled` or `Success`.
    ErrorCode KMeansIterate(std::vector<ClusterFeature> centroids, ClusterSolution& result,
                            const Progress& progress) const;
    /// The same from random centres.
    ErrorCode KMeansRandomSeeds(ClusterSolution& result, const Progress& progress) const;

    detail::ClusterFeatures features_;
    std::size_t clusterCount_ = 0;

private:
    std::vector<ClusterFeature> KMeansRandomCentroids(std::size_t count) const;
};

/// Gives every cluster its code.
void InitClusterTable(ClusterSolution& result);

namespace detail {

/// The centre of a cluster without samples.
inline constexpr ClusterFeature emptyClusterCentre = {255.0F, 255.0F, 255.0F, 255.0F, 255.0F};

inline double SquaredDistance(const ClusterFeature& a, const ClusterFeature& b)
{
    double sum = 0.0;
    for (std::size_t i = 0; i < a.size(); ++i) {
        const float difference = a[i] - b[i];
        sum += difference * difference;
    }
    return sum;
}

/// Cluster -1 when there is none.
struct NearestCentre {
    int cluster = -1;
    double squaredDistance = 0.0;
};
/// The first one among equally near ones.
NearestCentre FindNearestCentre(const ClusterFeature& sample, std::span<const ClusterFeature> centres);

/// Adds up samples for their mean. Sums in single precision would stop growing within a few million samples.
class FeatureMean {
public:
    void add(const ClusterFeature& sample)
    {
        for (std::size_t i = 0; i < sample.size(); ++i)
            sums_[i] += sample[i];
        ++count_;
    }
    ClusterFeature meanOr(const ClusterFeature& otherwise) const;

private:
    std::array<double, std::tuple_size_v<ClusterFeature>> sums_{};
    std::size_t count_ = 0;
};

/// The samples of each cluster in increasing order, from the cluster of each sample. -1 is in none.
std::vector<std::vector<int>> MembersOfClusters(std::span<const int> clusterOfSample,
                                                std::size_t clusterCount);

}  // namespace detail
}  // namespace Norvane::Ko
