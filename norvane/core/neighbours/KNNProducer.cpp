/*
 * Answers neighbour queries by searching a tree into `found_` and copying the indices from there
 * to the caller. Each public constructor builds the tree and hands it to the private one, which
 * sets `n` and `K`. The queries check their arguments against `n` first, and a refused ProduceKNN
 * or ProduceFRKNN leaves `out` as it was.
 */
#include "norvane/core/neighbours/KNNProducer.h"

#include <algorithm>
#include <utility>

#include "norvane/core/neighbours/PointTree.h"

using Norvane::Ko::detail::Neighbour;
using Norvane::Ko::detail::PointTree;

namespace {

constexpr std::size_t defaultK = 10;

void AppendIndices(const std::vector<Neighbour>& found, std::size_t first, std::vector<std::size_t>& out)
{
    for (std::size_t i = first; i < found.size(); ++i)
        out.push_back(found[i].index);
}

/// The tree of `points`; null counts as none.
template <class Point>
std::unique_ptr<const PointTree> MakeTree(const std::vector<Point>* points)
{
    const std::vector<Point> none;
    return std::make_unique<const PointTree>(points != nullptr ? *points : none);
}

}  // namespace

KNNProducer::KNNProducer(const std::vector<RyGePoint3d>* points) : KNNProducer(MakeTree(points)) {}

KNNProducer::KNNProducer(const std::vector<Norvane::Ko::Point3d>* points) : KNNProducer(MakeTree(points)) {}

KNNProducer::KNNProducer(const std::vector<RyGePoint2d>* points) : KNNProducer(MakeTree(points)) {}

KNNProducer::KNNProducer(std::unique_ptr<const PointTree> tree) : tree_(std::move(tree))
{
    n = tree_->size();
    // Needs `n`, which limits K: three points get a K of 2 instead of 10.
    SetK(defaultK);
}

// Defined here because the header only declares PointTree, and deleting the tree needs the whole
// type.
KNNProducer::~KNNProducer() = default;

bool KNNProducer::SetK(std::size_t k)
{
    if (k == 0 || n == 0) return false;
    // A single point would give an upper limit of 0, so the limit is held at 1 or more.
    K = static_cast<int>(std::clamp<std::size_t>(k, 1, std::max<std::size_t>(n - 1, 1)));
    return true;
}

bool KNNProducer::ProduceKNN(RyGePoint3d q, std::vector<std::size_t>& out, bool includeSelf)
{
    if (n == 0) return false;
    // One more is asked for to make up for the nearest, which is dropped. With a single point
    // nothing remains, and the answer is still true.
    const std::size_t dropped = includeSelf ? 0 : 1;
    tree_->findNearest(q, K + dropped, found_);
    out.clear();
    AppendIndices(found_, dropped, out);
    return true;
}

bool KNNProducer::ProduceKNN(std::size_t i, std::vector<std::size_t>& out, bool includeSelf)
{
    if (i >= n) return false;
    // Point `i` is left out by its index, not its distance, so another point at the same place
    // stays among the answers.
    tree_->findNearest(tree_->point(i), K, found_, includeSelf ? PointTree::none : i);
    out.clear();
    AppendIndices(found_, 0, out);
    return true;
}

bool KNNProducer::ProduceFRKNN(std::size_t i, double radius, std::vector<std::size_t>& out, bool includeSelf)
{
    // Negated so that a NaN radius is refused as well.
    if (i >= n || !(radius > 0.0)) return false;
    tree_->findWithin(tree_->point(i), radius, found_, includeSelf ? PointTree::none : i);
    SortNeighbours(found_);
    out.clear();
    AppendIndices(found_, 0, out);
    return true;
}

bool KNNProducer::QueryNeighbours(const RyGePoint3d& q, std::vector<std::size_t>& out, std::size_t& k)
{
    if (n == 0) return false;
    // The dropped nearest point counts towards `k`: a `k` of 4 appends three indices. A single
    // point lowers it to 0, which is refused.
    k = std::min(k, n - 1);
    if (k == 0) return false;
    tree_->findNearest(q, k, found_);
    AppendIndices(found_, 1, out);
    return true;
}

void KNNProducer::findNearest(const RyGePoint3d& q, std::size_t k, std::vector<Neighbour>& out) const
{
    tree_->findNearest(q, k, out);
}

void KNNProducer::findPointsWithin(std::size_t i, double radius, std::vector<RyGePoint3d>& out)
{
    // Cleared before the check, so a bad index or radius gives an empty list.
    out.clear();
    if (i >= n || !(radius > 0.0)) return;
    tree_->findWithin(tree_->point(i), radius, found_, i);
    for (const Neighbour& neighbour : found_)
        out.push_back(tree_->point(neighbour.index));
}

std::vector<std::size_t> KNNProducer::spatialOrder() const
{
    return tree_->spatialOrder();
}
