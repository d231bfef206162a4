#pragma once

#include <cmath>

#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/offset/OffsetLoopGraph.h"

/// Where a curve bends more sharply than its offset can follow, the offset turns back at a cusp and forward
/// again at a second one. The pieces before and behind them cross, and close a loop like a swallow's tail.
class OffsetSwallowtail {
public:
    /// Without crossings yet. `cusps` is the stretch that runs backwards.
    OffsetSwallowtail(const OffsetOutline& outline, const RyGeInterval& cusps);

    const RyGeInterval& cusps() const { return cusps_; }
    /// How far from the cusps, in parameters, the two pieces and the stretch are hard to tell apart.
    double reach() const { return reach_; }

    /// Takes notice of a crossing of the pieces before and behind the cusps, and puts its codes right. False
    /// when it is one too many.
    bool noteCrossing(double onBefore, int& codeBefore, double onAfter, int& codeAfter);

    /// Cuts the loop off. `before` and `after` are the two pieces.
    void remove(OffsetLoopGraph& graph, const RyGeInterval& before, const RyGeInterval& after,
                const RyGeTol& tol) const;
    /// The same for cusps without pieces beside them, of which only the stretch is left.
    void removeStretch(OffsetLoopGraph& graph) const;

private:
    bool toTheLeft() const { return outline_->distance > 0.0; }
    bool turnsSharply() const;
    bool isClosed() const;
    bool addMissedCrossing(OffsetLoopGraph& graph, RyGeInterval before, RyGeInterval after,
                           const RyGeTol& tol) const;

    const OffsetOutline* outline_;
    RyGeInterval cusps_;
    double reach_;

    // The crossings of the two pieces that are nearest to the cusps, with the code of the piece.
    double onBefore_ = -HUGE_VAL, onAfter_ = HUGE_VAL;
    int codeBefore_ = IntersectionCode::noCommonPlane, codeAfter_ = IntersectionCode::noCommonPlane;
};
