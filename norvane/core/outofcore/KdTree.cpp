/*
 * Finds the nearest points by walking a tree on disk, depth first and with a stack of its own
 * instead of recursion. Inner nodes and leaves come from two files, through caches of whole
 * blocks. A search starts with a limit on the squared distance; once k points are found, closer
 * ones lower it, so that more subtrees can be skipped. Stack, found points and limit are members
 * that the steps of a search share, so one tree can't run two searches at once.
 */
#include "norvane/core/outofcore/KdTree.h"

#include <algorithm>
#include <limits>
#include <span>
#include <utility>

#include "norvane/platform/WidePaths.h"

namespace Norvane::Ko {

using detail::coordinateAxes;

namespace {

/// Blocks of each file that stay in memory.
constexpr std::size_t blocksInMemory = 129;

constexpr NodeId firstRecord{0, 0};
constexpr NodeId behindAll{std::numeric_limits<std::int64_t>::max(), 0};

double SquaredDistanceToBox(const Point3d& q, const Point3d& minimum, const Point3d& maximum)
{
    double sum = 0.0;
    for (const auto axis : coordinateAxes) {
        const double outside = std::max({minimum.*axis - q.*axis, q.*axis - maximum.*axis, 0.0});
        sum += outside * outside;
    }
    return sum;
}

bool AreEqual(const Point3d& a, const Point3d& b)
{
    return a.x == b.x && a.y == b.y && a.z == b.z;
}

constexpr auto isCloser = [](const auto& a, const auto& b) { return a.distance < b.distance; };

}  // namespace

template <class Record>
bool KdTree::Records<Record>::open(detail::File source)
{
    if (!file.open(std::move(source))) return false;
    blocks = {static_cast<std::size_t>(file.blockCount()), blocksInMemory};
    return true;
}

template <class Record>
const Record* KdTree::Records<Record>::find(const NodeId& id)
{
    const std::vector<Record>* block =
        blocks.get(static_cast<std::size_t>(id.block),
                   [&](std::vector<Record>& records) { return file.readBlock(id.block, records); });
    const auto slot = static_cast<std::size_t>(id.slot);
    // A negative slot turns into a huge number in the cast above and fails the comparison with the
    // size.
    return block != nullptr && slot < block->size() ? &(*block)[slot] : nullptr;
}

ErrorCode KdTree::load(const wchar_t* folder, const wchar_t* name)
{
    using detail::File;
    const detail::KdTreePaths paths(detail::WideToNarrowPath(folder), detail::WideToNarrowPath(name));
    return load(File(paths.nodes, File::Access::Read), File(paths.leaves, File::Access::Read));
}

ErrorCode KdTree::load(detail::File nodes, detail::File leaves)
{
    // The file of nodes may be without records, as a small cloud has a single leaf; the file of
    // leaves must have its first.
    const bool isTree = nodes_.open(std::move(nodes)) && leaves_.open(std::move(leaves)) &&
                        leaves_.find(firstRecord) != nullptr;
    if (isTree) return ErrorCode::Success;
    *this = {};
    return ErrorCode::Failed;
}

void KdTree::search(const Point3d& q, std::size_t k, std::vector<KdPoint>& out, bool withCoinciding)
{
    limit_ = std::numeric_limits<double>::infinity();
    searchNearest(q, k, out, withCoinciding);
}

void KdTree::searchWithin(const Point3d& q, double radius, std::size_t k, std::vector<KdPoint>& out)
{
    // Squared like the distances it is compared with. With a radius of 3 the limit is 9, and a
    // point exactly 3 away is left out.
    limit_ = radius * radius;
    searchNearest(q, k, out, false);
}

void KdTree::searchNearest(const Point3d& q, std::size_t k, std::vector<KdPoint>& out, bool withCoinciding)
{
    if (k == 0) return;
    // The points of a small cloud are all in one leaf, without an inner node.
    const KdSplitNodeData* root = nodes_.find(firstRecord);
    const double distance = root == nullptr ? 0.0 : SquaredDistanceToBox(q, root->minimum, root->maximum);
    pending_.push_back({firstRecord, root == nullptr, behindAll, distance});
    while (!pending_.empty()) {
        const Subtree subtree = pending_.back();
        pending_.pop_back();
        // The limit may have dropped since this subtree was put aside.
        if (subtree.distance >= limit_) continue;
        if (subtree.isLeaf)
            searchLeaf(subtree.root, q, k, withCoinciding);
        else
            splitNode(subtree, q, withCoinciding);
    }
    std::sort_heap(nearest_.begin(), nearest_.end(), isCloser);
    for (const SearchKey& key : nearest_)
        out.push_back(key.point);
    nearest_.clear();
}

void KdTree::splitNode(const Subtree& subtree, const Point3d& q, bool withCoinciding)
{
    const KdSplitNodeData* node = nodes_.find(subtree.root);
    if (node == nullptr || node->axis >= coordinateAxes.size()) return;
    // Seen from afar, what the splits tell of the distance would leave most of the points to be searched.
    if (SquaredDistanceToBox(q, node->minimum, node->maximum) >= limit_) return;
    // Of thousands of points in one place, each would look at all the others in vain.
    if (!withCoinciding && AreEqual(node->minimum, q) && AreEqual(node->maximum, q)) return;
    const double place = q.*coordinateAxes[node->axis];
    const double toSplit = place - node->split;
    // What the distance so far contains of this axis.
    const double outside = std::max(toSplit < 0.0 ? node->low - place : place - node->high, 0.0);
    // Swaps the share of this axis for the distance to the split. With `q` at 12, points from 0 to
    // 10 and the split at 6, a distance of 4 becomes 4 + 36 - 4 = 36 for the left child.
    const double acrossSplit = subtree.distance + toSplit * toSplit - outside * outside;

    // Inner nodes on the left lie before the right child in the file. If that child is a leaf, its
    // id refers to the other file and can't serve as a bound.
    const NodeId endOfLeft = node->rightIsLeaf != 0 ? subtree.end : std::min(node->right, subtree.end);
    const Subtree left{node->left, node->leftIsLeaf != 0, endOfLeft,
                       toSplit < 0.0 ? subtree.distance : acrossSplit};
    const Subtree right{node->right, node->rightIsLeaf != 0, subtree.end,
                        toSplit < 0.0 ? acrossSplit : subtree.distance};
    // A damaged file may link nodes in circles. Where each is below its parent alone, a search ends.
    const auto add = [&](const Subtree& child) {
        if (child.isLeaf || (subtree.root < child.root && child.root < child.end)) pending_.push_back(child);
    };
    // What is added last is looked at first: points on the side of `q` tend to lower the limit
    // early, and the other side may then be skipped.
    add(toSplit < 0.0 ? right : left);
    add(toSplit < 0.0 ? left : right);
}

void KdTree::searchLeaf(const NodeId& id, const Point3d& q, std::size_t k, bool withCoinciding)
{
    const KdLeafData* leaf = leaves_.find(id);
    if (leaf == nullptr || leaf->count < 0 || static_cast<std::size_t>(leaf->count) > leaf->points.size())
        return;
    for (const KdPoint& p : std::span(leaf->points).first(leaf->count)) {
        const double dx = p.x - q.x, dy = p.y - q.y, dz = p.z - q.z;
        const double distance = dx * dx + dy * dy + dz * dz;
        // Written as a negation so that a distance that is NaN is dropped too; it would upset the
        // order of the heap.
        if (!(distance < limit_) || (distance == 0.0 && !withCoinciding)) continue;
        if (nearest_.size() == k) {
            std::pop_heap(nearest_.begin(), nearest_.end(), isCloser);
            nearest_.pop_back();
        }
        nearest_.push_back({p, distance});
        std::push_heap(nearest_.begin(), nearest_.end(), isCloser);
        // From k points on, a new one must be nearer than the farthest. With k = 2 and squared
        // distances 9, 4 and 1, the limit is 9 after two points; then 1 replaces 9 and the limit
        // becomes 4.
        if (nearest_.size() == k) limit_ = nearest_.front().distance;
    }
}

}  // namespace Norvane::Ko
