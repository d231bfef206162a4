/*
 * Joins clusters of points into objects in two steps. The first links the clusters into a tree by
 * the distances of their centres and notes on each edge the gap between the nearest members. The
 * second walks the finished tree from each cluster, shifts its centre towards those within reach
 * and groups clusters whose shifted centres lie close together.
 */
#include "norvane/Algorithm/lidar/ClusterTree.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

// Indexes the larger cluster and searches once for each member of the smaller, which keeps the
// searches few. Without members in the smaller one the gap is infinite.
double SmallestGap(const std::vector<RyGePoint3d>& points, const PointCluster& a, const PointCluster& b)
{
    const bool isALarger = a.members.size() > b.members.size();
    std::vector<RyGePoint3d> larger;
    for (const int i : (isALarger ? a : b).members)
        larger.push_back(points[i]);
    const KNNProducer index(&larger);
    std::vector<Neighbour> nearest;
    double smallest = std::numeric_limits<double>::infinity();
    for (const int i : (isALarger ? b : a).members) {
        index.findNearest(points[i], 1, nearest);
        smallest = std::min(smallest, nearest.front().squaredDistance);
    }
    return std::sqrt(smallest);
}

/// Draws the centre of cluster `from` towards the others, the more the shorter the way over the gaps is.
class TreeShift {
public:
    TreeShift(const std::vector<PointCluster>& clusters, const ClusterTree& tree)
        : clusters_(clusters), tree_(tree)
    {
    }

    // Averages the offsets to the other centres, weighted by the way there: 1 at length 0, 0.61 at
    // 6, 0.14 at 12. Of two clusters with centres 10 apart and a gap of 6, each moves 0.61 * 10 /
    // 1.61 = 3.8 towards the other.
    RyGePoint3d shift(std::size_t from)
    {
        constexpr double smallestShift = 0.1;
        const RyGePoint3d& centre = clusters_[from].centre;
        RyGeVector3d sum;
        double total = 0.0;
        // The start itself has weight 1 and offset 0, so `total` is at least 1.
        ways_.assign(1, {from, from, 0.0});
        while (!ways_.empty()) {
            const Way way = ways_.back();
            ways_.pop_back();
            const double weight = std::exp(-0.5 * way.length * way.length / squaredReach);
            // Those beyond are at least as far away.
            if (weight == 0.0) continue;
            sum += weight * (clusters_[way.to].centre - centre);
            total += weight;
            for (const ClusterEdge& edge : tree_[way.to]) {
                // Without loops in the tree, not turning back is enough to meet each cluster at
                // most once.
                if (edge.cluster != way.before)
                    ways_.push_back({edge.cluster, way.to, way.length + edge.gap});
            }
        }
        const RyGeVector3d shift = 1.0 / total * sum;
        return shift.length() < smallestShift ? centre : centre + shift;
    }

private:
    static constexpr double squaredReach = 36.0;

    struct Way {
        std::size_t to, before;
        double length;
    };

    const std::vector<PointCluster>& clusters_;
    const ClusterTree& tree_;
    std::vector<Way> ways_;
};

/// Clusters whose shifted centres lie close together, and the mean of these.
struct ClusterNode {
    RyGePoint3d mean;
    std::vector<std::size_t> clusters;

    void add(std::size_t cluster, const RyGePoint3d& centre)
    {
        clusters.push_back(cluster);
        // The new cluster is already counted here, so the first one has weight 1.
        mean += 1.0 / static_cast<double>(clusters.size()) * (centre - mean);
    }
};

}  // namespace

/// Starts with the first cluster and always adds the one whose centre is nearest to any before it.
ErrorCode BuildClusterTree(const std::vector<RyGePoint3d>& points, const std::vector<PointCluster>& clusters,
                           ClusterTree& tree, Progress& progress)
{
    struct Candidate {
        std::size_t cluster, nearest;
        double distance;
    };
    tree.resize(clusters.size());
    std::vector<Candidate> outside;
    for (std::size_t c = 1; c < clusters.size(); ++c)
        outside.push_back({c, 0, std::numeric_limits<double>::infinity()});

    ProgressTicker ticker(progress, clusters.size());
    std::size_t added = 0;
    while (!outside.empty()) {
        if (ticker.tick(clusters.size() - outside.size())) return ErrorCode::Cancelled;
        // Only the cluster added last can be nearer than what a candidate already knows.
        for (Candidate& candidate : outside) {
            const double distance = clusters[candidate.cluster].centre.distanceTo(clusters[added].centre);
            if (distance < candidate.distance) candidate = {candidate.cluster, added, distance};
        }
        const auto next = std::ranges::min_element(outside, {}, &Candidate::distance);
        added = next->cluster;
        // Centres choose the edge, but members measure it. `next` must be read before the last
        // candidate takes its slot.
        const double gap = SmallestGap(points, clusters[added], clusters[next->nearest]);
        tree[added].push_back({next->nearest, gap});
        tree[next->nearest].push_back({added, gap});
        *next = outside.back();
        outside.pop_back();
    }
    return ErrorCode::Success;
}

// Each cluster joins the first node whose mean is near enough, not the nearest, so the order of
// clusters matters. Centres 10 apart with a gap of 6 are 2.4 apart once shifted, and merge.
// `objects` is unchanged when cancelled.
ErrorCode GroupClusters(const std::vector<PointCluster>& clusters, const ClusterTree& tree,
                        std::vector<std::vector<std::size_t>>& objects, Progress& progress)
{
    constexpr double mergeDistance = 3.0;
    std::vector<ClusterNode> nodes;
    TreeShift treeShift(clusters, tree);
    ProgressTicker ticker(progress, clusters.size());
    for (std::size_t c = 0; c < clusters.size(); ++c) {
        if (ticker.tick(c)) return ErrorCode::Cancelled;
        const RyGePoint3d centre = treeShift.shift(c);
        const auto isNear = [&](const ClusterNode& node) {
            return node.mean.distanceTo(centre) < mergeDistance;
        };
        auto node = std::ranges::find_if(nodes, isNear);
        if (node == nodes.end()) node = nodes.insert(node, ClusterNode{centre, {}});
        node->add(c, centre);
    }
    for (ClusterNode& node : nodes)
        objects.push_back(std::move(node.clusters));
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
