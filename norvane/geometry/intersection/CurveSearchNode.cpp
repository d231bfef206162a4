/*
 * Grows a tree of curve stretches on demand and maps the bounds already found to new coordinates.
 */
#include "norvane/geometry/intersection/CurveSearchNode.h"

namespace {

CurveSearchNode& ChildOver(std::unique_ptr<CurveSearchNode>& child, double lower, double upper, int first,
                           int last)
{
    // A half made earlier keeps its range and findings; the arguments then count for nothing.
    if (!child) {
        child = std::make_unique<CurveSearchNode>();
        child->range = RyGeInterval(lower, upper);
        child->first = first;
        child->last = last;
    }
    return *child;
}

}  // namespace

CurveSearchNode& CurveSearchNode::lowerHalf()
{
    return ChildOver(firstChild, range.lower, (range.lower + range.upper) * 0.5, first, middle);
}

CurveSearchNode& CurveSearchNode::upperHalf()
{
    return ChildOver(secondChild, (range.lower + range.upper) * 0.5, range.upper, middle, last);
}

void CurveSearchNode::transformAll(const DoubleMatrix& linear, const DoubleVector& offset)
{
    if (boundValid) {
        bound.transformBy(linear);
        bound.lower += offset;
        bound.upper += offset;
        // The cone comes first, so that it is mapped even if `monotone` is already false.
        monotone = !cone.transform(linear).isEmpty() && monotone;
    }
    // Not tied to `boundValid`: a row can lack a bound while one half has its own.
    for (CurveSearchNode* child : {firstChild.get(), secondChild.get()}) {
        if (child) child->transformAll(linear, offset);
    }
}
