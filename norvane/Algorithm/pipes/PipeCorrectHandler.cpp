/*
 * Turns measured pieces of pipe into runs whose pieces meet at corners or elbows. Piece k owns the
 * ends 2k and 2k + 1, and `next_`, `reaches_` and `hasElbow_` hold one entry per end. The
 * constructors fill these lists. `Correct` then adjusts the diameters, links ends through `next_`
 * and hands a rule for bend radii to `correctJoints`, which aligns the axes and moves the ends.
 * `ConstructPipeLine` only follows the links and writes what it finds, so it gives a corrected
 * pipe only after `Correct`.
 */
#include "norvane/Algorithm/pipes/PipeCorrectHandler.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/Algorithm/pipes/PipeElements.h"
#include "norvane/Algorithm/pipes/PipeSizes.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/LinesInSpace.h"

using namespace Norvane::Ko;
using namespace Norvane::Ko::detail;

namespace {

/// The pieces of pipe among fitted surfaces.
Pipe PipeOfShapes(const std::vector<Primitive*>& shapes)
{
    Pipe pipe;
    for (const Primitive* shape : shapes) {
        if (const auto* cylinder = dynamic_cast<const CylinderPrimitive*>(shape))
            AppendPipeElement(pipe.elements, cylinder->shape);
        else if (const auto* torus = dynamic_cast<const TorusPrimitive*>(shape))
            AppendPipeElement(pipe.elements, torus->shape);
    }
    return pipe;
}

// Needs at least one end: for an empty list the answer would be 0, which names no end. `addElbows`
// returns early for that reason.
std::size_t NearestEnd(const std::vector<PipeEnd>& ends, const RyGePoint3d& p)
{
    return std::ranges::min_element(ends, {},
                                    [&](const PipeEnd& end) { return (end.position - p).lengthSquared(); }) -
           ends.begin();
}

/// The tangent of half the angle with this cosine: distance of an elbow's ends from the corner by its radius.
double TangentOfHalf(double turn)
{
    // 1 for a right angle (cosine 0), about 0.414 for 45 degrees, and infinite for a half turn
    // (cosine -1).
    return std::sqrt((1.0 - turn) / (1.0 + turn));
}

/// Whether the piece with this end passes into the elbow, wherever both were measured to end.
bool RunsAlong(const PipeElement& elbow, const PipeEnd& end)
{
    const RyGePoint3d centre = ToRyGePoint3d(elbow.point);
    RyGePoint3d nearest;
    const double distance = ProjectPointOnLine(centre, end.position, end.outward, nearest);
    // The axis counts as an endless line. With a bend radius of 0.3 and a tube radius of 0.05 it
    // has to pass the centre at a distance between 0.25 and 0.35, and less than 0.05 above or
    // below the plane of the bend.
    return std::abs(distance - elbow.bendRadius) < elbow.radius &&
           std::abs((nearest - centre).dotProduct(ToRyGeVector3d(elbow.vector))) < elbow.radius;
}

}  // namespace

PipeCorrectHandler::PipeCorrectHandler(const Pipe& pipe)
{
    for (const PipeElement& piece : pipe.elements) {
        if (piece.kind != PipeElement::straight) continue;
        const RyGePoint3d start = ToRyGePoint3d(piece.point);
        // `vector` holds the end point as seen from the origin, not the way from the start. A
        // piece with point (1, 0, 0) and vector (3, 0, 0) is 2 long and has its middle at (2, 0,
        // 0).
        const RyGeVector3d whole = ToRyGeVector3d(piece.vector) - start.asVector();
        addPiece({start + 0.5 * whole, whole.normalized(), 0.5 * whole.length()}, 2.0 * piece.radius);
    }
}

PipeCorrectHandler::PipeCorrectHandler(std::vector<Primitive*>& shapes)
    : PipeCorrectHandler(PipeOfShapes(shapes))
{
    shapes_ = &shapes;
}

void PipeCorrectHandler::addPiece(const PipeAxis& axis, double diameter)
{
    axes_.push_back(axis);
    diameters_.push_back(diameter);
    // Two entries per end list and one per piece list keep the numbering of ends valid, so pieces
    // may only be added here.
    next_.insert(next_.end(), 2, noEnd);
    reaches_.insert(reaches_.end(), 2, axis.halfLength);
    hasElbow_.insert(hasElbow_.end(), 2, false);
}

// A snapshot: the positions don't follow later changes of `reaches_`, `axes_` or `diameters_`. The
// even end of a piece lies against its direction, the odd one along it.
std::vector<PipeEnd> PipeCorrectHandler::ends() const
{
    std::vector<PipeEnd> result;
    result.reserve(next_.size());
    for (std::size_t end = 0; end < next_.size(); ++end) {
        const PipeAxis& axis = axes_[PieceOf(end)];
        const RyGeVector3d outward = end % 2 == 0 ? -axis.direction : axis.direction;
        result.push_back({axis.middle + reaches_[end] * outward, outward, diameters_[PieceOf(end)] / 2.0});
    }
    return result;
}

bool PipeCorrectHandler::SetSequentPredecessor()
{
    std::ranges::fill(next_, noEnd);
    const std::vector<PipeEnd> ends = this->ends();
    const auto gap = [&](std::size_t a, std::size_t b) {
        return ends[a].position.distanceTo(ends[b].position);
    };
    // Each piece is entered at the end that is nearer to the piece before, and left at the other one.
    for (std::size_t start = 2, exit = 1; start < ends.size(); start += 2) {
        // The first piece has none before it, so the second one decides which end it is left by.
        // Say it runs from x = 0 to 1 and the second from 3 to 1.1: end 1 is nearest, stays the
        // exit and is linked with end 3, and the pipe goes on from end 2.
        if (start == 2 && std::min(gap(0, 2), gap(0, 3)) < std::min(gap(1, 2), gap(1, 3))) exit = 0;
        const std::size_t entry = gap(exit, start) <= gap(exit, start + 1) ? start : start + 1;
        next_[exit] = entry;
        next_[entry] = exit;
        exit = OtherEnd(entry);
    }
    return true;
}

void PipeCorrectHandler::correctJoints(const BendRadius& bendRadius)
{
    std::vector<PipeJoint> joints = FindJoints(ends(), next_);
    // Without a bend radius a half turn is neither aligned nor moved. Its link in `next_` stays,
    // so the run still goes on there, but without an elbow.
    std::erase_if(joints, [&](const PipeJoint& joint) {
        return joint.kind == JointKind::HalfTurn && bendRadius(joint.first, -1.0) == 0.0;
    });
    // Has to come before the corners are sought, since these are computed from the aligned axes.
    AlignPieces(axes_, joints);
    std::vector<double> tangents = endAtCorners(joints, bendRadius);
    makeRoomForElbows(tangents);
    for (std::size_t end = 0; end < next_.size(); ++end) {
        reaches_[end] -= tangents[end];
        hasElbow_[end] = tangents[end] > 0.0;
    }
    // Both ends of a half turn are in line and so have a tangent of 0, which the loop above takes
    // for no elbow.
    for (const PipeJoint& joint : joints) {
        if (joint.kind == JointKind::HalfTurn) hasElbow_[joint.first] = hasElbow_[joint.second] = true;
    }
}

std::vector<double> PipeCorrectHandler::endAtCorners(const std::vector<PipeJoint>& joints,
                                                     const BendRadius& bendRadius)
{
    std::vector<double> tangents(next_.size());
    const std::vector<PipeEnd> ends = this->ends();
    for (const auto& [first, second, kind] : joints) {
        const PipeEnd &a = ends[first], &b = ends[second];
        if (AreInLine(a.outward, b.outward)) {
            // Half of the gap each; at a half turn one piece gets shorter by what the other gains.
            const double half = 0.5 * a.outward.dotProduct(b.position - a.position);
            reaches_[first] += half;
            reaches_[second] += kind == JointKind::HalfTurn ? -half : half;
            continue;
        }
        const Crossing corner = CrossingOf(a, b);
        reaches_[first] += corner.aheadOfA;
        // The second piece keeps its end at a tee, and both tangents stay 0, so no elbow is
        // written there.
        if (kind == JointKind::Tee) continue;
        reaches_[second] += corner.aheadOfB;
        // `b.outward` points back towards the joint, hence the sign. A right angle gives 0 and a
        // tangent as long as the bend radius; at 45 degrees a radius of 0.3 gives 0.124.
        const double turn = -a.outward.dotProduct(b.outward);
        tangents[first] = tangents[second] = bendRadius(first, turn) * TangentOfHalf(turn);
    }
    return tangents;
}

/// Elbows that overlap on a short piece shrink until they touch.
void PipeCorrectHandler::makeRoomForElbows(std::vector<double>& tangents) const
{
    for (std::size_t start = 0; start < next_.size(); start += 2) {
        const double room = std::max(reaches_[start] + reaches_[start + 1], 0.0);
        const double taken = tangents[start] + tangents[start + 1];
        // Also leaves out pieces without elbows, for which the division below would be 0 by 0 if
        // there were no room.
        if (taken <= room) continue;
        for (const std::size_t end : {start, start + 1}) {
            tangents[end] *= room / taken;
            // An elbow needs equal tangents on both sides. With room for 0.3, tangents of 0.2 and
            // 0.4 become 0.1 and 0.2, and the neighbours take these over. As the factor is below
            // 1, an elbow that shrinks later leaves a piece handled earlier with room to spare.
            if (next_[end] != noEnd) tangents[next_[end]] = tangents[end];
        }
    }
}

bool PipeCorrectHandler::ConstructPipeLine()
{
    if (axes_.empty()) return false;
    pipe_.elements.clear();
    const std::vector<PipeEnd> ends = this->ends();
    std::vector<bool> isWritten(axes_.size());
    // Open runs have to be written first and from a free end; begun in the middle, a run would
    // lose the pieces behind its start. Its other free end finds everything written.
    for (std::size_t end = 0; end < next_.size(); ++end) {
        if (next_[end] == noEnd) writeRun(end, ends, isWritten);
    }
    // Only closed rings are left.
    for (std::size_t end = 0; end < next_.size(); ++end)
        writeRun(end, ends, isWritten);
    return true;
}

/// Writes the pieces from `end` on that aren't written yet.
void PipeCorrectHandler::writeRun(std::size_t end, const std::vector<PipeEnd>& ends,
                                  std::vector<bool>& isWritten)
{
    while (!isWritten[PieceOf(end)]) {
        isWritten[PieceOf(end)] = true;
        const PipeEnd &entry = ends[end], &exit = ends[OtherEnd(end)];
        AppendPipeElement(pipe_.elements, entry.position, exit.position, exit.radius);
        const std::size_t next = next_[OtherEnd(end)];
        if (next == noEnd) return;
        // Comes before the loop tests the next piece, so that a ring also gets the elbow that
        // leads back to its first piece.
        if (hasElbow_[OtherEnd(end)]) {
            pipe_.elements.push_back(BuildJointElbow(exit.position, exit.outward, ends[next].position,
                                                     -ends[next].outward, exit.radius));
        }
        end = next;
    }
}

StandardPipeCorrectHandler::StandardPipeCorrectHandler(const std::vector<RyGePoint3d>& centres,
                                                       const std::vector<RyGeVector3d>& directions,
                                                       const std::vector<double>& radii,
                                                       const std::vector<double>& lengths)
{
    const std::size_t count = centres.size();
    if (directions.size() != count || radii.size() != count || lengths.size() != count) return;
    for (std::size_t k = 0; k < count; ++k)
        addPiece({centres[k], directions[k].normalized(), 0.5 * lengths[k]}, 2.0 * radii[k]);
}

bool StandardPipeCorrectHandler::Correct()
{
    if (!CorrectPipeDiameters(diameters_, true)) return false;
    // Links from `SetSequentPredecessor` are kept; ends are only matched by distance when none has
    // a link yet.
    if (std::ranges::count(next_, noEnd) == std::ssize(next_)) JoinNearestEnds(ends(), next_);
    correctJoints([&](std::size_t end, double turn) {
        // `endAtCorners` multiplies by the same factor again, which leaves the standard tangent.
        // For a half turn the divisor is infinite, so a finite tangent gives a radius of 0 and the
        // joint is dropped.
        return StandardElbowTangent(diameters_[PieceOf(end)], turn) / TangentOfHalf(turn);
    });
    return true;
}

NonStandardPipeCorrectHandler::NonStandardPipeCorrectHandler(const Pipe& pipe) : PipeCorrectHandler(pipe)
{
    addElbows(pipe);
}

NonStandardPipeCorrectHandler::NonStandardPipeCorrectHandler(std::vector<Primitive*>& shapes)
    : PipeCorrectHandler(shapes)
{
    addElbows(PipeOfShapes(shapes));
}

void NonStandardPipeCorrectHandler::addElbows(const Pipe& pipe)
{
    if (diameters_.empty()) return;
    const std::vector<PipeEnd> ends = this->ends();
    for (const PipeElement& elbow : pipe.elements) {
        if (elbow.kind != PipeElement::elbow) continue;
        const RyGePoint3d start = PointOfElbow(elbow, elbow.startAngle);
        const RyGePoint3d end = PointOfElbow(elbow, elbow.endAngle);
        const std::size_t first = NearestEnd(ends, start), second = NearestEnd(ends, end);
        const double farthest = 2.0 * elbow.radius;
        const bool startsAtPiece = ends[first].position.distanceTo(start) < farthest;
        const bool endsAtPiece = ends[second].position.distanceTo(end) < farthest;
        // One end within a tube diameter of a piece is enough to keep the elbow as a source of a
        // bend radius. Only one that reaches two different pieces also links them.
        if (startsAtPiece || endsAtPiece) elbows_.push_back(elbow);
        if (PieceOf(first) != PieceOf(second) && startsAtPiece && endsAtPiece)
            bends_.push_back({first, second, elbow.bendRadius});
    }
}

bool NonStandardPipeCorrectHandler::Correct()
{
    if (!CorrectPipeDiameters(diameters_, false)) return false;
    std::ranges::fill(next_, noEnd);
    std::vector<double> bendRadii(next_.size());
    for (const auto& [first, second, radius] : bends_) {
        // The first bend to claim an end keeps it; later ones that share an end are passed over.
        if (next_[first] != noEnd || next_[second] != noEnd) continue;
        next_[first] = second;
        next_[second] = first;
        bendRadii[first] = bendRadii[second] = radius;
    }
    const std::vector<PipeEnd> ends = this->ends();
    JoinNearestEnds(ends, next_);
    for (std::size_t end = 0; end < next_.size(); ++end) {
        // Joints without a measured bend between them borrow the radius of the first elbow that
        // both pieces run along. If there is none the radius stays 0, which makes a sharp corner.
        if (next_[end] == noEnd || bendRadii[end] > 0.0) continue;
        const auto elbow = std::ranges::find_if(elbows_, [&](const PipeElement& measured) {
            return RunsAlong(measured, ends[end]) && RunsAlong(measured, ends[next_[end]]);
        });
        if (elbow != elbows_.end()) bendRadii[end] = elbow->bendRadius;
    }
    correctJoints([&](std::size_t end, double) { return bendRadii[end]; });
    return true;
}
