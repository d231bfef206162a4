#pragma once

#include <memory>

#include "norvane/geometry/kernel/BoundRecord.h"
#include "norvane/geometry/kernel/DirectionCone.h"
#include "norvane/geometry/kernel/RyGeInterval.h"

/// A stretch of a sampled curve and what the search for intersections has found out about it. The tree grows
/// where the search splits a stretch, and keeps the work for the next search.
struct CurveSearchNode {
    RyGeInterval range;

    /// The run of nodes of the curve's `SampleList` that belongs to the range. `middle` is the one halfway.
    int first = SampleList::none;
    int last = SampleList::none;
    int middle = SampleList::none;

    /// Whether this is a row of stretches, each with samples of its own. Its halves are known from the start,
    /// and the samples at its `middle` don't tell how the curve runs.
    bool isRow = false;
    /// Whether the curve doesn't leave its place here, so that it can't meet itself.
    bool standsStill = false;

    /// Whether bound and cone are known.
    bool boundValid = false;
    BoundRecord bound;
    DirectionCone cone;
    /// Whether all tangents lie on one side, so that the curve never turns back.
    bool monotone = false;

    std::unique_ptr<CurveSearchNode> firstChild;
    std::unique_ptr<CurveSearchNode> secondChild;

    /// The halves of the range, made when they are asked for first. They need `middle`.
    CurveSearchNode& lowerHalf();
    CurveSearchNode& upperHalf();

    /// Maps the bounds and cones of the whole tree as `SampleList::transformAll` maps the samples.
    void transformAll(const DoubleMatrix& linear, const DoubleVector& offset);
};
