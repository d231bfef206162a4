#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/neighbours/Neighbour.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// A kd-tree over a copy of points. Searches are exact, and their answers depend on nothing but the points:
/// neighbours come by distance, equally distant ones by index.
class PointTree {
public:
    /// Holds no points when one of them is not finite.
    explicit PointTree(const std::vector<RyGePoint3d>& points);
    explicit PointTree(const std::vector<Point3d>& points);
    /// Points of a plane lie at z = 0.
    explicit PointTree(const std::vector<RyGePoint2d>& points);

    std::size_t size() const { return entries_.size(); }
    const RyGePoint3d& point(std::size_t index) const { return entries_[positions_[index]].point; }

    static constexpr std::size_t none = ~std::size_t{0};
    /// The `k` points nearest to `q`, or all when there are fewer. The point `except` is passed over.
    void findNearest(const RyGePoint3d& q, std::size_t k, std::vector<Neighbour>& found,
                     std::size_t except = none) const;
    /// All points no farther than `radius` from `q`, in no particular order.
    void findWithin(const RyGePoint3d& q, double radius, std::vector<Neighbour>& found,
                    std::size_t except = none) const;

    /// Calls `visit`(index, point) for the same points, without a list of them.
    template <class Visit>
    void forEachWithin(const RyGePoint3d& q, double radius, const Visit& visit) const
    {
        if (!entries_.empty()) visitWithin(1, q, radius * radius, visit);
    }

    /// The indices of all points, near ones close together.
    std::vector<std::size_t> spatialOrder() const;

private:
    struct Entry {
        RyGePoint3d point;
        std::uint32_t index;
    };
    /// What a part of the tree holds: its bounding box, and the lowest index to decide between equal
    /// distances.
    struct Bounds {
        RyGePoint3d low, high;
        std::uint32_t lowestIndex;

        double squaredDistanceTo(const RyGePoint3d& q) const;
    };

    template <class Point>
    void build(const std::vector<Point>& points);
    void buildNode(std::size_t node, std::size_t firstLeaf, std::size_t leafCount);
    static Bounds boundsOf(std::span<const Entry> entries);
    template <class Collector>
    void search(std::size_t node, const RyGePoint3d& q, Collector& collector) const;
    template <class Visit>
    void visitWithin(std::size_t node, const RyGePoint3d& q, double limit, const Visit& visit) const;
    std::size_t leafBegin(std::size_t leaf) const { return (leaf * entries_.size()) >> depth_; }

    /// The points in the order of the leaves, which share them out evenly, and where each index stands.
    std::vector<Entry> entries_;
    std::vector<std::uint32_t> positions_;
    /// The root is node 1, the children of node i are 2 i and 2 i + 1, and the leaves come last.
    std::vector<Bounds> nodes_;
    int depth_ = 0;
};

template <class Visit>
void PointTree::visitWithin(std::size_t node, const RyGePoint3d& q, double limit, const Visit& visit) const
{
    if (nodes_[node].squaredDistanceTo(q) > limit) return;
    const std::size_t firstLeaf = std::size_t{1} << depth_;
    if (node < firstLeaf) {
        visitWithin(2 * node, q, limit, visit);
        visitWithin(2 * node + 1, q, limit, visit);
        return;
    }
    const std::size_t end = leafBegin(node - firstLeaf + 1);
    for (std::size_t i = leafBegin(node - firstLeaf); i < end; ++i) {
        const Entry& entry = entries_[i];
        if ((entry.point - q).lengthSquared() <= limit) visit(std::size_t{entry.index}, entry.point);
    }
}

}  // namespace Norvane::Ko::detail
