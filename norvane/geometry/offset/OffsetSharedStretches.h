#pragma once

#include <vector>

#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/offset/OffsetLoopGraph.h"

/// The stretches that an outline runs along twice, as in a corridor that is twice as wide as the distance.
/// Each has two nodes of the graph at either end, one for each way.
class OffsetSharedStretches {
public:
    /// `toTheLeft` tells on which side of the original curve the outline runs.
    OffsetSharedStretches(OffsetLoopGraph& graph, bool toTheLeft, const RyGeTol& tol)
        : graph_(graph), toTheLeft_(toTheLeft), tol_(tol)
    {
    }

    bool isEmpty() const { return overlaps_.empty(); }
    void add(const OverlapRecord& overlap);
    /// Where a third way meets a shared stretch, its two nodes there are mates, too.
    void linkInnerNodes();

private:
    int crossingOver(int codeAtBegin, int codeAtEnd) const;

    OffsetLoopGraph& graph_;
    const bool toTheLeft_;
    const RyGeTol tol_;
    std::vector<OverlapRecord> overlaps_;
};
