/*
 * Records where an outline meets itself, as nodes that are linked in two ways: cyclically along
 * the outline by parameter, and in rings of nodes that share a point. Each meeting gives two
 * nodes, whose intersection codes clear the flags of the spans that can't stay and note changes of
 * level. The constructor places the two seam nodes first, then collects the meetings, and only
 * then removes loops, which needs all marks in place.
 */
#include "norvane/geometry/offset/OffsetLoopGraph.h"

#include <algorithm>

#include "norvane/geometry/curves/IntersectionRecordList.h"

using namespace IntersectionCode;

// Flags are only ever cleared here, so the order of several meetings at one node doesn't matter to
// them. A code found in neither list clears both. For an offset to the left, crossingNegative
// keeps the span after, drops the one before and raises the level by one.
void OffsetLoopNode::applyCode(int code, bool toTheLeft, const OffsetLoopNode& partner)
{
    const auto isAnyOf = [code](std::initializer_list<int> codes) {
        return std::ranges::find(codes, code) != codes.end();
    };
    keepAfter &= isAnyOf({stretchBeginsPositive, stretchBeginsNegative, stretchEnd}) ||
                 (toTheLeft ? isAnyOf({crossingNegative, contactOnLeft, stretchEndsNegative})
                            : isAnyOf({crossingPositive, contactOnRight, stretchEndsPositive}));
    keepBefore &= isAnyOf({stretchEndsNegative, stretchEndsPositive, stretchEnd}) ||
                  (toTheLeft ? isAnyOf({crossingPositive, contactOnLeft, stretchBeginsPositive})
                             : isAnyOf({crossingNegative, contactOnRight, stretchBeginsNegative}));

    if (code == (toTheLeft ? crossingNegative : crossingPositive)) ++levelChange;
    if (code == (toTheLeft ? crossingPositive : crossingNegative)) --levelChange;

    if (isAnyOf({stretchBeginsPositive, stretchBeginsNegative, stretchEndsPositive, stretchEndsNegative})) {
        // Once all places are taken, further junctions are not recorded.
        const auto empty = std::ranges::find(junctions, nullptr, &Junction::partner);
        if (empty != junctions.end()) *empty = {&partner, code};
    }
}

// Also answers undecidedContact for a partner met by a plain crossing or contact, since only the
// beginnings and ends with a sign are stored.
int OffsetLoopNode::junctionCodeFrom(const OffsetLoopNode& partner) const
{
    const auto junction = std::ranges::find(junctions, &partner, &Junction::partner);
    return junction != junctions.end() ? junction->code : undecidedContact;
}

bool OffsetLoopNode::isInRingOf(const OffsetLoopNode& other) const
{
    const OffsetLoopNode* member = &other;
    do {
        if (member == this) return true;
        member = member->ring;
    } while (member != &other);
    return false;
}

void OffsetLoopNode::joinRingOf(OffsetLoopNode& other)
{
    // Splicing a ring into itself would split it in two. Separate rings A-B and C-D become A-C-D-B
    // when A joins C.
    if (other.isInRingOf(*this)) return;
    OffsetLoopNode* last = &other;
    while (last->ring != &other)
        last = last->ring;
    last->ring = ring;
    ring = &other;
}

bool OffsetLoopNode::isFreeNode() const
{
    if (ring == this) return true;
    if (ring->ring != this) return false;
    // Start and end of the outline.
    return (ring == next && param > ring->param) || (ring == prev && ring->param > param);
}

OffsetLoopGraph::OffsetLoopGraph(const OffsetOutline& outline, const RyGeTol& tol)
    : outline_(outline), tol_(tol), interval_(outline.curve->getInterval())
{
    const RyGePoint3d seam = outline_.curve->evalPoint(interval_.lower);
    OffsetLoopNode& start = insertNode(seam, interval_.lower);
    OffsetLoopNode& end = insertNode(seam, interval_.upper);
    // The list is cyclic, but no span leads from the end over the seam to the start.
    start.keepBefore = end.keepAfter = false;
    start.boundary = outline_.removal.has_value();
    start.ring = &end;
    end.ring = &start;

    intersectPieces();
    removeLoops();
}

// Needs at least one node. Of several at exactly t it takes the last, and a tie goes to the upper
// one: with nodes at 0 and 10, t = 5 gives 10.
OffsetLoopNode& OffsetLoopGraph::nearestNode(double t)
{
    const auto above = nodes_.upper_bound(t);
    if (above == nodes_.begin()) return above->second;
    const auto below = std::prev(above);
    const bool takeBelow = above == nodes_.end() || t - below->first < above->first - t;
    return takeBelow ? below->second : above->second;
}

OffsetLoopNode* OffsetLoopGraph::findNode(const RyGePoint3d& point, double t, const OffsetLoopNode* excluded)
{
    // The outline can pass the same point again much later, and that pass needs a node of its own.
    // On an interval from 0 to 20 the reach is 0.02.
    const double reach = (interval_.upper - interval_.lower) / 1000.0;
    OffsetLoopNode& node = nearestNode(t);
    const bool fits =
        &node != excluded && std::abs(t - node.param) <= reach && node.point.isEqualTo(point, tol_);
    return fits ? &node : nullptr;
}

OffsetLoopNode& OffsetLoopGraph::insertNode(const RyGePoint3d& point, double t)
{
    const auto place = nodes_.emplace(t, OffsetLoopNode{});
    OffsetLoopNode& node = place->second;
    node.param = t;
    node.point = point;
    // The neighbours wrap around at both ends; the very first node becomes its own neighbour.
    node.prev = &(place == nodes_.begin() ? std::prev(nodes_.end()) : std::prev(place))->second;
    node.next = &(std::next(place) == nodes_.end() ? nodes_.begin() : std::next(place))->second;
    node.prev->next = node.next->prev = &node;
    node.ring = &node;
    return node;
}

OffsetLoopNode& OffsetLoopGraph::findOrAddNode(const RyGePoint3d& point, double t,
                                               const OffsetLoopNode* excluded)
{
    OffsetLoopNode* node = findNode(point, t, excluded);
    return node != nullptr ? *node : insertNode(point, t);
}

OffsetLoopNode& OffsetLoopGraph::findOrAddNodeAt(double t)
{
    OffsetLoopNode& node = nearestNode(t);
    // Compares exactly, without a tolerance, so that a stretch begins and ends precisely where it
    // was asked to.
    return node.param == t ? node : insertNode(outline_.curve->evalPoint(t), t);
}

void OffsetLoopGraph::addMeeting(const IntersectionRecord& record, bool maySurvive)
{
    const bool toTheLeft = outline_.distance > 0.0;
    OffsetLoopNode& a = findOrAddNode(record.point, record.paramThis);
    // Excluding a keeps the two passes apart even where their parameters are close together.
    OffsetLoopNode& b = findOrAddNode(record.point, record.paramOther, &a);
    // The codes applied next can't bring these flags back, but they still count for levels and
    // junctions.
    if (!maySurvive) a.keepAfter = a.keepBefore = b.keepAfter = b.keepBefore = false;
    a.applyCode(record.codeThis, toTheLeft, b);
    b.applyCode(record.codeOther, toTheLeft, a);
    a.joinRingOf(b);
}

// The lower end has to lie before the upper one, as the walk follows next from the first node
// until it reaches the last.
void OffsetLoopGraph::dropStretch(const RyGeInterval& stretch)
{
    const auto drop = [](OffsetLoopNode& node) { node.keepAfter = node.keepBefore = false; };
    OffsetLoopNode& first = findOrAddNodeAt(stretch.lower);
    OffsetLoopNode& last = findOrAddNodeAt(stretch.upper);
    drop(first);
    drop(last);
    // A stretch that begins or ends at the seam also clears the flag that faces it on the node at
    // the other side.
    if (first.prev->isInRingOf(first) && first.prev->param > first.param) first.prev->keepBefore = false;
    if (last.next->isInRingOf(last) && last.param > last.next->param) last.next->keepAfter = false;
    for (OffsetLoopNode* node = first.next; node != &last; node = node->next) {
        // Other passes through a point inside the stretch lose their spans there too.
        OffsetLoopNode* member = node;
        do {
            drop(*member);
            member = member->ring;
        } while (member != node);
    }
}
