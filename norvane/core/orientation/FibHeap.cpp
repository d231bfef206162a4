/*
 * Keeps graph edges so that the lightest can be taken out first. In each tree no edge is lighter
 * than the one above it; there is at most one tree per degree, and bit d of `degrees_` tells
 * whether `roots_[d]` is in use. Both `insert` and `deleteMin` restore this through `merge`.
 * `deleteMin` needs a heap that is not empty.
 */
#include "norvane/core/orientation/FibHeap.h"

#include <bit>
#include <utility>

namespace Norvane::Ko::detail {

void FibHeap::insert(const GraphEdge& edge)
{
    int node = static_cast<int>(nodes_.size());
    if (freeNodes_.empty()) {
        nodes_.push_back({edge});
    } else {
        node = freeNodes_.back();
        freeNodes_.pop_back();
        nodes_[node] = {edge};
    }
    merge(node, 0);
}

GraphEdge FibHeap::deleteMin()
{
    const int degree = lightestDegree();
    const int root = roots_[degree];
    degrees_ ^= 1U << degree;

    int children[32];
    // Collected before merging, because `merge` overwrites `previousSibling`. The last child has
    // one degree less than the root, and each sibling before it one less again.
    for (int child = nodes_[root].lastChild, d = degree - 1; d >= 0; --d) {
        children[d] = child;
        child = nodes_[child].previousSibling;
    }
    for (int d = 0; d < degree; ++d)
        merge(children[d], d);

    freeNodes_.push_back(root);
    return nodes_[root].edge;
}

int FibHeap::lightestDegree() const
{
    int lightest = std::bit_width(degrees_) - 1;
    for (int degree = lightest - 1; degree >= 0; --degree) {
        if ((degrees_ >> degree & 1U) != 0 &&
            nodes_[roots_[degree]].edge.weight < nodes_[roots_[lightest]].edge.weight)
        {
            lightest = degree;
        }
    }
    return lightest;
}

void FibHeap::merge(int tree, int degree)
{
    // Works like the carry in binary addition: with degrees 0 and 1 in use, a new node joins both
    // and leaves one tree of degree 2.
    while ((degrees_ >> degree & 1U) != 0) {
        int child = roots_[degree];
        degrees_ ^= 1U << degree;
        if (nodes_[child].edge.weight < nodes_[tree].edge.weight) std::swap(tree, child);
        nodes_[child].previousSibling = nodes_[tree].lastChild;
        nodes_[tree].lastChild = child;
        ++degree;
    }
    roots_[degree] = tree;
    degrees_ |= 1U << degree;
}

}  // namespace Norvane::Ko::detail
