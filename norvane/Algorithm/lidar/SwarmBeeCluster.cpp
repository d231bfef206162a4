/*
 * Searches for a good k-means solution with a population of candidates that is renewed for up to
 * five generations. `Cluster` computes the features, scouts random solutions and sorts them by
 * score; `Evolve` then searches near the better half and draws the rest anew, sorting again each
 * time. The steps below `Cluster` rely on the site counts it sets first, and on a population
 * sorted best first. The result is written only on success.
 */
#include "norvane/Algorithm/lidar/SwarmBeeCluster.h"

#include <algorithm>

#include "norvane/core/numeric/RandomDraws.h"
#include "norvane/platform/RuntimeRandom.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

bool SiteScoreGreater(const ClusterSolution& a, const ClusterSolution& b)
{
    return a.score > b.score;
}

/// From -0.5 to 0.5.
float RandomStep()
{
    // The cast comes first, as a quotient of two integers would lose its fraction. A draw of half
    // the maximum gives 0.25, and an odd second draw keeps it positive.
    const float length = 0.5F * static_cast<float>(RuntimeRandom()) / runtimeRandomMax;
    return RuntimeRandom() % 2 == 1 ? length : -length;
}

}  // namespace

ErrorCode SwarmBeeCluster::Cluster(PCDataBase& data, const std::vector<int>& indices,
                                   const CategoryClusteringOption& option, ClusterSolution& result,
                                   Progress& progress)
{
    // Checked before the conversion to `std::size_t`, where a negative number would become a huge
    // one.
    if (option.populationSize < 0) return ErrorCode::InvalidInput;
    if (option.populationSize == 0) return ErrorCode::Failed;
    const std::size_t populationSize = option.populationSize;
    // Both divisions round down: of 20 sites, 10 are selected and 4 of these are elite. Of a
    // single site none is selected, so each generation is wholly random.
    selectedSites_ = populationSize / 2;
    eliteSites_ = populationSize / 5;
    clusterCount_ = option.clusterCount;

    Progress describing, scouting, evolving;
    progress.createSubProgress(0.4, describing);
    ErrorCode code = ComputeClusterFeatures(data, indices, features_, describing);
    if (code != ErrorCode::Success) return code;

    // The seed comes from the clock, so two runs over the same points can end in different
    // clusters.
    SeedRuntimeRandomFromTime();
    Population population;
    progress.createSubProgress(0.2, scouting);
    code = ScoutRandomSites(populationSize, population, scouting);
    if (code != ErrorCode::Success) return code;
    std::ranges::stable_sort(population, SiteScoreGreater);

    progress.createSubProgress(0.4, evolving);
    code = Evolve(population, evolving);
    if (code != ErrorCode::Success) return code;
    result = std::move(population.front());
    return ErrorCode::Success;
}

ErrorCode SwarmBeeCluster::ScoutRandomSites(std::size_t count, Population& population,
                                            Progress& progress) const
{
    ProgressTicker ticker(progress, count);
    for (std::size_t i = 0; i < count; ++i) {
        if (ticker.tick(i)) return ErrorCode::Cancelled;
        const ErrorCode code = KMeansRandomSeeds(population.emplace_back(), progress);
        if (code != ErrorCode::Success) return code;
    }
    return ErrorCode::Success;
}

ErrorCode SwarmBeeCluster::Evolve(Population& population, Progress& progress) const
{
    constexpr int generations = 5;
    double bestScore = 0.0;
    for (int i = 0; i < generations; ++i) {
        Progress generation(progress, 1.0 / generations);
        Population next;
        ErrorCode code = SearchSelectedSites(population, next, generation);
        if (code != ErrorCode::Success) return code;
        // Fills the generation up to the old size: with 20 sites and 10 selected ones, 10 are
        // random.
        code = ScoutRandomSites(population.size() - next.size(), next, generation);
        if (code != ErrorCode::Success) return code;
        population = std::move(next);
        std::ranges::stable_sort(population, SiteScoreGreater);
        if (population.front().score < bestScore) break;
        bestScore = population.front().score;
    }
    return ErrorCode::Success;
}

ErrorCode SwarmBeeCluster::SearchSelectedSites(const Population& population, Population& next,
                                               const Progress& progress) const
{
    constexpr int eliteRecruits = 5, otherRecruits = 2;
    ClusterSolution candidate;
    for (std::size_t site = 0; site < selectedSites_; ++site) {
        // This copy stays unless a recruit scores higher, so a selected site isn't followed by a
        // worse one.
        ClusterSolution& best = next.emplace_back(population[site]);
        const int recruits = site < eliteSites_ ? eliteRecruits : otherRecruits;
        for (int i = 0; i < recruits; ++i) {
            // Recruits start from the old site and not from `best`, so they don't build on each
            // other's finds.
            const ErrorCode code = SearchSiteNeighbourhood(population[site], population, candidate, progress);
            if (code != ErrorCode::Success) return code;
            if (candidate.score > best.score) std::swap(best, candidate);
        }
    }
    return ErrorCode::Success;
}

/// Starts from the centres of the site, moved towards or away from those of another good one.
ErrorCode SwarmBeeCluster::SearchSiteNeighbourhood(const ClusterSolution& site, const Population& population,
                                                   ClusterSolution& candidate, const Progress& progress) const
{
    // This may be the site itself; then the differences are 0 and the centres stay where they are.
    const ClusterSolution& partner = population[RandomIndex(static_cast<int>(selectedSites_))];
    std::vector<ClusterFeature> centroids = site.centroids;
    for (std::size_t c = 0; c < centroids.size(); ++c) {
        // One step for all features of a centre keeps it on the line through both centres. From 4,
        // with the partner at 2, a step of -0.5 leads to 3 and one of 0.5 to 5.
        const float step = RandomStep();
        for (std::size_t i = 0; i < centroids[c].size(); ++i)
            centroids[c][i] += (centroids[c][i] - partner.centroids[c][i]) * step;
    }
    return KMeansIterate(std::move(centroids), candidate, progress);
}

}  // namespace Norvane::Ko
