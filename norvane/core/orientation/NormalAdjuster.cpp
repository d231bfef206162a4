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

/// Connects each point with its neighbours, and with the points of which it is one. Edges have no weights
/// here: with those of 30 neighbours they would take more memory than all the rest.
class NeighbourGraph {
public:
    NeighbourGraph(const NeighbourLists& neighbours, std::size_t pointCount);

    int pointCount() const { return static_cast<int>(begins_.size()) - 2; }
    template <class Visit>
    void forEachConnected(int point, const Visit& visit) const
    {
        for (const int neighbour : neighbours_.of(point))
            visit(neighbour);
        for (std::size_t i = begins_[point]; i < begins_[point + 1]; ++i)
            visit(listedBy_[i]);
    }

private:
    /// Calls `visit`(from, to) for each neighbour that doesn't have the point among its own neighbours.
    template <class Visit>
    void forEachOneWay(const Visit& visit) const
    {
        for (int from = 0; from < pointCount(); ++from) {
            for (const int to : neighbours_.of(from)) {
                if (std::ranges::count(neighbours_.of(to), from) == 0) visit(from, to);
            }
        }
    }

    const NeighbourLists& neighbours_;
    /// The points that have point i as a neighbour, but aren't neighbours of it, from begins_[i] on.
    std::vector<std::size_t> begins_;
    std::vector<int> listedBy_;
};

NeighbourGraph::NeighbourGraph(const NeighbourLists& neighbours, std::size_t pointCount)
    : neighbours_(neighbours), begins_(pointCount + 2)
{
    forEachOneWay([this](int, int to) { ++begins_[to + 2]; });
    std::partial_sum(begins_.begin(), begins_.end(), begins_.begin());
    listedBy_.resize(begins_.back());
    // Until all are filled in, begins_[i + 1] is where the next one of point i goes.
    forEachOneWay([this](int from, int to) { listedBy_[begins_[to + 1]++] = from; });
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
bool BuildOrientationTree(const NeighbourGraph& graph, const Records& records, SpanningForest& forest,
                          Progress& progress)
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
            graph.forEachConnected(next.to, [&, from = next.to](int to) {
                if (lightest[to] == 0.0F) return;
                const float weight = EdgeWeight(records[from], records[to]);
                if (weight >= lightest[to]) return;
                lightest[to] = weight;
                heap.insert({from, to, weight});
            });
        }
        forest.treeEnds.push_back(forest.points.size());
    }
    return true;
}

void AlignNormal(const PlaneFitRecord& parent, PlaneFitRecord& record)
{
    if (parent.normal.dotProduct(record.normal) < 0.0) record.normal = -record.normal;
}

/// Rows or columns of cells over the points of a tree. Up to one point in 100 at either end shares the last
/// cell: strays must not make the cells as large as a house.
class Cells {
public:
    Cells(std::span<const int> tree, const Records& records, double RyGePoint3d::* axis, std::size_t count)
        : axis_(axis), count_(count)
    {
        std::vector<double> places;
        places.reserve(tree.size());
        for (const int point : tree)
            places.push_back(records[point].centre.*axis);
        const auto strays = static_cast<std::ptrdiff_t>(places.size() / 100);
        std::ranges::nth_element(places, places.begin() + strays);
        low_ = places[strays];
        std::ranges::nth_element(places, places.end() - 1 - strays);
        width_ = (*(places.end() - 1 - strays) - low_) / static_cast<double>(count);
    }

    std::size_t of(const RyGePoint3d& p) const
    {
        const double cell = (p.*axis_ - low_) / width_;  // no number where all lie in one place
        return cell > 0.0 ? static_cast<std::size_t>(std::min(cell, static_cast<double>(count_ - 1))) : 0;
    }

private:
    double RyGePoint3d::* axis_;
    std::size_t count_;
    double low_ = 0.0, width_ = 0.0;
};

/// Whether the normals of a tree point upwards where its points can be seen from above. The highest point of
/// all may belong to a wall or a treetop, so the highest ones of all cells have a vote.
bool PointUpwards(std::span<const int> tree, const Records& records)
{
    constexpr double pointsInCell = 50.0;
    const std::size_t side = 1 + static_cast<std::size_t>(std::sqrt(tree.size() / pointsInCell));
    const Cells columns(tree, records, &RyGePoint3d::x, side), rows(tree, records, &RyGePoint3d::y, side);
    std::vector<int> highest(side * side, -1);
    for (const int point : tree) {
        const RyGePoint3d& centre = records[point].centre;
        int& top = highest[rows.of(centre) * side + columns.of(centre)];
        if (top < 0 || centre.z > records[top].centre.z) top = point;
    }
    double upwards = 0.0;
    for (const int top : highest) {
        if (top >= 0) upwards += records[top].normal.z;
    }
    return upwards >= 0.0;
}

/// Aligns the normals of one tree.
void PropagateOrientation(std::span<const int> tree, const std::vector<int>& parents, Records& records)
{
    for (const int point : tree)
        AlignNormal(records[parents[point]], records[point]);
    if (PointUpwards(tree, records)) return;
    for (const int point : tree)
        records[point].normal = -records[point].normal;
}

}  // namespace

ErrorCode OrientNormals(std::vector<PlaneFitRecord>& records, const NeighbourLists& neighbours,
                        Progress& progress)
{
    const ProgressTicker completion(progress, 1);
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    const NeighbourGraph graph(neighbours, records.size());
    progress.setProgress(0.3);

    Progress treeProgress(progress, 0.6);
    SpanningForest forest;
    if (!BuildOrientationTree(graph, records, forest, treeProgress)) return ErrorCode::Cancelled;

    std::size_t begin = 0;
    for (const std::size_t end : forest.treeEnds) {
        PropagateOrientation({&forest.points[begin], end - begin}, forest.parents, records);
        begin = end;
    }
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
