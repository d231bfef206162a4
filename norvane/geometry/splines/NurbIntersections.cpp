#include <cmath>

#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

using namespace Norvane::Ko::detail;

namespace {

using Pieces = std::vector<std::unique_ptr<RyGeImpCurve3d>>;

/// Adds what the other list holds and this one doesn't.
void AppendNew(const IntersectionRecordList& found, IntersectionRecordList& list, const RyGeTol& tol)
{
    for (int i = 0; i < found.recordCount(); ++i) {
        const IntersectionRecord record = found.getRecord(i);
        if (!list.hasRecord(record.point, record.paramThis, record.paramOther, tol)) list.append(record);
    }
    for (int i = 0; i < found.overlapCount(); ++i)
        list.appendOverlap(found.getOverlap(i));
}

/// Removes the place where the end of one piece is the start of another one.
void RemoveJoint(double end, double start, double length, IntersectionRecordList& list)
{
    constexpr double nextToJoint = 1e-6;
    for (int i = list.recordCount() - 1; i >= 0; --i) {
        const IntersectionRecord record = list.getRecord(i);
        if (std::abs(record.paramThis - end) < nextToJoint * length &&
            std::abs(record.paramOther - start) < nextToJoint * length)
            list.removeAt(i);
    }
}

}  // namespace

bool RyGeImpNurbCurve3d::getIntersectionsWithCurve(const RyGeImpCurve3d& other, const RyGeVector3d& normal,
                                                   IntersectionRecordList& list, const RyGeTol& tol) const
{
    if (&other == this) return getOffsetSelfIntersections(0.0, normal, list, tol);
    const Pieces pieces = getComponentCurves();
    if (pieces.size() < 2) return RyGeImpCurve3d::getIntersectionsWithCurve(other, normal, list, tol);
    list.clear();
    for (const auto& piece : pieces) {
        IntersectionRecordList found;
        found.setSwapFlag(list.swapFlag());
        static_cast<const RyGeImpNurbCurve3d&>(*piece).RyGeImpCurve3d::getIntersectionsWithCurve(
            other, normal, found, tol);
        AppendNew(found, list, tol);
    }
    return !list.isEmpty();
}

bool RyGeImpNurbCurve3d::getOffsetSelfIntersections(double distance, const RyGeVector3d& normal,
                                                    IntersectionRecordList& list, const RyGeTol& tol) const
{
    const Pieces pieces = distance == 0.0 ? getComponentCurves() : Pieces();
    if (pieces.size() < 2) return RyGeImpCurve3d::getOffsetSelfIntersections(distance, normal, list, tol);
    list.clear();
    const double width = interval_.upper - interval_.lower;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        IntersectionRecordList found;
        pieces[i]->getOffsetSelfIntersections(0.0, normal, found, tol);
        AppendNew(found, list, tol);
        for (std::size_t j = i + 1; j < pieces.size(); ++j) {
            pieces[i]->getIntersectionsWithCurve(*pieces[j], normal, found, tol);
            if (j == i + 1)
                RemoveJoint(pieces[i]->getInterval().upper, pieces[j]->getInterval().lower, width, found);
            if (i == 0 && j + 1 == pieces.size() && isClosed(tol))
                RemoveJoint(interval_.lower, interval_.upper, width, found);
            AppendNew(found, list, tol);
        }
    }
    return !list.isEmpty();
}
