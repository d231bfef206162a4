#include <algorithm>
#include <cmath>
#include <numeric>
#include <ranges>

#include "norvane/geometry/composite/CurveParts.h"
#include "norvane/geometry/offset/OffsetLoopGraph.h"

using namespace Norvane::Ko::detail;

namespace {

/// Calls `visit(node)` for every node once, from `first` on along `next`.
template <class Visit>
void ForEachNode(OffsetLoopNode& first, const Visit& visit)
{
    OffsetLoopNode* node = &first;
    do {
        visit(*node);
        node = node->next;
    } while (node != &first);
}

/// Calls `visit(node)` for every node at the same point.
template <class Visit>
void ForEachInRing(const OffsetLoopNode& first, const Visit& visit)
{
    const OffsetLoopNode* node = &first;
    do {
        visit(*node);
        node = node->ring;
    } while (node != &first);
}

/// Drops the span before a node, and as long as the outline doesn't meet itself, also those before that.
void DropBefore(OffsetLoopNode& node)
{
    for (OffsetLoopNode* r = node.prev;; r = r->prev) {
        r->keepAfter = false;
        if (node.isFreeNode() || !r->isFreeNode() || (r != &node && node.isInRingOf(*r))) return;
        r->keepBefore = false;
        if (r->prev == node.prev) return;
    }
}

void DropAfter(OffsetLoopNode& node)
{
    for (OffsetLoopNode* r = node.next;; r = r->next) {
        r->keepBefore = false;
        if (node.isFreeNode() || !r->isFreeNode() || (r != &node && node.isInRingOf(*r))) return;
        r->keepAfter = false;
        if (r->next == node.next) return;
    }
}

}  // namespace

void OffsetLoopGraph::applyWindingCounts()
{
    // Behind each node the outline runs on a level of its own. The outermost one is the highest.
    std::vector<int> levels;
    int level = 0;
    ForEachNode(firstNode(), [&](OffsetLoopNode& node) { levels.push_back(level += node.levelChange); });
    // Counts that don't come out even tell nothing. Neither do those of an open curve, of which the part that
    // only closes the outline has loops of its own.
    if (level != 0 || outline_.removal) return;
    const int highest = std::ranges::max(levels);
    auto levelBehind = levels.begin();
    ForEachNode(firstNode(), [&](OffsetLoopNode& node) {
        if (*levelBehind++ < highest) node.keepAfter = node.next->keepBefore = false;
    });
}

void OffsetLoopGraph::removeLoops()
{
    applyWindingCounts();
    ForEachNode(firstNode(), [&](OffsetLoopNode& node) {
        if (!node.keepBefore) DropBefore(node);
        if (!node.keepAfter) DropAfter(node);
        if (!outline_.removal) return;
        const auto& [lower, upper, tolerance, boundedAbove, boundedBelow] = *outline_.removal;
        if (node.dropAfterMark) {
            node.keepAfter = false;
        } else if (node.dropBeforeMark) {
            node.keepBefore = false;
        } else if (node.param >= lower - tolerance && node.param <= upper + tolerance) {
            node.keepAfter = node.keepBefore = false;
        }
    });
}

bool StaysAway(const RyGeImpCurve3d& curve, const RyGeInterval& range, const RyGeImpCurve3d& original,
               double distance)
{
    // Where the original curve runs across this one, they are too near for at least twice the distance. Where
    // it only ends a loop beside it, for less.
    constexpr double density = 4.0;       // places tested for each distance
    constexpr double mostSteps = 1000.0;  // beside a tiny distance any curve is long
    constexpr double roughly = 0.01;
    const double length = curve.length(range.lower, range.upper, roughly);
    const double steps = std::clamp(std::ceil(density * length / distance), 1.0, mostSteps);
    for (double i = 0.5; i < steps; ++i) {
        const RyGePoint3d point = curve.evalPoint(std::lerp(range.lower, range.upper, i / steps));
        if (!(original.distanceToPoint(point) >= distance)) return false;
    }
    return true;
}

bool OffsetLoopGraph::keepSpansAwayFrom(const RyGeImpCurve3d& original)
{
    if (outline_.removal || hasSharedStretches_) return false;
    const double distance = std::abs(outline_.distance),
                 nearest = distance - 1e-9 * distance - 10.0 * tol_.pointTol;
    ForEachNode(firstNode(), [&](OffsetLoopNode& node) {
        const bool isSpan = node.next->param > node.param;
        node.keepAfter = node.next->keepBefore =
            isSpan && StaysAway(*outline_.curve, {node.param, node.next->param}, original, nearest);
    });
    return true;
}

namespace {

/// The node at the same point from which a span goes on in the given direction; null when there is none.
/// Where two spans share a stretch, it is the one of the way that was there first.
OffsetLoopNode* ChooseContinuation(OffsetLoopNode& node, bool forward)
{
    OffsetLoopNode* member = &node;
    while (!(forward ? member->keepAfter : member->keepBefore)) {
        member = member->ring;
        if (member == &node) return nullptr;
    }
    OffsetLoopNode* mate = member->mate;
    const bool mateGoesAlong = mate != nullptr && (forward ? mate->keepAfter && mate->overlapAfter
                                                           : mate->keepBefore && mate->overlapBefore);
    return mateGoesAlong && member->isSecondMate && !mate->isSecondMate ? mate : member;
}

/// Takes the span behind a node, or before it, out of the rest, with the one that runs along it. Answers the
/// other end.
OffsetLoopNode& UseSpan(OffsetLoopNode& node, bool forward)
{
    if (forward) {
        node.keepAfter = node.next->keepBefore = false;
        if (node.mate != nullptr && node.overlapAfter)
            node.mate->keepAfter = node.mate->next->keepBefore = false;
        return *node.next;
    }
    node.keepBefore = node.prev->keepAfter = false;
    if (node.mate != nullptr && node.overlapBefore)
        node.mate->keepBefore = node.mate->prev->keepAfter = false;
    return *node.prev;
}

/// Where the next curve begins. Spans are only ever used up, so that each search goes on where the last one
/// ended.
class StartNodes {
public:
    explicit StartNodes(OffsetLoopNode& first)
    {
        ForEachNode(first, [this](OffsetLoopNode& node) {
            if (node.boundary) boundary_.push_back(&node);
            after_.push_back(&node);
        });
        before_ = after_;
    }

    /// Null when all spans are used up.
    OffsetLoopNode* pick()
    {
        for (OffsetLoopNode* node : boundary_) {
            if (node->keepAfter) return node;
        }
        for (OffsetLoopNode* node : boundary_ | std::views::reverse) {
            if (node->keepBefore) return node;
        }
        while (!after_.empty() && !after_.back()->keepAfter)
            after_.pop_back();
        if (!after_.empty()) return after_.back();
        while (!before_.empty() && !before_.back()->keepBefore)
            before_.pop_back();
        return before_.empty() ? nullptr : before_.back();
    }

private:
    std::vector<OffsetLoopNode*> boundary_;        // the ends of the part that may stay
    std::vector<OffsetLoopNode*> after_, before_;  // those that may have a span there
};

}  // namespace

void OffsetLoopGraph::appendSpan(Chain& chain, const Span& span)
{
    span.from->placeInChain = static_cast<int>(chain.size());
    chain.push_back(span);
}

OffsetLoopGraph::Chain OffsetLoopGraph::cutChain(Chain& chain, std::size_t from)
{
    const Chain rest(chain.begin() + from, chain.end());
    chain.resize(from);
    for (const Span& span : rest)
        span.from->placeInChain = OffsetLoopNode::notInChain;
    return rest;
}

void OffsetLoopGraph::traceChain(OffsetLoopNode& start, bool forward, Chain& chain, Curves& curves)
{
    OffsetLoopNode* node = ChooseContinuation(start, forward);
    while (node != nullptr) {
        OffsetLoopNode& end = UseSpan(*node, forward);
        appendSpan(chain, {node, &end});
        int closedAt = OffsetLoopNode::notInChain;
        ForEachInRing(
            end, [&](const OffsetLoopNode& member) { closedAt = std::min(closedAt, member.placeInChain); });
        if (closedAt != OffsetLoopNode::notInChain) {
            if (auto curve = buildCurve(cutChain(chain, closedAt))) curves.push_back(std::move(curve));
            if (chain.empty()) return;
        }
        node = ChooseContinuation(end, forward);
    }
}

std::vector<std::unique_ptr<RyGeImpCurve3d>> OffsetLoopGraph::collectCurves()
{
    Curves curves;
    Chain chain;
    hasOpenChain_ = false;
    StartNodes starts(firstNode());
    while (OffsetLoopNode* start = starts.pick()) {
        const bool forward = start->keepAfter;
        traceChain(*start, forward, chain, curves);
        if (!chain.empty() && outline_.removal) {
            // An open curve has ends: go on from the start the other way.
            Chain reversed = cutChain(chain, 0);
            std::ranges::reverse(reversed);
            for (const Span& span : reversed)
                appendSpan(chain, {span.to, span.from});
            traceChain(*start, !forward, chain, curves);
        }
        if (chain.empty()) continue;
        const Chain open = cutChain(chain, 0);
        if (!outline_.removal) {
            hasOpenChain_ = true;
        } else if (auto curve = buildCurve(open)) {
            curves.push_back(std::move(curve));
        }
    }
    return curves;
}

std::unique_ptr<RyGeImpCurve3d> OffsetLoopGraph::buildCurve(const Chain& chain) const
{
    // Spans that follow each other on the outline become one run.
    struct Run {
        double from, to;
    };
    std::vector<Run> runs;
    const double sameParam = 1e-9 * (interval_.upper - interval_.lower);
    const auto goesOn = [&](double end, double start) { return std::abs(end - start) <= sameParam; };
    for (const auto& [from, to] : chain) {
        if (!runs.empty() && goesOn(runs.back().to, from->param)) {
            runs.back().to = to->param;
        } else {
            runs.push_back({from->param, to->param});
        }
    }
    if (runs.size() > 1 && goesOn(runs.back().to, runs.front().from)) {
        runs.front().from = runs.back().from;
        runs.pop_back();
    }

    auto result = std::make_unique<RyGeImpCompositeCurve3d>();
    if (outline_.curve->is2d()) result->setTypeCode(-EntityKind::compositeCurve2d);
    for (const auto& [from, to] : runs)
        AppendPart(*result, *outline_.curve, from, to);
    if (result->componentCount() == 0) return nullptr;
    if (result->componentCount() == 1) return CopyOf<RyGeImpCurve3d>(result->componentAt(0));
    return result;
}
