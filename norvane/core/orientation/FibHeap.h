#pragma once

#include <cstdint>
#include <vector>

#include "norvane/core/orientation/GraphEdge.h"

namespace Norvane::Ko::detail {

/// Edges, the lightest first.
///
/// The edges form trees in which no edge is lighter than its parent. Two trees of equal degree are joined at
/// once, so that there is at most one of each degree d, with 2^d edges.
class FibHeap {
public:
    bool isEmpty() const { return degrees_ == 0; }
    void insert(const GraphEdge& edge);
    /// Takes out the lightest edge. The heap must not be empty.
    GraphEdge deleteMin();

private:
    /// The children of an edge have the degrees 0, 1, 2 and so on. They are linked from the last to the
    /// first.
    struct Node {
        GraphEdge edge;
        int lastChild = 0;
        int previousSibling = 0;
    };

    int lightestDegree() const;
    void merge(int tree, int degree);

    std::vector<Node> nodes_;
    std::vector<int> freeNodes_;
    /// The tree of each degree whose bit is set in `degrees_`.
    int roots_[32] = {};
    std::uint32_t degrees_ = 0;
};

}  // namespace Norvane::Ko::detail
