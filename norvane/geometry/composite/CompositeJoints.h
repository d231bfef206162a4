#pragma once

#include <optional>
#include <vector>

#include "norvane/geometry/composite/CurveChain.h"
#include "norvane/geometry/curves/IntersectionRecordList.h"

namespace Norvane::Ko::detail {

/// Within which meetings are one place: each curve finds one up to the tolerance beyond its end.
inline RyGeTol TolOfPlaces(RyGeTol tol)
{
    tol.pointTol *= 4.0;
    return tol;
}

/// Two chains that are intersected link by link. They may be one and the same.
struct ChainPair {
    const CurveChain& a;
    const CurveChain& b;
    RyGeVector3d normal;  // zero without a common plane
    RyGeTol tol;

    bool isSelf() const { return &a == &b; }
    RyGeTol samePlace() const { return TolOfPlaces(tol); }
};

/// A point at which a link of one chain meets a link of another one, or of the same.
struct ChainMeeting {
    int linkA, linkB;
    IntersectionRecord record;  // in parameters of the links
    CurveChain::Joint onA, onB;
    bool isRepeated = false;  // another one tells the same
};

/// A stretch that they share, in parameters of the chains.
struct ChainOverlap {
    int linkA, linkB;
    OverlapRecord overlap;
};

/// What two links have found, with the joints at which it lies. Nothing where a chain has only met its own
/// next link.
std::optional<ChainMeeting> MeetingOfChains(const ChainPair& chains, int linkA, int linkB,
                                            const IntersectionRecord& record);

/// At a joint every link that ends there has found the same meeting: keeps one of them, with the codes of the
/// chains as a whole. Both lists are sorted by their links.
void MergeMeetingsAtJoints(const ChainPair& chains, const std::vector<ChainOverlap>& overlaps,
                           std::vector<ChainMeeting>& meetings);

}  // namespace Norvane::Ko::detail
