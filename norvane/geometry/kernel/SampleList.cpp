/*
 * Stores samples as rows of one flat array in the order of their insertion, and chains them in
 * their logical order by node indices. An insertion therefore renumbers no existing node.
 */
#include "norvane/geometry/kernel/SampleList.h"

void SampleList::reset(int dimension)
{
    dimension_ = dimension;
    tail_ = current_ = none;
    next_.clear();
    data_.clear();
}

void SampleList::insertAfterCurrent(std::span<const double> values)
{
    if (dimension_ == 0) dimension_ = static_cast<int>(values.size());
    const int node = count();
    if (node == 0) {
        constexpr int usualCount = 32;  // the first samples of a curve and one refinement
        next_.reserve(usualCount);
        data_.reserve(usualCount * rowSize());
    }
    // Without a current node the sample goes to the end. In an empty list `before` and `tail_` are
    // both `none`, so the first node becomes the tail as well.
    const int before = current_ == none ? tail_ : current_;
    next_.push_back(before == none ? none : next_[before]);
    if (before != none) next_[before] = node;
    if (before == tail_) tail_ = node;
    current_ = node;

    data_.insert(data_.end(), values.begin(), values.end());
    data_.resize(next_.size() * rowSize());
}

int SampleList::countNodes(int first, int last) const
{
    int nodes = 0;
    forEachNode(first, last, [&nodes](std::span<const double>) { ++nodes; });
    return nodes;
}

int SampleList::middleNode(int first, int last) const
{
    int middle = first;
    // The halving rounds down: five nodes give two steps, four give one.
    for (int steps = (countNodes(first, last) - 1) / 2; steps > 0; --steps)
        middle = next_[middle];
    return middle;
}

void SampleList::transformAll(const DoubleMatrix& linear, const DoubleVector& offset)
{
    const int oldSize = linear.cols(), newSize = linear.rows();
    std::vector<double> transformed;
    transformed.reserve(next_.size() * 2 * newSize);
    // Rows are rewritten in storage order, so the indices in `next_` still fit. The offset is
    // added to the point only, since a shift leaves derivatives unchanged.
    for (int i = 0; i < count(); ++i) {
        const double* values = node(i).data();
        const DoubleVector point = linear.timesVector(DoubleVector(values, oldSize)) + offset;
        const DoubleVector derivative = linear.timesVector(DoubleVector(values + oldSize, oldSize));
        transformed.insert(transformed.end(), point.begin(), point.end());
        transformed.insert(transformed.end(), derivative.begin(), derivative.end());
    }
    data_ = std::move(transformed);
    dimension_ = 2 * newSize;
}
