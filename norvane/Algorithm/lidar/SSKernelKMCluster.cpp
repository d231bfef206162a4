/*
 * Groups samples by k-means with a Gaussian kernel cost, while the centres stay plain means of the
 * features. Labelled examples change the cost of their own choice, and so steer the centres only
 * through the cluster they end up in. LabelSamples must run first, since seeding and iterating
 * read the sample places, labels and weight that it stores. The means of the labelled groups then
 * start a k-means run without labels, and its solution is what the semi-supervised loop improves.
 */
#include "norvane/Algorithm/lidar/SSKernelKMCluster.h"

#include <cmath>
#include <limits>

namespace Norvane::Ko {

using namespace detail;

namespace {

/// About the diagonal of three features from 0 to 255: no two samples are farther apart in most scans.
constexpr double kernelScale = 441.66;

// Squared distance between two features in the space of a Gaussian kernel, 2 - 2k, times the
// scale. It grows with the distance from 0 towards 883.32, so far outliers hardly differ in cost.
// A distance of 100 gives exp(-10000 / 48768.75) = 0.815 and a cost of about 164.
double KernelCost(double squaredDistance)
{
    constexpr double kernelWidth = 0.75 * 255.0 * 255.0;
    return kernelScale * (2.0 - 2.0 * std::exp(-squaredDistance / kernelWidth));
}

}  // namespace

ErrorCode SSKernelKMCluster::Cluster(PCDataBase& data, const std::vector<int>& indices,
                                     const CategoryClusteringOption& option, ClusterSolution& result,
                                     Progress& progress)
{
    clusterCount_ = option.clusterCount;
    // LabelSamples reads clusterCount_ to decide which groups count for the weight, so it must be
    // set before.
    if (labelledGroups_.size() < clusterCount_ || !LabelSamples(data.size(), indices))
        return ErrorCode::InvalidInput;

    Progress describing, seeding, iterating;
    progress.createSubProgress(0.4, describing);
    ErrorCode code = ComputeClusterFeatures(data, indices, features_, describing);
    if (code != ErrorCode::Success) return code;

    ClusterSolution solution;
    progress.createSubProgress(0.1, seeding);
    code = SeedCentroidsFromGroups(solution, seeding);
    if (code != ErrorCode::Success) return code;

    progress.createSubProgress(0.5, iterating);
    code = SemiKernelKMeansIterate(solution, iterating);
    // Moved only now, so a failure or a cancel leaves the caller's result as it was.
    if (code == ErrorCode::Success) result = std::move(solution);
    return code;
}

bool SSKernelKMCluster::LabelSamples(std::size_t pointCount, const std::vector<int>& indices)
{
    // Inverse of `indices`: with {7, 3}, point 7 becomes sample 0 and point 3 sample 1, while the
    // others keep -1.
    std::vector<int> sampleOfPoint(pointCount, -1);
    for (std::size_t sample = 0; sample < indices.size(); ++sample)
        sampleOfPoint[indices[sample]] = static_cast<int>(sample);

    sampleLabels_.assign(indices.size(), -1);
    std::size_t exampleCount = 0;
    for (std::size_t group = 0; group < labelledGroups_.size(); ++group) {
        for (int& member : labelledGroups_[group]) {
            if (member < 0 || static_cast<std::size_t>(member) >= pointCount) return false;
            // Overwrites the point number in place, as seeding looks up features by sample. A
            // point listed in two groups keeps the label of the later one.
            member = sampleOfPoint[member];
            if (member < 0) return false;
            sampleLabels_[member] = static_cast<int>(group);
        }
        // Groups beyond the cluster count are checked and labelled too, but add nothing to the
        // weight and seed no centroid.
        if (group < clusterCount_) exampleCount += labelledGroups_[group].size();
    }
    if (exampleCount > 0) {
        // Few examples weigh more each: 1000 samples, 4 clusters and 50 examples give 1000 / 200 =
        // 5.
        labelWeight_ = static_cast<double>(indices.size()) /
                       (static_cast<double>(clusterCount_) * static_cast<double>(exampleCount));
    }
    return true;
}

ErrorCode SSKernelKMCluster::SeedCentroidsFromGroups(ClusterSolution& seed, const Progress& progress) const
{
    std::vector<ClusterFeature> centroids;
    for (std::size_t group = 0; group < clusterCount_; ++group) {
        FeatureMean mean;
        for (const int sample : labelledGroups_[group])
            mean.add(features_.samples[sample]);
        // A group without examples still needs a centroid, because places in this list are cluster
        // numbers.
        centroids.push_back(mean.meanOr(emptyClusterCentre));
    }
    return KMeansIterate(std::move(centroids), seed, progress);
}

// At the same distance an example pays labelWeight_ * kernelScale less for its own cluster than
// for another. With a weight of 0.5 and a distance of 100, its own costs about 164 - 50 = 114 and
// another 164 + 171 = 335. A small weight can still be outdone by a much nearer centre.
double SSKernelKMCluster::SemiKernelCost(std::size_t sample, std::size_t cluster,
                                         double squaredDistance) const
{
    const double cost = KernelCost(squaredDistance), distance = std::sqrt(squaredDistance);
    return sampleLabels_[sample] == static_cast<int>(cluster)
               ? cost - labelWeight_ * distance
               : cost + labelWeight_ * (kernelScale - distance);
}

SSKernelKMCluster::Choice SSKernelKMCluster::CheapestCluster(
    std::size_t sample, const std::vector<ClusterFeature>& centroids) const
{
    const ClusterFeature& feature = features_.samples[sample];
    // Without a label the cost only grows with the distance, so the nearest centre is also the
    // cheapest.
    if (sampleLabels_[sample] < 0) {
        const NearestCentre nearest = FindNearestCentre(feature, centroids);
        return {nearest.cluster, KernelCost(nearest.squaredDistance)};
    }
    // Stays at -1 when no cost compares as smaller, as with NaN. The caller leaves such a sample
    // out of means and cost.
    Choice cheapest{-1, std::numeric_limits<double>::max()};
    for (std::size_t c = 0; c < centroids.size(); ++c) {
        const double cost = SemiKernelCost(sample, c, SquaredDistance(feature, centroids[c]));
        if (cost < cheapest.cost) cheapest = {static_cast<int>(c), cost};
    }
    return cheapest;
}

/// Improves a solution until its centres or its cost rest. The step that shows this is not taken any more.
ErrorCode SSKernelKMCluster::SemiKernelKMeansIterate(ClusterSolution& solution, Progress& progress) const
{
    constexpr int maxIterations = 100;
    constexpr double restingShift = 0.001, restingCost = 0.1;
    const std::vector<ClusterFeature>& samples = features_.samples;
    std::vector<int> clusterOfSample(samples.size());
    double formerCost = std::numeric_limits<double>::max();
    for (int iteration = 0; iteration < maxIterations; ++iteration) {
        if (progress.isCancelled()) return ErrorCode::Cancelled;
        std::vector<FeatureMean> means(clusterCount_);
        double totalCost = 0.0;
        for (std::size_t i = 0; i < samples.size(); ++i) {
            const Choice choice = CheapestCluster(i, solution.centroids);
            clusterOfSample[i] = choice.cluster;
            if (choice.cluster < 0) continue;
            means[choice.cluster].add(samples[i]);
            totalCost += choice.cost / 255.0;
        }
        std::vector<ClusterFeature> centroids;
        double shift = 0.0;
        for (std::size_t c = 0; c < clusterCount_; ++c) {
            // A cluster that lost all its samples hands in its former centre, and so adds nothing
            // to the shift.
            centroids.push_back(means[c].meanOr(solution.centroids[c]));
            shift += SquaredDistance(centroids[c], solution.centroids[c]);
        }
        // In the first round formerCost is the largest double, so only resting centres can end the
        // loop there, and the seed solution is then kept whole.
        if (shift < restingShift || std::abs(totalCost - formerCost) < restingCost) break;
        solution = {totalCost, std::move(centroids), MembersOfClusters(clusterOfSample, clusterCount_), {}};
        formerCost = totalCost;
        progress.setProgress((iteration + 1.0) / maxIterations);
    }
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
