#include "norvane/geometry/offset/OffsetSharedStretches.h"

#include <tuple>

using namespace IntersectionCode;

namespace {

/// `a` and `b` lie at the same end of a stretch that the outline runs along twice. Run along in opposite
/// directions it is dropped; in the same direction, both ways stay or go together.
void LinkOverlapMates(OffsetLoopNode& a, OffsetLoopNode& b, const OverlapRecord& overlap, const RyGeTol& tol)
{
    a.mate = &b;
    b.mate = &a;
    const bool same = overlap.sameDirection;
    if (!a.point.isEqualTo(overlap.start, tol)) {
        a.overlapBefore = true;
        (same ? b.overlapBefore : b.overlapAfter) = true;
        bool& keepB = same ? b.keepBefore : b.keepAfter;
        a.keepBefore = keepB = same && a.keepBefore && keepB;
    }
    if (!a.point.isEqualTo(overlap.end, tol)) {
        a.overlapAfter = true;
        (same ? b.overlapAfter : b.overlapBefore) = true;
        bool& keepB = same ? b.keepAfter : b.keepBefore;
        a.keepAfter = keepB = same && a.keepAfter && keepB;
    }
}

}  // namespace

void OffsetSharedStretches::add(const OverlapRecord& overlap)
{
    const auto& [first, second] = std::tie(overlap.onThis, overlap.onOther);
    const bool same = overlap.sameDirection;
    const auto addEnd = [&](const RyGePoint3d& point, double onFirst, double onSecond) {
        OffsetLoopNode& a = graph_.findOrAddNode(point, onFirst);
        OffsetLoopNode& b = graph_.findOrAddNode(point, onSecond);
        b.isSecondMate = true;
        LinkOverlapMates(a, b, overlap, tol_);
        a.joinRingOf(b);
        return std::pair(&a, &b);
    };
    const auto [a, b] = addEnd(overlap.start, first.lower, same ? second.lower : second.upper);
    const auto [c, d] = addEnd(overlap.end, first.upper, same ? second.upper : second.lower);

    // The ways may part on the other side than they met.
    const int atStart = a->junctionCodeFrom(*b), otherAtStart = b->junctionCodeFrom(*a);
    const int atEnd = c->junctionCodeFrom(*d), otherAtEnd = d->junctionCodeFrom(*c);
    c->levelChange += crossingOver(atStart, atEnd);
    d->levelChange += same ? crossingOver(otherAtStart, otherAtEnd) : crossingOver(otherAtEnd, otherAtStart);
    overlaps_.push_back(overlap);
}

/// What a shared stretch adds to the level when the outline crosses itself by way of it.
int OffsetSharedStretches::crossingOver(int codeAtBegin, int codeAtEnd) const
{
    const int sign = toTheLeft_ ? 1 : -1;
    if (codeAtBegin == stretchBeginsPositive && codeAtEnd == stretchEndsPositive) return -sign;
    if (codeAtBegin == stretchBeginsNegative && codeAtEnd == stretchEndsNegative) return sign;
    return 0;
}

void OffsetSharedStretches::linkInnerNodes()
{
    for (const OverlapRecord& overlap : overlaps_) {
        const auto isWithin = [](const RyGeInterval& range, double t) {
            return t >= range.lower - range.tolerance && t <= range.upper + range.tolerance;
        };
        graph_.forEachNodeWithin(overlap.onThis, [&](OffsetLoopNode& node) {
            if (node.point.isEqualTo(overlap.start, tol_) || node.point.isEqualTo(overlap.end, tol_)) return;
            OffsetLoopNode* member = node.ring;
            while (member != &node && !isWithin(overlap.onOther, member->param))
                member = member->ring;
            if (member != &node) LinkOverlapMates(node, *member, overlap, tol_);
        });
    }
}
