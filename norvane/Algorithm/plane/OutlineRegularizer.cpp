/*
 * Makes a chain of loose pieces in two passes: the first drops the shorter of two that meet, the
 * second walks greedily from the longest piece to whichever free end is nearest. The walk knows
 * pieces by their ends, numbered 2k for the start and 2k + 1 for the end of piece k. Each step
 * uses up at least one end, so the walk is bound to stop. A joint either extends the chain, leaves
 * it untouched because it would cross it, or ends the walk as impossible. On the way back to the
 * start, the joint changes the first piece instead of adding another.
 */
#include "norvane/Algorithm/plane/OutlineRegularizer.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <optional>

#include "norvane/core/numeric/PieceEnds.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/lines/LinearEntityPairs.h"

namespace Norvane::Ko::detail {

namespace {

using Segments = std::vector<RyGeSegment2d>;

bool Meet(const RyGeSegment2d& a, const RyGeSegment2d& b)
{
    RyGePoint3d shared;
    return RyGeLinearEntIntersect(a, b, shared);
}

RyGeVector2d DirectionOf(const RyGeSegment2d& segment)
{
    RyGeVector2d direction = segment.endPoint() - segment.startPoint();
    return direction.normalizeInPlace();
}

/// The point nearest to `p` on the line that carries the segment.
RyGePoint2d FootOnLine(const RyGeSegment2d& segment, const RyGePoint2d& p)
{
    // The product is signed and has no limits, so the foot may lie past the ends: for a segment
    // from (0, 0) to (1, 0) and p = (5, 3) it is (5, 0).
    const RyGeVector2d direction = DirectionOf(segment);
    return segment.startPoint() + (p - segment.startPoint()).dotProduct(direction) * direction;
}

std::optional<RyGePoint2d> CrossingOfLines(const RyGeSegment2d& a, const RyGeSegment2d& b)
{
    RyGePoint3d crossing;
    // The carriers have no ends, so lines can cross far from both segments. Parallel ones give no
    // point.
    if (!RyGeLinearEntIntersect(a.carrier(), b.carrier(), crossing)) return std::nullopt;
    return RyGePoint2d{crossing.x, crossing.y};
}

/// The segment turned about its middle until it lies along a unit direction, and shortened to its extent in
/// that direction.
RyGeSegment2d TurnedAlong(const RyGeSegment2d& segment, const RyGeVector2d& direction)
{
    const RyGeVector2d half = 0.5 * (segment.endPoint() - segment.startPoint());
    const RyGePoint2d middle = segment.startPoint() + half;
    // The sign of `direction` cancels out, so the segment keeps its sense. From (0, 0) to (8, 6)
    // along (1, 0), half is (4, 3) and turned is (4, 0), which gives (0, 3) to (8, 3).
    const RyGeVector2d turned = half.dotProduct(direction) * direction;
    return {middle - turned, middle + turned};
}

/// Drops the shorter one of any two that cross or touch. False when cancelled.
bool RemoveCrossingSegments(Segments& segments, Progress& progress)
{
    ProgressTicker ticker(progress, segments.size());
    std::vector<double> lengths(segments.size());
    std::ranges::transform(segments, lengths.begin(), RyGeCurveLength);
    std::vector<char> isRemoved(segments.size());
    for (std::size_t i = 0; i < segments.size(); ++i) {
        if (ticker.tick(i)) return false;
        // A piece dropped in an earlier round takes no others with it.
        if (isRemoved[i] != 0) continue;
        for (std::size_t j = i + 1; j < segments.size(); ++j) {
            // Of two equally long pieces the later one goes. The first of the longest pieces
            // therefore stays, and the walk has something to start with.
            if (isRemoved[j] == 0 && Meet(segments[i], segments[j]))
                isRemoved[lengths[j] > lengths[i] ? i : j] = 1;
        }
    }
    Segments kept;
    for (std::size_t i = 0; i < segments.size(); ++i) {
        if (isRemoved[i] == 0) kept.push_back(segments[i]);
    }
    segments = std::move(kept);
    return true;
}

/// Walks from piece to piece and joins them to a chain, each piece of which runs along the walk.
class OutlineWalk {
public:
    // Keeps a reference to `pieces`, which must outlive the walk. With a spacing of 0.05, a bridge
    // is due from 0.2 on and a corner may lie less than 0.5 away.
    OutlineWalk(const Segments& pieces, double spacing, double angleDegrees)
        : pieces_(pieces),
          bridgeDistance_(4.0 * spacing),
          cornerReach_(10.0 * spacing),
          angleTolerance_(angleDegrees * std::numbers::pi / 180.0),
          isUsed_(2 * pieces.size())
    {
    }

    // Needs at least one piece. A single one makes a chain by itself, since no other piece has a
    // free end.
    ErrorCode run(Progress& progress)
    {
        ProgressTicker ticker(progress, pieces_.size());
        const auto longest = std::ranges::max_element(pieces_, {}, RyGeCurveLength);
        const PieceEnd start = 2 * static_cast<std::size_t>(longest - pieces_.begin());
        chain_ = {*longest};
        // The start isn't marked as used: the walk closes by finding it free.
        PieceEnd exit = OtherEnd(start);
        for (std::size_t step = 0;; ++step) {
            if (ticker.tick(step)) return ErrorCode::Cancelled;
            const std::optional<PieceEnd> entry = nearestFreeEnd(exit);
            if (!entry) return ErrorCode::Success;
            isUsed_[exit] = isUsed_[*entry] = 1;
            closes_ = *entry == start;
            // `join` gets a copy even of the first piece, so that it stays valid while the chain
            // grows or that piece is changed.
            switch (join(closes_ ? chain_.front() : pieceFrom(*entry))) {
                case Joint::impossible:
                    return ErrorCode::Failed;
                case Joint::made:
                    exit = OtherEnd(*entry);
                    break;
                case Joint::crossesChain:
                    // With both ends used the piece is left out. `exit` stays, and the next step
                    // looks for another piece from the same end of the chain.
                    isUsed_[OtherEnd(*entry)] = 1;
                    break;
            }
            // This also holds when the closing joint would cross the chain, which then stays open.
            if (closes_) return ErrorCode::Success;
        }
    }

    Segments takeChain() { return std::move(chain_); }

private:
    enum class Joint { made, crossesChain, impossible };

    RyGePoint2d pointOf(PieceEnd end) const
    {
        const RyGeSegment2d& piece = pieces_[PieceOf(end)];
        return end % 2 == 0 ? piece.startPoint() : piece.endPoint();
    }
    RyGeSegment2d pieceFrom(PieceEnd end) const { return {pointOf(end), pointOf(OtherEnd(end))}; }

    /// The free end of another piece that is nearest to the end of the chain.
    std::optional<PieceEnd> nearestFreeEnd(PieceEnd exit) const
    {
        // Joints move the end of the chain, so the search starts from there and not from where the
        // piece ended at first.
        const RyGePoint2d here = chain_.back().endPoint();
        std::optional<PieceEnd> nearest;
        double smallest = std::numeric_limits<double>::infinity();
        for (PieceEnd end = 0; end < isUsed_.size(); ++end) {
            const double distance = pointOf(end).distanceTo(here);
            // The exit itself is still free here and would often be the nearest, so its piece is
            // passed over. In the first step this also keeps the walk from closing at once.
            if (isUsed_[end] != 0 || PieceOf(end) == PieceOf(exit) || distance >= smallest) continue;
            smallest = distance;
            nearest = end;
        }
        return nearest;
    }

    /// Goes on with `next`, which is entered at its start.
    Joint join(const RyGeSegment2d& next)
    {
        const RyGeVector2d along = DirectionOf(chain_.back()), across = {-along.y, along.x};
        // Without its sign the cosine gives the angle between lines, from 0 to 90 degrees: pieces
        // 175 degrees apart count as 5. Rounding can lift it just above 1, where acos has no
        // value.
        const double cosine = std::abs(along.dotProduct(DirectionOf(next)));
        const double angle = std::acos(std::min(cosine, 1.0));
        if (angle <= angleTolerance_) return joinParallel(next, along);
        const std::optional<RyGePoint2d> corner = CrossingOfLines(chain_.back(), next);
        // With a tolerance of 10 degrees this takes angles from 80 degrees up, and the corner at
        // any distance. Between 10 and 80 degrees `next` keeps its direction, and the corner must
        // be near both ends.
        if (std::numbers::pi / 2.0 - angle <= angleTolerance_)
            return corner ? joinInCorner(TurnedAlong(next, across), *corner) : Joint::impossible;
        if (corner && corner->distanceTo(chain_.back().endPoint()) < cornerReach_ &&
            corner->distanceTo(next.startPoint()) < cornerReach_)
            return joinInCorner(next, *corner);
        return joinOverBridge(next);
    }

    Joint joinParallel(const RyGeSegment2d& next, const RyGeVector2d& along)
    {
        const RyGePoint2d here = chain_.back().endPoint();
        const RyGeSegment2d parallel = TurnedAlong(next, along);
        // Say the chain ends in (10, 0) along x, the spacing is 0.1 and `next` runs from x = 12 to
        // 20. At y = 0.3, below 0.4, the chain goes straight on to (20, 0.3). At y = 2 the piece
        // becomes (10, 2) to (20, 2), with an upright bridge from (10, 0).
        if (here.distanceTo(FootOnLine(next, here)) < bridgeDistance_)
            return append({here, parallel.endPoint()});
        // Its start has moved, so it may now meet pieces that it was clear of before.
        const RyGeSegment2d shifted = {FootOnLine(parallel, here), parallel.endPoint()};
        // The first piece, with which the walk closes, touches the second one.
        return meetsChain(shifted, closes_ ? 2 : 0) ? Joint::crossesChain : joinOverBridge(shifted);
    }

    Joint joinInCorner(const RyGeSegment2d& next, const RyGePoint2d& corner)
    {
        chain_.back().set(chain_.back().startPoint(), corner);
        return append({corner, next.endPoint()});
    }

    Joint joinOverBridge(const RyGeSegment2d& next)
    {
        const RyGeSegment2d bridge = {chain_.back().endPoint(), next.startPoint()};
        // On closing, the bridge ends at the first piece and may touch it. The test comes before
        // the chain changes, so a refused piece leaves no trace.
        if (meetsChain(bridge, closes_ ? 1 : 0)) return Joint::crossesChain;
        chain_.push_back(bridge);
        return append(next);
    }

    Joint append(const RyGeSegment2d& next)
    {
        if (closes_) {
            // Only the start moves: the end is already joined to the second piece.
            chain_.front().set(next.startPoint(), chain_.front().endPoint());
        } else {
            chain_.push_back(next);
        }
        return Joint::made;
    }

    /// Whether a segment meets a piece of the chain between the first `skipped` ones and the last one, which
    /// may touch it.
    bool meetsChain(const RyGeSegment2d& segment, std::size_t skipped) const
    {
        for (std::size_t i = skipped; i + 1 < chain_.size(); ++i) {
            if (Meet(segment, chain_[i])) return true;
        }
        return false;
    }

    const Segments& pieces_;
    double bridgeDistance_, cornerReach_, angleTolerance_;
    std::vector<char> isUsed_;
    Segments chain_;
    // Set by `run` before each joint, and read by those that test or extend the chain.
    bool closes_ = false;
};

}  // namespace

ErrorCode RegularizeOutline(std::vector<RyGeSegment2d>& outline, double spacing, double angleTolerance,
                            Progress& progress)
{
    if (outline.empty()) return ErrorCode::InvalidInput;
    Progress stage(progress, 0.2);
    Segments pieces = outline;
    if (!RemoveCrossingSegments(pieces, stage)) return ErrorCode::Cancelled;
    progress.createSubProgress(0.8, stage);
    // Works on the copy, so the walk can fail without harm to the outline.
    OutlineWalk walk(pieces, spacing, angleTolerance);
    const ErrorCode result = walk.run(stage);
    if (result == ErrorCode::Success) outline = walk.takeChain();
    return result;
}

}  // namespace Norvane::Ko::detail
