#pragma once

#include <vector>

#include "norvane/geometry/composite/CurveChain.h"
#include "norvane/geometry/curves/IntersectionRecordList.h"

namespace Norvane::Ko::detail {

/// A point at which a link of one chain meets a link of another one, or of the same.
struct ChainMeeting {
    int linkA, linkB;
    IntersectionRecord record;
    CurveChain::Joint onA = {}, onB = {};
    bool isRepeated = false;  // another one tells the same
};

/// A stretch that they share, in parameters of the chains.
struct ChainOverlap {
    int linkA, linkB;
    OverlapRecord overlap;
};

/// Two chains that were intersected link by link. They may be one and the same.
struct ChainPair {
    const CurveChain& a;
    const CurveChain& b;
    RyGeVector3d normal;  // zero without a common plane
    RyGeTol tol;

    bool isSelf() const { return &a == &b; }
};

/// Turns what the links share into what the chains share. Both lists come sorted by their links, and the
/// parameters of the meetings are those of the links.
///
/// At a joint every link that ends there has found the same meeting: one is kept, with the codes of the
/// chains. Joints at which a chain only meets its own next link go.
void MergeMeetingsAtJoints(const ChainPair& chains, const std::vector<ChainOverlap>& overlaps,
                           std::vector<ChainMeeting>& meetings);

}  // namespace Norvane::Ko::detail
