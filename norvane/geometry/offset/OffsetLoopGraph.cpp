#include "norvane/geometry/offset/OffsetLoopGraph.h"

#include <algorithm>

#include "norvane/geometry/curves/IntersectionRecordList.h"

using namespace IntersectionCode;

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

    if (code == (toTheLeft ? crossingNegative : crossingPositive)) ++winding;
    if (code == (toTheLeft ? crossingPositive : crossingNegative)) --winding;

    if (isAnyOf({stretchBeginsPositive, stretchBeginsNegative, stretchEndsPositive, stretchEndsNegative})) {
        const auto empty = std::ranges::find(junctions, nullptr, &Junction::partner);
        if (empty != junctions.end()) *empty = {&partner, code};
    }
}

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
    start.keepBefore = end.keepAfter = false;
    start.boundary = outline_.removal.has_value();
    start.ring = &end;
    end.ring = &start;

    intersectPieces();
    removeLoops();
}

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
    return node.param == t ? node : insertNode(outline_.curve->evalPoint(t), t);
}
