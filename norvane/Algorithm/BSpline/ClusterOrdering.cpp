#include "norvane/Algorithm/BSpline/ClusterOrdering.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <utility>

#include "norvane/Algorithm/BSpline/DisjointSets.h"
#include "norvane/Algorithm/BSpline/StraightWalk.h"
#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

using Points = std::vector<RyGePoint2d>;

/// The points around one of them.
struct Cluster {
    RyGePoint2d centre;
    Points members;

    RyGePoint2d memberNearestToMiddle() const
    {
        RyGeVector2d sum;
        for (const RyGePoint2d& p : members)
            sum += p.asVector();
        const RyGeVector2d mean = 1.0 / static_cast<double>(members.size()) * sum;
        return *std::ranges::min_element(
            members, {}, [&mean](const RyGePoint2d& p) { return (p.asVector() - mean).lengthSquared(); });
    }
};

/// From the member that is nearest to the other centre.
double GapBetween(const Cluster& a, const Cluster& b)
{
    const auto nearestTo = [](const RyGePoint2d& place, const Cluster& cluster) {
        return *std::ranges::min_element(
            cluster.members, {}, [&place](const RyGePoint2d& p) { return (p - place).lengthSquared(); });
    };
    const RyGePoint2d edge = nearestTo(b.centre, a);
    return edge.distanceTo(nearestTo(edge, b));
}

/// Each point belongs to one cluster. Their centres are farther apart than `radius`.
std::vector<Cluster> ClustersOf(const Points& points, double radius)
{
    KNNProducer index(&points);
    std::vector<Cluster> clusters;
    std::vector<bool> isTaken(points.size());
    std::vector<std::size_t> near;
    for (const std::size_t i : index.spatialOrder()) {
        if (isTaken[i]) continue;
        Cluster& cluster = clusters.emplace_back(Cluster{points[i], {}});
        index.ProduceFRKNN(i, radius, near, true);
        for (const std::size_t k : near) {
            if (isTaken[k]) continue;
            isTaken[k] = true;
            cluster.members.push_back(points[k]);
        }
    }
    return clusters;
}

/// Appends a point, and before it even steps across a gap, so that the curve is determined there, too.
void AppendWithSteps(const RyGePoint2d& next, double longestStep, Points& points)
{
    if (!points.empty()) {
        const RyGePoint2d from = points.back();
        const double steps = std::ceil(from.distanceTo(next) / longestStep);
        for (double i = 1.0; i < steps; ++i)
            points.push_back(from + i / steps * (next - from));
    }
    points.push_back(next);
}

struct Edge {
    std::size_t from, to;
    double length;  // between the centres
    double gap;     // between the points
};

/// The edges that join the clusters across the narrowest gaps. Where one is too wide, nothing joins its
/// sides. How far apart the centres are says less: an end that stops short of another stretch can be nearer.
std::vector<Edge> ShortestTree(const std::vector<Cluster>& clusters, double widestGap)
{
    constexpr std::size_t neighbours = 8;
    Points centres;
    for (const Cluster& cluster : clusters)
        centres.push_back(cluster.centre);
    KNNProducer index(&centres);
    index.SetK(neighbours);
    std::vector<Edge> candidates;
    std::vector<std::size_t> near;
    for (std::size_t i = 0; i < centres.size(); ++i) {
        index.ProduceKNN(i, near, false);
        for (const std::size_t k : near) {
            const double length = centres[i].distanceTo(centres[k]);
            if (length <= widestGap)
                candidates.push_back({i, k, length, GapBetween(clusters[i], clusters[k])});
        }
    }
    std::ranges::stable_sort(candidates, {}, &Edge::gap);

    DisjointSets sets(centres.size());
    std::vector<Edge> tree;
    for (const Edge& edge : candidates) {
        if (sets.join(edge.from, edge.to)) tree.push_back(edge);
    }
    return tree;
}

class ClusterTree {
public:
    ClusterTree(const std::vector<Cluster>& clusters, double widestGap) : edges_(clusters.size())
    {
        const std::vector<Edge> edges = ShortestTree(clusters, widestGap);
        for (const Edge& edge : edges) {
            edges_[edge.from].push_back(edge);
            edges_[edge.to].push_back({edge.to, edge.from, edge.length, edge.gap});
        }
        // Strays are joined to few others, and by long edges.
        if (!edges.empty()) usual_ = edges[edges.size() / 2].from;
    }

    /// From one end of the tree to the other.
    std::vector<std::size_t> longestWay() const { return longestWayFrom(longestWayFrom(usual_).front()); }

private:
    /// The way from `start` to the cluster that is farthest from it.
    std::vector<std::size_t> longestWayFrom(std::size_t start) const
    {
        std::vector<std::size_t> previous(edges_.size(), start), open = {start};
        std::vector<double> distances(edges_.size());
        std::size_t farthest = start;
        while (!open.empty()) {
            const std::size_t i = open.back();
            open.pop_back();
            if (distances[i] > distances[farthest]) farthest = i;
            for (const Edge& edge : edges_[i]) {
                if (edge.to == previous[i]) continue;
                previous[edge.to] = i;
                distances[edge.to] = distances[i] + edge.length;
                open.push_back(edge.to);
            }
        }
        std::vector<std::size_t> way = {farthest};
        while (way.back() != start)
            way.push_back(previous[way.back()]);
        return way;
    }

    std::vector<std::vector<Edge>> edges_;
    std::size_t usual_ = 0;
};

/// Lets the curve start at its leftmost point when that is an end, and otherwise run downwards there. A
/// closed one starts there, too.
void SetDirection(CurveOrder& order)
{
    Points& points = order.points;
    const auto leftmost =
        std::ranges::min_element(points, {}, [](const RyGePoint2d& p) { return std::pair(p.x, p.y); });
    if (order.closed) {
        std::ranges::rotate(points, leftmost);
        if (points[1].y > points.back().y) std::reverse(points.begin() + 1, points.end());
    } else if (leftmost == points.end() - 1 ||
               (leftmost != points.begin() && (leftmost - 1)->y < (leftmost + 1)->y))
    {
        std::ranges::reverse(points);
    }
}

}  // namespace

std::optional<CurveOrder> OrderByClusters(const Points& points, double step, double widestGap)
{
    // A corner may leave out a cluster. Many beside the way belong to a wider band, or to another branch.
    constexpr double nearlyAll = 0.9;
    const std::vector<Cluster> clusters = ClustersOf(points, step);
    Points middles;
    for (const Cluster& cluster : clusters)
        middles.push_back(cluster.memberNearestToMiddle());
    std::vector<std::size_t> way = ClusterTree(clusters, widestGap).longestWay();
    if (static_cast<double>(way.size()) < nearlyAll * static_cast<double>(clusters.size()))
        way = WalkStraightOn(middles, step);
    if (way.empty()) return std::nullopt;

    CurveOrder order;
    double widest = 0.5 * step;
    for (std::size_t i = 0; i < way.size(); ++i) {
        if (i > 0) widest = std::max(widest, GapBetween(clusters[way[i - 1]], clusters[way[i]]));
        AppendWithSteps(middles[way[i]], 2.0 * step, order.points);
    }
    // The tree leaves out the widest gap of a closed curve. At random places it is rarely twice the next one.
    order.closed = way.size() > 2 && GapBetween(clusters[way.front()], clusters[way.back()]) <= 2.0 * widest;
    SetDirection(order);
    return order;
}

}  // namespace Norvane::Ko::detail
