#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/intersection/CurveIntersection.h"

using namespace Norvane::Ko::detail;

bool RyGeImpCurve3d::getIntersectionsWithCurve(const RyGeImpCurve3d& other, const RyGeVector3d& normal,
                                               IntersectionRecordList& list, const RyGeTol& tol) const
{
    if (!list.swapFlag()) {
        // The other curve may have a better way.
        list.setSwapFlag(true);
        const bool isFound = other.getIntersectionsWithCurve(*this, normal, list, tol);
        list.setSwapFlag(false);
        return isFound;
    }
    return FindCurveOverlaps(*this, other, list, tol) ||
           IntersectCurvesGeneric(*this, getInterval(), other, other.getInterval(), normal, list, tol);
}

bool RyGeImpCurve3d::getSelfIntersections(const RyGeInterval& first, const RyGeInterval& second,
                                          const RyGeVector3d& normal, IntersectionRecordList& list,
                                          const RyGeTol& tol) const
{
    return RyGeIntervalEquals(first, second)
               ? FindOffsetSelfIntersections(*this, first, normal, list, tol)
               : IntersectCurvesGeneric(*this, first, *this, second, normal, list, tol);
}

bool RyGeImpCurve3d::getOffsetSelfIntersections(double distance, const RyGeVector3d& normal,
                                                IntersectionRecordList& list, const RyGeTol& tol) const
{
    const auto [interval, start, end] = getIntervalWithEnds();
    if (distance != 0.0) std::abort();  // until offset curves are there
    const RyGeImpCurve3d& curve = *this;
    FindOffsetSelfIntersections(curve, interval, normal, list, tol);

    // The place where a closed curve closes is no crossing.
    if (!start.isEqualTo(end, TolNear(start, end, tol))) return !list.isEmpty();
    constexpr double nextToEnd = 0.001;
    const RyGePoint3d seam = curve.evalPoint(interval.lower);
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
