/*
 * Refines cluster centres by k-means. KMeansRandomSeeds draws the starting centres, scaled to the
 * upper bound of each feature, and KMeansIterate alternates between giving samples to their
 * nearest centre and moving the centres to the means. The last assignment then becomes member
 * lists and a score. Nothing here fills features_ or clusterCount_, so both must be set before.
 * InitClusterTable takes its size from the centroids and has to run after them.
 */
#include "norvane/Algorithm/lidar/LiDARClustering.h"

#include <cmath>
#include <limits>

#include "norvane/platform/RuntimeRandom.h"

namespace Norvane::Ko {

using namespace detail;

namespace detail {

NearestCentre FindNearestCentre(const ClusterFeature& sample, std::span<const ClusterFeature> centres)
{
    NearestCentre nearest{-1, std::numeric_limits<double>::max()};
    for (std::size_t i = 0; i < centres.size(); ++i) {
        const double distance = SquaredDistance(sample, centres[i]);
        // Being strict, this is false for a distance that is not a number. A sample with only such
        // distances keeps cluster -1, which the callers must skip.
        if (distance < nearest.squaredDistance) nearest = {static_cast<int>(i), distance};
    }
    return nearest;
}

ClusterFeature FeatureMean::meanOr(const ClusterFeature& otherwise) const
{
    if (count_ == 0) return otherwise;
    ClusterFeature mean;
    for (std::size_t i = 0; i < mean.size(); ++i)
        mean[i] = static_cast<float>(sums_[i] / static_cast<double>(count_));
    return mean;
}

std::vector<std::vector<int>> MembersOfClusters(std::span<const int> clusterOfSample,
                                                std::size_t clusterCount)
{
    std::vector<std::vector<int>> members(clusterCount);
    for (std::size_t sample = 0; sample < clusterOfSample.size(); ++sample) {
        const int cluster = clusterOfSample[sample];
        if (cluster >= 0) members[cluster].push_back(static_cast<int>(sample));
    }
    return members;
}

}  // namespace detail

ErrorCode LiDARClustering::KMeansIterate(std::vector<ClusterFeature> centroids, ClusterSolution& result,
                                         const Progress& progress) const
{
    constexpr int maxIterations = 100;
    constexpr double restingShift = 0.1;
    const std::vector<ClusterFeature>& samples = features_.samples;
    std::vector<int> clusterOfSample(samples.size());
    std::vector<FeatureMean> means;
    // Starts at the limit, so that the first pass runs.
    double shift = restingShift;
    for (int iteration = 0; iteration < maxIterations && shift >= restingShift; ++iteration) {
        if (progress.isCancelled()) return ErrorCode::Cancelled;
        means.assign(centroids.size(), {});
        for (std::size_t i = 0; i < samples.size(); ++i) {
            const int cluster = FindNearestCentre(samples[i], centroids).cluster;
            clusterOfSample[i] = cluster;
            if (cluster >= 0) means[cluster].add(samples[i]);
        }
        shift = 0.0;
        for (std::size_t i = 0; i < centroids.size(); ++i) {
            // A centre without samples jumps to the fixed one. While it stays there it adds
            // nothing to the shift, so it can't keep the loop going.
            const ClusterFeature mean = means[i].meanOr(emptyClusterCentre);
            shift += SquaredDistance(centroids[i], mean);
            centroids[i] = mean;
        }
    }

    double error = 0.0;
    for (std::size_t i = 0; i < samples.size(); ++i) {
        // The centres have moved since the samples were assigned, and the assignment isn't redone
        // for them.
        if (clusterOfSample[i] >= 0) error += SquaredDistance(samples[i], centroids[clusterOfSample[i]]);
    }
    // Falls from 1 for a perfect fit towards 0: an error of 65025 has the root 255 and gives 0.5.
    result.score = 1.0 / (1.0 + std::sqrt(error) / 255.0);
    result.clusters = MembersOfClusters(clusterOfSample, centroids.size());
    result.centroids = std::move(centroids);
    return ErrorCode::Success;
}

std::vector<ClusterFeature> LiDARClustering::KMeansRandomCentroids(std::size_t count) const
{
    std::vector<ClusterFeature> centroids(count);
    for (ClusterFeature& centre : centroids) {
        for (std::size_t i = 0; i < centre.size(); ++i)
            centre[i] = static_cast<float>(RuntimeRandom()) * features_.upperBounds[i] / runtimeRandomMax;
    }
    return centroids;
}

ErrorCode LiDARClustering::KMeansRandomSeeds(ClusterSolution& result, const Progress& progress) const
{
    return KMeansIterate(KMeansRandomCentroids(clusterCount_), result, progress);
}

void InitClusterTable(ClusterSolution& result)
{
    result.clusterCodes.resize(result.centroids.size());
    // 5 and 16 share no factor, so the first 16 codes all differ: 0, 5, 10, 15, 4, 9 and so on.
    // Cluster 16 gets 0 again.
    for (std::size_t i = 0; i < result.clusterCodes.size(); ++i)
        result.clusterCodes[i] = static_cast<int>(5 * i % 16);
}

}  // namespace Norvane::Ko
