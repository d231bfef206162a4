#pragma once

#include <array>
#include <limits>
#include <map>
#include <vector>

#include "norvane/geometry/offset/OffsetOutline.h"

struct IntersectionRecord;

/// A place on the outline at which it meets itself, begins, ends or turns back.
///
/// The nodes divide the outline into spans. `keepAfter` of a node and `keepBefore` of the next one speak of
/// the same span: whether it belongs to the result.
struct OffsetLoopNode {
    double param = 0.0;
    RyGePoint3d point;

    bool keepAfter = true;
    bool keepBefore = true;
    int levelChange = 0;  // by how much the outline comes nearer to the outside here

    bool boundary = false;  // an end of the part of the outline that may stay
    // The part that may stay ends here, or begins. Only what lies beyond is dropped in the end, although the
    // node can lie in the removal itself.
    bool dropAfterMark = false;
    bool dropBeforeMark = false;

    OffsetLoopNode* prev = this;  // the neighbours on the way around the outline, which is closed
    OffsetLoopNode* next = this;
    OffsetLoopNode* ring = this;  // closed list of the nodes at the same point

    // A stretch that the outline runs along twice begins or ends here. The mate is the node at the same end
    // of it on the other way.
    OffsetLoopNode* mate = nullptr;
    bool overlapAfter = false;
    bool overlapBefore = false;
    bool isSecondMate = false;

    /// Which span of the chain that is being collected leaves from here.
    static constexpr int notInChain = std::numeric_limits<int>::max();
    int placeInChain = notInChain;

    /// The code of a joint at which a shared stretch begins or ends, and the node that it was received from.
    struct Junction {
        const OffsetLoopNode* partner = nullptr;
        int code = 0;
    };
    std::array<Junction, 2> junctions;

    /// Takes in that the outline meets itself here. `code` is the `IntersectionCode` of the way that this
    /// node is on; `toTheLeft` tells on which side of the original curve the outline runs.
    void applyCode(int code, bool toTheLeft, const OffsetLoopNode& partner);
    /// The code of a joint received from `partner`; that of an undecided contact when there is none.
    int junctionCodeFrom(const OffsetLoopNode& partner) const;

    bool isInRingOf(const OffsetLoopNode& other) const;
    /// Makes the nodes of two rings partners at one point.
    void joinRingOf(OffsetLoopNode& other);
    /// Whether the outline doesn't meet itself here.
    bool isFreeNode() const;
};

/// Whether a part of a curve comes nowhere nearer to the original one than the distance, told from up to
/// 1,000 places.
bool StaysAway(const RyGeImpCurve3d& curve, const RyGeInterval& range, const RyGeImpCurve3d& original,
               double distance);

/// Finds the spans of an outline that are left when its loops are cut off, and joins them.
///
/// The nodes are kept in OffsetLoopGraph.cpp and made in OffsetPieceIntersector.cpp, at cusps with
/// OffsetSwallowtail.cpp and where the outline runs along itself with OffsetSharedStretches.cpp.
/// OffsetLoopCollection.cpp drops the loops and collects the rest.
class OffsetLoopGraph {
public:
    /// The outline must outlive the graph.
    OffsetLoopGraph(const OffsetOutline& outline, const RyGeTol& tol);
    OffsetLoopGraph(const OffsetLoopGraph&) = delete;
    OffsetLoopGraph& operator=(const OffsetLoopGraph&) = delete;

    /// The spans that belong to the result, as new curves. This uses them up.
    std::vector<std::unique_ptr<RyGeImpCurve3d>> collectCurves();

    /// Whether `collectCurves` came to a span that leads nowhere.
    bool hasOpenChain() const { return hasOpenChain_; }
    /// Chooses the spans anew, by their distance from the original curve, for when a place at which the
    /// outline crosses itself was missed. False where that can't tell them apart: when the outline runs along
    /// a stretch twice or belongs to an open curve.
    bool keepSpansAwayFrom(const RyGeImpCurve3d& original);

    // Nodes, for the steps that make them.

    /// The first one is the start of the outline; `next` leads on to the end and then back to it.
    OffsetLoopNode& firstNode() { return nodes_.begin()->second; }
    template <class Visit>
    void forEachNodeWithin(const RyGeInterval& range, const Visit& visit)
    {
        const auto end = nodes_.upper_bound(range.upper + range.tolerance);
        for (auto node = nodes_.lower_bound(range.lower - range.tolerance); node != end; ++node)
            visit(node->second);
    }
    /// The node nearest to `t` if it can stand for the place there. Null if not, or if it is `excluded`.
    OffsetLoopNode* findNode(const RyGePoint3d& point, double t, const OffsetLoopNode* excluded = nullptr);
    OffsetLoopNode& findOrAddNode(const RyGePoint3d& point, double t,
                                  const OffsetLoopNode* excluded = nullptr);
    /// The node exactly at `t`.
    OffsetLoopNode& findOrAddNodeAt(double t);
    /// Adds a place at which the outline meets itself. Unless the spans beside it `maySurvive`, all are
    /// dropped.
    void addMeeting(const IntersectionRecord& record, bool maySurvive);
    /// Drops all spans between two parameters, and those that lead there.
    void dropStretch(const RyGeInterval& stretch);

private:
    /// A span in the direction in which it is followed.
    struct Span {
        OffsetLoopNode* from;
        OffsetLoopNode* to;
    };
    using Chain = std::vector<Span>;
    using Curves = std::vector<std::unique_ptr<RyGeImpCurve3d>>;

    OffsetLoopNode& nearestNode(double t);
    OffsetLoopNode& insertNode(const RyGePoint3d& point, double t);

    /// Makes the nodes where the outline meets itself, and marks what that means for the spans around them.
    void intersectPieces();

    void applyWindingCounts();
    void removeLoops();

    void traceChain(OffsetLoopNode& start, bool forward, Chain& chain, Curves& curves);
    static void appendSpan(Chain& chain, const Span& span);
    /// Takes the spans from index `from` on out of the chain.
    static Chain cutChain(Chain& chain, std::size_t from);
    std::unique_ptr<RyGeImpCurve3d> buildCurve(const Chain& chain) const;

    const OffsetOutline& outline_;
    RyGeTol tol_;
    RyGeInterval interval_;
    std::multimap<double, OffsetLoopNode> nodes_;  // by parameter
    bool hasSharedStretches_ = false;
    bool hasOpenChain_ = false;
};
