#include <algorithm>

#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/intersection/CurveIntersection.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/offset/OffsetSharedStretches.h"
#include "norvane/geometry/offset/OffsetSwallowtail.h"

using namespace Norvane::Ko::detail;

namespace {

/// A part of the outline and the box around it.
struct Piece {
    RyGeInterval range;
    RyGePoint3d min, max;
    /// The outline for that part alone, so that nobody looks at the rest. Null for a composite curve, which
    /// finds its parts itself.
    std::shared_ptr<const RyGeImpCurve3d> curve;
    int cuspsAtEnd = -1;  // the index of their pair
};

bool MayMeet(const Piece& a, const Piece& b)
{
    return a.min.x <= b.max.x && b.min.x <= a.max.x && a.min.y <= b.max.y && b.min.y <= a.max.y &&
           a.min.z <= b.max.z && b.min.z <= a.max.z;
}

/// Moves apart the parts of two neighbouring pieces, which would otherwise meet at their joint.
void PullApart(RyGeInterval& before, RyGeInterval& behind)
{
    constexpr double gap = 0.001;  // of each
    before.upper -= gap * (before.upper - before.lower);
    behind.lower += gap * (behind.upper - behind.lower);
}

/// A swallowtail, and the pieces that end and begin at its cusps.
struct CuspPair {
    OffsetSwallowtail swallowtail;
    Piece stretch;
    int before = none;
    int after = none;

    static constexpr int none = -1;
};

class PieceIntersector {
public:
    PieceIntersector(OffsetLoopGraph& graph, const OffsetOutline& outline, const RyGeTol& tol)
        : graph_(graph),
          outline_(outline),
          curve_(*outline.curve),
          interval_(curve_.getInterval()),
          tol_(tol),
          sharedStretches_(graph, outline.distance > 0.0, tol)
    {
        if (curve_.isKindOf(EntityKind::compositeCurve, false))
            composite_ = static_cast<const RyGeImpCompositeCurve3d*>(&curve_);
    }

    /// Whether the outline runs along a stretch twice.
    bool run()
    {
        makePieces();
        meetPieces();
        meetCuspStretches();
        sharedStretches_.linkInnerNodes();
        if (outline_.removal) markEndsOfRemoval();
        for (int k = 0; k < keptCusps_; ++k)
            removeSwallowtail(cusps_[k]);
        if (composite_ != nullptr) removeLoopArcs();
        return !sharedStretches_.isEmpty();
    }

private:
    Piece pieceOver(double from, double to) const
    {
        Piece piece = {{from, to}, {}, {}, nullptr};
        const RyGeImpCurve3d* curve = &curve_;
        if (composite_ == nullptr) {
            std::unique_ptr<RyGeImpCurve3d> part = CopyOf<RyGeImpCurve3d>(curve_);
            part->setInterval(piece.range);
            piece.curve = std::move(part);
            curve = piece.curve.get();
        }
        RyGeBoundBlockGetMinMax(curve->boundBlockOverInterval(piece.range, false), piece.min, piece.max);
        return piece;
    }

    /// Whether there is something of the outline between two of its parameters: a cusp can lie at its start
    /// or end.
    bool isPiece(double from, double to) const
    {
        constexpr double shortest = 0.001;  // of the outline
        return to - from > shortest * (interval_.upper - interval_.lower) ||
               !curve_.evalPoint(from).isEqualTo(curve_.evalPoint(to));
    }

    void makePieces()
    {
        double from = interval_.lower;
        for (const RyGeInterval& backward : outline_.backward) {
            CuspPair pair = {{outline_, backward}, pieceOver(backward.lower, backward.upper)};
            if (!cusps_.empty() || isPiece(from, backward.lower)) {
                pair.before = static_cast<int>(pieces_.size());
                if (!cusps_.empty()) cusps_.back().after = pair.before;
                pieces_.push_back(pieceOver(from, backward.lower));
            }
            cusps_.push_back(pair);
            from = backward.upper;
        }
        keptCusps_ =
            static_cast<int>(std::ranges::count_if(outline_.backward, [this](const RyGeInterval& backward) {
                return !outline_.removal || backward.upper <= outline_.removal->lower;
            }));
        const int last = static_cast<int>(pieces_.size());
        if (cusps_.empty() || isPiece(from, interval_.upper)) {
            pieces_.push_back(pieceOver(from, interval_.upper));
            if (!cusps_.empty()) cusps_.back().after = last;
        }
        // What ends at the seam goes on behind it.
        if (cusps_.empty() || pieces_.empty()) return;
        if (cusps_.front().before == CuspPair::none)
            cusps_.front().before = static_cast<int>(pieces_.size()) - 1;
        if (cusps_.back().after == CuspPair::none) cusps_.back().after = 0;
        for (std::size_t k = 0; k < cusps_.size(); ++k)
            pieces_[cusps_[k].before].cuspsAtEnd = static_cast<int>(k);
    }

    /// Fills `meetings_` with what two pieces have in common, each within a part of its range.
    void intersect(const Piece& a, const RyGeInterval& onA, const Piece& b, const RyGeInterval& onB)
    {
        meetings_.clear();
        if (composite_ != nullptr) {
            curve_.getSelfIntersections(onA, onB, outline_.normal, meetings_, tol_);
        } else if (curve_.isKindOf(EntityKind::offsetCurve, false)) {
            // Arcs don't meet themselves.
            if (RyGeIntervalEquals(onA, onB))
                FindOffsetSelfIntersections(*a.curve, onA, outline_.normal, meetings_, tol_);
            else
                IntersectCurvesGeneric(*a.curve, onA, *b.curve, onB, outline_.normal, meetings_, tol_);
        }
    }
    void intersect(const Piece& a, const Piece& b) { intersect(a, a.range, b, b.range); }

    void meetPieces()
    {
        const int count = static_cast<int>(pieces_.size());
        for (int i = 0; i < count; ++i) {
            for (int j = i; j < count; ++j) {
                if (!MayMeet(pieces_[i], pieces_[j])) continue;
                intersect(pieces_[i], pieces_[j]);
                for (int k = 0; k < meetings_.recordCount(); ++k) {
                    IntersectionRecord record = meetings_.getRecord(k);
                    if (isSeam(record)) continue;
                    auto& [point, onI, onJ, codeI, codeJ, tolerance] = record;
                    if (noteAtCusps(i, onI, codeI, j, onJ, codeJ) &&
                        noteAtCusps(j, onJ, codeJ, i, onI, codeI))
                        graph_.addMeeting(record, true);
                }
                for (int k = 0; k < meetings_.overlapCount(); ++k)
                    sharedStretches_.add(meetings_.getOverlap(k));
            }
        }
    }

    /// The joint of a smooth outline's end with its start. A contact there is found a little off it.
    bool isSeam(const IntersectionRecord& record) const
    {
        if (composite_ != nullptr) return false;  // it knows its joints
        const double nearEnd = 1e-6 * (interval_.upper - interval_.lower);
        const auto [first, last] = std::minmax(record.paramThis, record.paramOther);
        return first - interval_.lower < nearEnd && interval_.upper - last < nearEnd;
    }

    /// Tells the swallowtail between two pieces, if there is one, where they cross. False when it is one
    /// crossing too many.
    bool noteAtCusps(int before, double onBefore, int& codeBefore, int after, double onAfter, int& codeAfter)
    {
        const int k = pieces_[before].cuspsAtEnd;
        return k == CuspPair::none || cusps_[k].after != after ||
               cusps_[k].swallowtail.noteCrossing(onBefore, codeBefore, onAfter, codeAfter);
    }

    /// Where something crosses a stretch that runs backwards, nothing stays.
    void meetCuspStretches()
    {
        const auto meet = [this](const Piece& a, const RyGeInterval& onA, const Piece& b,
                                 const RyGeInterval& onB, const auto& isJoint) {
            intersect(a, onA, b, onB);
            for (int k = 0; k < meetings_.recordCount(); ++k) {
                const IntersectionRecord record = meetings_.getRecord(k);
                if (!isJoint(record.paramOther)) graph_.addMeeting(record, false);
            }
        };
        for (int k = 0; k < keptCusps_; ++k) {
            const CuspPair& pair = cusps_[k];
            const double near = pair.swallowtail.reach();
            for (int p = 0; p < static_cast<int>(pieces_.size()); ++p) {
                if (!MayMeet(pair.stretch, pieces_[p])) continue;
                RyGeInterval onStretch = pair.stretch.range, onPiece = pieces_[p].range;
                if (pair.after == p) PullApart(onStretch, onPiece);
                if (pair.before == p) PullApart(onPiece, onStretch);
                meet(pair.stretch, onStretch, pieces_[p], onPiece, [&](double t) {
                    return (pair.after == p && t - pieces_[p].range.lower < near) ||
                           (pair.before == p && pieces_[p].range.upper - t < near);
                });
            }
            for (int m = k + 1; m < keptCusps_; ++m) {
                if (!MayMeet(pair.stretch, cusps_[m].stretch)) continue;
                RyGeInterval first = pair.stretch.range, second = cusps_[m].stretch.range;
                const bool meetAtSeam =
                    !isPiece(interval_.lower, first.lower) && !isPiece(second.upper, interval_.upper);
                if (meetAtSeam) PullApart(second, first);
                meet(pair.stretch, first, cusps_[m].stretch, second, [](double) { return false; });
            }
        }
    }

    /// The part that may stay ends where the removal begins, or at the cusp before when it runs backwards to
    /// there; and it begins at the start of the outline, or at the first cusp.
    void markEndsOfRemoval()
    {
        const double lower = outline_.removal->lower;
        const RyGePoint3d end = curve_.evalPoint(lower), start = curve_.evalPoint(outline_.removal->upper);
        const RyGeInterval* lastCusps = keptCusps_ > 0 ? &cusps_[keptCusps_ - 1].stretch.range : nullptr;
        const bool endsBackwards =
            lastCusps != nullptr && end.isEqualTo(curve_.evalPoint(lastCusps->upper), tol_);
        const double last = endsBackwards ? lastCusps->lower : lower;
        OffsetLoopNode& lastNode = graph_.findOrAddNode(curve_.evalPoint(last), last);
        lastNode.dropAfterMark |= lastNode.keepBefore;
        lastNode.boundary = true;

        if (keptCusps_ == 0) return;
        const RyGeInterval& firstCusps = cusps_.front().stretch.range;
        if (!start.isEqualTo(curve_.evalPoint(firstCusps.lower), tol_)) return;
        OffsetLoopNode& firstNode =
            graph_.findOrAddNode(curve_.evalPoint(firstCusps.upper), firstCusps.upper);
        firstNode.dropBeforeMark |= firstNode.keepAfter;
        firstNode.boundary = true;
    }

    void removeSwallowtail(const CuspPair& pair)
    {
        if (pair.before == CuspPair::none)
            pair.swallowtail.removeStretch(graph_);
        else
            pair.swallowtail.remove(graph_, pieces_[pair.before].range, pieces_[pair.after].range, tol_);
    }

    /// The arcs that the offset has put between pieces that cross belong to loops.
    void removeLoopArcs()
    {
        for (int i = 0; i < composite_->componentCount(); ++i) {
            if (composite_->markAt(i) == ComponentMark::loopArc)
                graph_.dropStretch({composite_->breakAt(i), composite_->breakAt(i + 1)});
        }
    }

    OffsetLoopGraph& graph_;
    const OffsetOutline& outline_;
    const RyGeImpCurve3d& curve_;
    const RyGeImpCompositeCurve3d* composite_ = nullptr;
    const RyGeInterval interval_;
    const RyGeTol tol_;

    std::vector<Piece> pieces_;
    std::vector<CuspPair> cusps_;
    int keptCusps_ = 0;  // those that lie before the removal
    IntersectionRecordList meetings_;
    OffsetSharedStretches sharedStretches_;
};

}  // namespace

void OffsetLoopGraph::intersectPieces()
{
    hasSharedStretches_ = PieceIntersector(*this, outline_, tol_).run();
}
