#include "norvane/core/orientation/NormalAdjuster.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>
#include <numeric>
#include <span>
#include <utility>

#include "norvane/core/orientation/FibHeap.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

namespace {

using Records = std::vector<PlaneFitRecord>;

/// The edges of all points in one array. Each is listed at both of its ends.
class NeighbourGraph {
public:
    struct End {
        int to = 0;
        float weight = 0.0F;
    };

    NeighbourGraph(std::size_t pointCount, const std::vector<GraphEdge>& edges);

    int pointCount() const { return static_cast<int>(begins_.size()) - 2; }
    std::span<const End> edgesOf(int point) const
    {
        return {ends_.data() + begins_[point], ends_.data() + begins_[point + 1]};
    }

private:
    std::vector<std::size_t> begins_;
    std::vector<End> ends_;
};

NeighbourGraph::NeighbourGraph(std::size_t pointCount, const std::vector<GraphEdge>& edges)
    : begins_(pointCount + 2), ends_(2 * edges.size())
{
    for (const GraphEdge& edge : edges) {
        ++begins_[edge.from + 2];
        ++begins_[edge.to + 2];
    }
    std::partial_sum(begins_.begin(), begins_.end(), begins_.begin());
    // Until all are filled in, begins_[i + 1] is where the next edge of point i goes.
    for (const GraphEdge& edge : edges) {
        ends_[begins_[edge.from + 1]++] = {edge.to, edge.weight};
        ends_[begins_[edge.to + 1]++] = {edge.from, edge.weight};
    }
}

/// The weight of an edge that connects nothing.
constexpr float unconnected = std::numeric_limits<float>::infinity();

/// Connects points with normals of which one's neighbourhood reaches the centre of the other's.
float EdgeWeight(const PlaneFitRecord& a, const PlaneFitRecord& b)
{
    const double distance = a.centre.distanceTo(b.centre);
    if (!a.valid || !b.valid || !(a.radius > distance || b.radius > distance)) return unconnected;
    // Rounding makes the product of parallel unit vectors exceed 1.
    return static_cast<float>(std::max(0.0, 1.0 - std::abs(a.normal.dotProduct(b.normal))));
}

/// Minimum spanning trees, one for each connected part of a graph.
struct SpanningForest {
    /// The first point of a tree is its own parent.
    std::vector<int> parents;
    /// The points of one tree after the other, each after its parent.
    std::vector<int> points;
    std::vector<std::size_t> treeEnds;
};

/// Prim's algorithm, from the first point of each part.
bool BuildOrientationTree(const NeighbourGraph& graph, SpanningForest& forest, Progress& progress)
{
    constexpr int outside = -1;
    const int n = graph.pointCount();
    forest.parents.assign(n, outside);
    forest.points.reserve(n);
    // The lightest edge that leads to each point so far: heavier ones needn't wait for their turn.
    std::vector<float> lightest(n, unconnected);
    FibHeap heap;
    ProgressTicker ticker(progress, n);
    for (int start = 0; start < n; ++start) {
        if (forest.parents[start] != outside) continue;
        heap.insert({start, start});
        while (!heap.isEmpty()) {
            const GraphEdge next = heap.deleteMin();
            if (forest.parents[next.to] != outside) continue;
            if (ticker.tick(forest.points.size())) return false;
            forest.parents[next.to] = next.from;
            forest.points.push_back(next.to);
            lightest[next.to] = 0.0F;
            for (const auto& [to, weight] : graph.edgesOf(next.to)) {
                if (weight >= lightest[to]) continue;
                lightest[to] = weight;
                heap.insert({next.to, to, weight});
            }
        }
        forest.treeEnds.push_back(forest.points.size());
    }
    return true;
}

void AlignNormal(const PlaneFitRecord& parent, PlaneFitRecord& record)
{
    if (parent.normal.dotProduct(record.normal) < 0.0) record.normal = -record.normal;
}

/// Aligns the normals of one tree from its highest point on.
void PropagateOrientation(std::span<const int> tree, std::vector<int>& parents, Records& records)
{
    const int top = *std::ranges::max_element(
        tree, {}, [&](int point) { return std::pair(records[point].centre.z, -point); });
    if (records[top].normal.z < 0.0) records[top].normal = -records[top].normal;

    // Make the highest point the root: on the way up to the old one each parent becomes a child.
    int child = top, parent = std::exchange(parents[top], top);
    while (parent != child) {
        AlignNormal(records[child], records[parent]);
        const int next = std::exchange(parents[parent], child);
        child = std::exchange(parent, next);
    }
    for (const int point : tree)
        AlignNormal(records[parents[point]], records[point]);
}

}  // namespace

ErrorCode OrientNormals(std::vector<PlaneFitRecord>& records, std::vector<GraphEdge> edges,
                        Progress& progress)
{
    const ProgressTicker completion(progress, 1);
    try {
        if (progress.isCancelled()) return ErrorCode::Cancelled;
        for (GraphEdge& edge : edges)
            edge.weight = EdgeWeight(records[edge.from], records[edge.to]);
        progress.setProgress(0.3);

        Progress treeProgress;
        progress.createSubProgress(0.6, treeProgress);
        SpanningForest forest;
        if (!BuildOrientationTree({records.size(), edges}, forest, treeProgress)) return ErrorCode::Cancelled;

        std::size_t begin = 0;
        for (const std::size_t end : forest.treeEnds) {
            PropagateOrientation({&forest.points[begin], end - begin}, forest.parents, records);
            begin = end;
        }
        return ErrorCode::Success;
    } catch (...) {
        return ErrorCode::Failed;
    }
}

}  // namespace Norvane::Ko::detail
