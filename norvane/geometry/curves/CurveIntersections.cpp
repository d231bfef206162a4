/*
 * Meetings of two curves, or of a curve with itself, are gathered in an `IntersectionRecordList`
 * that the caller passes in. The searching is left to `FindCurveOverlaps`,
 * `IntersectCurvesGeneric` and `FindOffsetSelfIntersections`; the code here picks the search that
 * suits the intervals and then merges, mirrors or drops records. The list also carries a swap
 * flag, which keeps two curves from handing the same question back and forth without end.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/intersection/CurveIntersection.h"
#include "norvane/geometry/lines/RyGeImpLinearEnt3d.h"
#include "norvane/geometry/offset/RyGeImpOffsetCurve3d.h"

using namespace Norvane::Ko::detail;

namespace Norvane::Ko::detail {

// Works on extended copies, so `a` and `b` stay as they are. A meeting counts only if it lies
// beyond `paramA` on `a` and before `paramB` on `b`. Of several, the one with the smallest sum of
// parameter differences wins; that sum is no length, so it depends on how the curves are
// parametrized.
std::optional<CurvePointPair> IntersectExtendedCurves(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b,
                                                      double paramA, double paramB,
                                                      const RyGeVector3d& normal, const RyGeTol& tol)
{
    constexpr double nearlyParallel = 0.001;
    const auto extendedA = CopyOf<RyGeImpCurve3d>(a), extendedB = CopyOf<RyGeImpCurve3d>(b);
    const RyGeInterval onA = a.getInterval(false, true), onB = b.getInterval(true, false);
    extendedA->setInterval(onA, false);
    extendedB->setInterval(onB, false);
    IntersectionRecordList list;
    extendedA->getIntersectionsWithCurve(*extendedB, normal, list, tol);

    // Nearly parallel lines meet far away or at a poorly determined place, so a record of theirs
    // is not used.
    RyGeImpLinearEnt3d lineA, lineB;
    if (a.isLinear(lineA, tol) && b.isLinear(lineB, tol) &&
        lineA.direction().isParallelWithin(lineB.direction(), {tol.pointTol, nearlyParallel}))
        return std::nullopt;
    double periodA = 0.0, periodB = 0.0;
    const bool isPeriodicA = a.isPeriodic(periodA, true) && periodA > 0.0;
    const bool isPeriodicB = b.isPeriodic(periodB, true) && periodB > 0.0;
    if (list.recordCount() == 1) {
        // A full turn leads back to where it began, and curves that touch don't lead on into each other.
        const IntersectionRecord record = list.getRecord(0);
        const auto isContact = [](int code) {
            return code == IntersectionCode::contactOnLeft || code == IntersectionCode::contactOnRight;
        };
        if ((isPeriodicA && record.point.isEqualTo(a.evalPoint(onA.lower), tol)) ||
            (isPeriodicB && record.point.isEqualTo(b.evalPoint(onB.upper), tol)) ||
            (isContact(record.codeThis) && isContact(record.codeOther)))
            return std::nullopt;
    }

    std::optional<CurvePointPair> first;
    const auto wayTo = [&](const CurvePointPair& pair) {
        return std::abs(pair.onThis.parameter - paramA) + std::abs(pair.onOther.parameter - paramB);
    };
    for (int i = 0; i < list.recordCount(); ++i) {
        IntersectionRecord record = list.getRecord(i);
        // Whole periods are added or taken off until `a` is counted upwards from its lower end and
        // `b` downwards from its upper end. With period 6 and `onA.lower` 1, parameter 0.5 gives
        // floor(-0.5 / 6) = -1 and becomes 6.5. With `onB.upper` 5, parameter 5.5 becomes -0.5.
        if (isPeriodicA) record.paramThis -= periodA * std::floor((record.paramThis - onA.lower) / periodA);
        if (isPeriodicB) record.paramOther += periodB * std::floor((onB.upper - record.paramOther) / periodB);
        if (!(record.paramThis > paramA && record.paramOther < paramB)) continue;
        const CurvePointPair pair = {{record.paramThis, record.point}, {record.paramOther, record.point}};
        if (!first || wayTo(pair) < wayTo(*first)) first = pair;
    }
    return first;
}

}  // namespace Norvane::Ko::detail

namespace {

/// Lets the records of `ends` stand for whatever was found at the same places.
void AddMeetingsOfEnds(const IntersectionRecordList& ends, IntersectionRecordList& list, const RyGeTol& tol)
{
    for (int i = 0; i < ends.recordCount(); ++i) {
        const IntersectionRecord end = ends.getRecord(i);
        // Four times the tolerance, because two searches seldom give exactly the same point for
        // one place.
        RyGeTol samePlace = TolNear(end.point, end.point, tol);
        samePlace.pointTol *= 4.0;
        // Runs backwards so that a removal does not shift the indices still to be visited. Ends
        // appended earlier are compared too, so two ends at one place leave just the later one.
        for (int k = list.recordCount() - 1; k >= 0; --k) {
            if (list.getRecord(k).point.isEqualTo(end.point, samePlace)) list.removeAt(k);
        }
        list.append(end);
    }
}

}  // namespace

bool RyGeImpCurve3d::getIntersectionsWithCurve(const RyGeImpCurve3d& other, const RyGeVector3d& normal,
                                               IntersectionRecordList& list, const RyGeTol& tol) const
{
    // The flag is set during the call, so if `other` also ends up in this function, it goes on to
    // the search below instead of asking back.
    if (!list.swapFlag()) {
        // The other curve may have a better way.
        list.setSwapFlag(true);
        const bool isFound = other.getIntersectionsWithCurve(*this, normal, list, tol);
        list.setSwapFlag(false);
        return isFound;
    }
    FindCurveOverlaps(*this, other, list, tol);
    if (list.overlapCount() > 0) return true;
    // Parts of one curve that only meet end to end can also cross.
    const IntersectionRecordList ends = list;
    // Reached only without overlaps. The meetings of ends were copied beforehand, so they can
    // replace less exact finds of the general search at the same places.
    IntersectCurvesGeneric(*this, getInterval(), other, other.getInterval(), normal, list, tol);
    AddMeetingsOfEnds(ends, list, tol);
    return !list.isEmpty();
}

bool RyGeImpCurve3d::getSelfIntersections(const RyGeInterval& first, const RyGeInterval& second,
                                          const RyGeVector3d& normal, IntersectionRecordList& list,
                                          const RyGeTol& tol) const
{
    if (RyGeIntervalEquals(first, second))
        return FindOffsetSelfIntersections(*this, first, normal, list, tol);
    // The comparisons are strict, so parts that merely touch, such as 0 to 2 and 2 to 5, count as
    // separate and are intersected like two curves.
    const bool isBounded = first.isBounded() && second.isBounded();
    if (!isBounded || !(first.lower < second.upper && second.lower < first.upper))
        return IntersectCurvesGeneric(*this, first, *this, second, normal, list, tol);

    // What both parts have in common meets itself everywhere: search the whole way once instead.
    const RyGeInterval whole(std::min(first.lower, second.lower), std::max(first.upper, second.upper));
    IntersectionRecordList found;
    FindOffsetSelfIntersections(*this, whole, normal, found, tol);
    list.clear();
    const auto holds = [](const RyGeInterval& part, double t) { return t >= part.lower && t <= part.upper; };
    for (int i = 0; i < found.recordCount(); ++i) {
        // Each crossing is tried in both orders, since either parameter may belong to `first`.
        // With parts 0 to 3 and 2 to 5, a crossing at 1 and 4 fits one way only, while one at 2.2
        // and 2.8 fits both and is listed twice. The codes must be swapped along with the
        // parameters.
        IntersectionRecord record = found.getRecord(i);
        if (holds(first, record.paramThis) && holds(second, record.paramOther)) list.append(record);
        std::swap(record.paramThis, record.paramOther);
        std::swap(record.codeThis, record.codeOther);
        if (holds(first, record.paramThis) && holds(second, record.paramOther)) list.append(record);
    }
    return !list.isEmpty();
}

bool RyGeImpCurve3d::getOffsetSelfIntersections(double distance, const RyGeVector3d& normal,
                                                IntersectionRecordList& list, const RyGeTol& tol) const
{
    const auto [interval, start, end] = getIntervalWithEnds();
    const RyGeImpOffsetCurve3d offset(*this, normal, distance, RyGeImpOffsetCurve3d::Nesting::keep);
    // At distance zero the curve itself is searched, without the detour through an offset.
    const RyGeImpCurve3d& curve = distance != 0.0 ? static_cast<const RyGeImpCurve3d&>(offset) : *this;
    FindOffsetSelfIntersections(curve, interval, normal, list, tol);

    // The place where a closed curve closes is no crossing.
    if (!start.isEqualTo(end, TolNear(start, end, tol))) return !list.isEmpty();
    constexpr double nextToEnd = 0.001;
    const RyGePoint3d seam = curve.evalPoint(interval.lower);
    // The closing place is recognised by its point and by its parameters together, so a true
    // crossing that happens to pass through the seam stays. At most one record goes, and the loop
    // ends there because the indices have shifted.
    for (int i = 0; i < list.recordCount(); ++i) {
        const IntersectionRecord record = list.getRecord(i);
        if (!record.point.isEqualTo(seam, TolNear(seam, record.point, tol)) ||
            !(std::abs(record.paramThis - interval.lower) < nextToEnd) ||
            !(std::abs(record.paramOther - interval.upper) < nextToEnd))
            continue;
        list.removeAt(i);
        break;
    }
    return !list.isEmpty();
}
