/*
 * Intersects a chain of curves with any curve, or with itself, by breaking both into parts and
 * comparing the pairs of parts whose boxes touch. What each pair shares is gathered in two lists,
 * meetings and overlaps, which stay apart until the joints are settled. A point at a joint may be
 * found by several pairs, so the meetings are merged first and only then written out with the
 * parameters of the whole chains. The composite curve and the polyline both hand their queries to
 * this one search.
 */
#include "norvane/geometry/composite/CompositeIntersection.h"

#include <optional>
#include <tuple>

#include "norvane/geometry/composite/BoxRow.h"
#include "norvane/geometry/composite/CompositeJoints.h"
#include "norvane/geometry/composite/LinearOverlaps.h"
#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/lines/LineClipping.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

namespace Norvane::Ko::detail {
namespace {

// Box i belongs to part i; the search hands back box indices and uses them for the parts.
std::vector<BBox> BoxesOf(const std::vector<ChainPart>& parts)
{
    std::vector<BBox> boxes;
    for (const ChainPart& part : parts)
        boxes.push_back(BoxOf(part));
    return boxes;
}

/// Lines and arcs never meet themselves.
bool IsSimple(const RyGeImpCurve3d& curve)
{
    return curve.isKindOf(EntityKind::linearEntity, false) ||
           curve.isKindOf(EntityKind::ellipticalArc, false);
}

/// Whether two links of a chain belong to one smooth curve, so that they can only share their joint.
bool AreTied(const CurveChain& chain, int i, int k)
{
    // The mark is read from whichever link follows the other, so both orders are asked. Both
    // curves must also be simple, since two splines that join smoothly may still cross elsewhere.
    return ((chain[k].isTied && chain.isNext(i, k)) || (chain[i].isTied && chain.isNext(k, i))) &&
           IsSimple(*chain[i].curve) && IsSimple(*chain[k].curve);
}

/// What the links of two chains share.
struct SharedByLinks {
    std::vector<ChainMeeting> meetings;
    std::vector<ChainOverlap> overlaps;

    // The loops below read the whole of `found_`, so each query has to replace what the pair
    // before left there.
    void add(const ChainPair& chains, const ChainPart& a, const ChainPart& b)
    {
        if (chains.isSelf() && a.link == b.link) {
            if (IsSimple(*a.curve)) return;
            // Equal intervals mean the part against itself, which is an offset by 0. Otherwise two
            // stretches of one link are compared, and that needs the link's whole curve.
            if (RyGeIntervalEquals(a.interval, b.interval))
                a.curve->getOffsetSelfIntersections(0.0, chains.normal, found_, chains.tol);
            else
                chains.a[a.link].curve->getSelfIntersections(a.interval, b.interval, chains.normal, found_,
                                                             chains.tol);
        } else {
            if (chains.isSelf() && AreTied(chains.a, a.link, b.link)) return;
            a.curve->getIntersectionsWithCurve(*b.curve, chains.normal, found_, chains.tol);
        }
        for (int i = 0; i < found_.recordCount(); ++i) {
            // Yields nothing where a chain has merely met its own next link. The record keeps the
            // parameters of the links, which the merging needs.
            const auto meeting = MeetingOfChains(chains, a.link, b.link, found_.getRecord(i));
            if (meeting) meetings.push_back(*meeting);
        }
        for (int i = 0; i < found_.overlapCount(); ++i) {
            OverlapRecord overlap = found_.getOverlap(i);
            // A link that is hardly longer than the tolerance lies on its neighbours.
            if (chains.isSelf() && overlap.start.isEqualTo(overlap.end, chains.samePlace())) continue;
            // Overlaps change to the parameters of the whole chains here, in the copy; meetings do
            // so only in `WriteRecords`.
            for (const auto& [chain, link, interval] :
                 {std::tuple(&chains.a, a.link, &overlap.onThis), {&chains.b, b.link, &overlap.onOther}})
                *interval = {chain->paramAt(link, interval->lower), chain->paramAt(link, interval->upper)};
            overlaps.push_back({a.link, b.link, overlap});
        }
    }

private:
    IntersectionRecordList found_;
};

void WriteRecords(const ChainPair& chains, const SharedByLinks& shared, IntersectionRecordList& list)
{
    // One entry for each record appended, in the same order: the curves before and behind the
    // point, first on `a`, then on `b`. At a joint these two differ.
    std::vector<CurvesAtRecord> curves;
    for (const ChainMeeting& meeting : shared.meetings) {
        IntersectionRecord record = meeting.record;
        record.paramThis = chains.a.paramAt(meeting.linkA, record.paramThis);
        record.paramOther = chains.b.paramAt(meeting.linkB, record.paramOther);
        record.tolerance = chains.tol.pointTol;
        list.append(record);
        curves.push_back({chains.a[meeting.onA.before.link].curve, chains.a[meeting.onA.behind.link].curve,
                          chains.b[meeting.onB.before.link].curve, chains.b[meeting.onB.behind.link].curve});
    }
    for (const ChainOverlap& found : shared.overlaps)
        list.appendOverlap(found.overlap);
    ReconstructLinearOverlaps(list, curves, chains.tol);
}

}  // namespace

bool IntersectCompositeCurve(const RyGeImpCurve3d& a, const RyGeInterval& onA, const RyGeImpCurve3d& b,
                             const RyGeInterval& onB, const RyGeVector3d& normal,
                             IntersectionRecordList& list, const RyGeTol& tol)
{
    list.clear();
    const CurveChain chainA(a);
    const std::vector<ChainPart> partsA = chainA.partsWithin(onA);
    const std::vector<BBox> boxesA = BoxesOf(partsA);
    BBox around;
    for (const BBox& box : boxesA)
        around.join(box);
    // The list is already empty here, so a caller never sees old records after false.
    if (partsA.empty() || (&a != &b && b.hasShrunkToPoint(tol))) return false;

    std::optional<RyGeInterval> reachOfB = onB;
    // An endless line is cut down to what lies near the box around all parts of `a`. No interval
    // means that it passes them by.
    if (!onB.isBounded() && b.isKindOf(EntityKind::linearEntity, false))
        reachOfB = IntervalNear(static_cast<const RyGeImpLinearEnt3d&>(b), around);
    if (!reachOfB) return false;
    std::optional<CurveChain> otherChain;
    // For one and the same curve `chainB` is just another name for `chainA`.
    if (&a != &b) otherChain.emplace(b);
    const CurveChain& chainB = otherChain ? *otherChain : chainA;
    const std::vector<ChainPart> partsB = chainB.partsWithin(*reachOfB);

    // From here on the tolerance is the one for the place where `a` lies, no longer the caller's.
    ChainPair chains = {chainA, chainB, normal, TolNear(around.minimum, around.maximum, tol)};
    RyGeImpPlanarEnt plane;
    // Without a common plane the normal stays zero, and meetings at joints get the code
    // `noCommonPlane`.
    if (normal == RyGeZeroVector3d && CommonPlaneOfCurves(a, b, plane, chains.tol))
        chains.normal = PlaneNormal(plane);

    SharedByLinks shared;
    // With equal intervals the pair (2, 3) would come again as (3, 2). Starting at `i` lets part 2
    // see only 2, 3 and so on; part 2 against itself stays in, as a spline may have a loop.
    const bool isEachPairTwice = chains.isSelf() && RyGeIntervalEquals(onA, onB);
    const BoxRow rowB(BoxesOf(partsB));
    for (std::size_t i = 0; i < partsA.size(); ++i) {
        BBox reach = boxesA[i];
        // Parts may meet within the tolerance although their boxes don't quite touch. Growing one
        // of the two boxes is enough.
        reach.grow(chains.tol.pointTol);
        rowB.forEachTouching(reach, isEachPairTwice ? i : 0,
                             [&](std::size_t k) { shared.add(chains, partsA[i], partsB[k]); });
    }
    // Where a joint of `a` lies on a joint of `b`, up to four pairs of links report the same
    // point; one record remains. Entries are looked up by binary search over their links, so the
    // lists must still be in the order in which the loop above filled them.
    MergeMeetingsAtJoints(chains, shared.overlaps, shared.meetings);
    WriteRecords(chains, shared, list);
    return !list.isEmpty();
}

}  // namespace Norvane::Ko::detail

using Norvane::Ko::detail::IntersectCompositeCurve;

// The curves are told apart by address: if `other` is this very object, the chain is searched
// against itself.
bool RyGeImpCompositeCurve3d::getIntersectionsWithCurve(const RyGeImpCurve3d& other,
                                                        const RyGeVector3d& normal,
                                                        IntersectionRecordList& list,
                                                        const RyGeTol& tol) const
{
    return IntersectCompositeCurve(*this, interval_, other, other.getInterval(), normal, list, tol);
}

// Passing the same object twice is what makes this a search of the chain against itself. The two
// stretches may differ, and then every touching pair between them is compared.
bool RyGeImpCompositeCurve3d::getSelfIntersections(const RyGeInterval& first, const RyGeInterval& second,
                                                   const RyGeVector3d& normal, IntersectionRecordList& list,
                                                   const RyGeTol& tol) const
{
    return IntersectCompositeCurve(*this, first, *this, second, normal, list, tol);
}

bool RyGeImpPolyline3d::getIntersectionsWithCurve(const RyGeImpCurve3d& other, const RyGeVector3d& normal,
                                                  IntersectionRecordList& list, const RyGeTol& tol) const
{
    return IntersectCompositeCurve(*this, interval_, other, other.getInterval(), normal, list, tol);
}

bool RyGeImpPolyline3d::getSelfIntersections(const RyGeInterval& first, const RyGeInterval& second,
                                             const RyGeVector3d& normal, IntersectionRecordList& list,
                                             const RyGeTol& tol) const
{
    return IntersectCompositeCurve(*this, first, *this, second, normal, list, tol);
}
