#pragma once

#include <span>
#include <vector>

#include "norvane/geometry/numeric/DoubleMatrix.h"

/// Samples of a curve in the order of their parameters. Each node is a row of `dimension` doubles; the
/// samples of the intersection code hold a point followed by the first derivative there.
///
/// New samples come between old ones and every node keeps its index, so the order is that of the links, from
/// node 0 on.
class SampleList {
public:
    /// The index that ends the list.
    static constexpr int none = -1;

    explicit SampleList(int dimension = 0) : dimension_(dimension) {}

    /// Removes all nodes.
    void reset(int dimension);

    int dimension() const { return dimension_; }
    int count() const { return static_cast<int>(next_.size()); }
    int next(int node) const { return next_[node]; }
    /// The last node in list order.
    int tail() const { return tail_; }
    std::span<const double> node(int i) const { return {data_.data() + i * rowSize(), rowSize()}; }

    /// The node behind which the next one comes.
    int current() const { return current_; }
    void setCurrent(int node) { current_ = node; }

    /// Inserts a node, which becomes the current one. The first node of a list without dimension sets it.
    void insertAfterCurrent(std::span<const double> values);

    /// Calls `visit` with the values of each node from `first` to `last`, both included.
    template <class Visitor>
    void forEachNode(int first, int last, Visitor visit) const
    {
        const int end = last == none ? none : next_[last];
        for (int i = first; i != end && i != none; i = next_[i])
            visit(node(i));
    }

    /// How many nodes there are from `first` to `last`, both included.
    int countNodes(int first, int last) const;
    /// The node halfway from `first` to `last`, the earlier one when there are two.
    int middleNode(int first, int last) const;

    /// Maps every point p to `linear` p + `offset` and every derivative d to `linear` d.
    void transformAll(const DoubleMatrix& linear, const DoubleVector& offset);

private:
    std::size_t rowSize() const { return static_cast<std::size_t>(dimension_); }

    int dimension_;
    int tail_ = none;
    int current_ = none;
    std::vector<int> next_;
    std::vector<double> data_;
};
