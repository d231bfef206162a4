/*
 * Finds where a NURBS curve meets another curve or itself, and where its offset meets itself. The
 * curve is taken apart into pieces, the pieces are intersected one by one, and what they yield is
 * gathered into one list without repeated records. A curve that is asked to meet itself goes to
 * the offset method with distance 0, which compares the pieces in pairs. At other distances, the
 * parts are strung into a composite curve whose results are translated back to parameters of the
 * parts.
 */
#include <cmath>

#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/intersection/CurveIntersection.h"
#include "norvane/geometry/offset/NurbOffset.h"

using namespace Norvane::Ko::detail;

namespace {

using Pieces = std::vector<std::unique_ptr<RyGeImpCurve3d>>;

/// Adds what the other list holds and this one doesn't.
void AppendNew(const IntersectionRecordList& found, IntersectionRecordList& list, const RyGeImpCurve3d& a,
               const RyGeImpCurve3d& b, const RyGeTol& tol)
{
    for (int i = 0; i < found.recordCount(); ++i) {
        const IntersectionRecord record = found.getRecord(i);
        // A meeting at a joint can turn up for both pieces that end there, so each record is
        // checked against those already listed.
        if (!HasMeeting(list, record, a, b, tol)) list.append(record);
    }
    for (int i = 0; i < found.overlapCount(); ++i)
        list.appendOverlap(found.getOverlap(i));
}

/// The parts of a curve that have a side all along, which its offset needs: it is cut at corners and where it
/// stands still, and made to move at the ends. None when there is nothing to cut or to mend.
Pieces PartsWithSides(const RyGeImpNurbCurve3d& curve, const RyGeTol& tol)
{
    const auto standsStill = [&](double param) {
        RyGeVector3d velocity;
        curve.evalPointAndDerivs(param, {&velocity, 1});
        return velocity.isEqualTo(RyGeZeroVector3d, tol);
    };
    std::vector<double> cuts = curve.getStretches();
    // Only the places where the velocity vanishes within tol remain as cuts.
    std::erase_if(cuts, [&](double param) { return !standsStill(param); });

    Pieces parts;
    bool isMended = false;
    const auto append = [&](std::unique_ptr<RyGeImpCurve3d> part) {
        auto mended = RepairDegenerateSplineEnds(static_cast<const RyGeImpNurbCurve3d&>(*part), tol);
        isMended |= mended != nullptr;
        parts.push_back(mended ? std::move(mended) : std::move(part));
    };
    Pieces smooth = curve.getComponentCurves();
    // Without components, the whole curve serves as the only piece, but just when there is a place
    // to cut. Otherwise the loop has nothing to do and the result stays empty.
    if (smooth.empty() && !cuts.empty()) smooth.push_back(CopyOf<RyGeImpCurve3d>(curve));
    for (std::unique_ptr<RyGeImpCurve3d>& rest : smooth) {
        // The rest shrinks to what lies behind the last cut, so the cuts have to ascend. A cut too
        // close to an end of the piece gives no halves and is skipped.
        for (const double cut : cuts) {
            CurvePieces halves = rest->splitAtParam(cut);
            if (!halves.first || !halves.second) continue;
            append(std::move(halves.first));
            rest = std::move(halves.second);
        }
        append(std::move(rest));
    }
    // A single part that needed no mending is the curve itself. The empty result sends the caller
    // to the base class.
    if (parts.size() < 2 && !isMended) parts.clear();
    return parts;
}

/// Removes the place where the end of one piece is the start of another one.
void RemoveJoint(double end, double start, double length, IntersectionRecordList& list)
{
    constexpr double nextToJoint = 1e-6;
    // Going backwards keeps the indices that are still to be visited valid after a removal.
    for (int i = list.recordCount() - 1; i >= 0; --i) {
        const IntersectionRecord record = list.getRecord(i);
        // Both parameters have to lie at the joint, so a crossing that has just one of them there
        // stays. With a length of 10, the reach is 1e-5, measured in parameters and not in
        // distance.
        if (std::abs(record.paramThis - end) < nextToJoint * length &&
            std::abs(record.paramOther - start) < nextToJoint * length)
            list.removeAt(i);
    }
}

/// Where the offset of a curve with such parts meets itself.
bool IntersectOffsetOfParts(Pieces parts, double distance, const RyGeVector3d& normal,
                            IntersectionRecordList& list, const RyGeTol& tol)
{
    RyGeImpCompositeCurve3d path;
    for (std::unique_ptr<RyGeImpCurve3d>& part : parts)
        path.append(std::move(part));
    IntersectionRecordList found;
    path.getOffsetSelfIntersections(distance, normal, found, tol);
    list.clear();
    for (int i = 0; i < found.recordCount(); ++i) {
        IntersectionRecord record = found.getRecord(i);
        // The records count along the composite path, but the caller expects parameters of the
        // curve. The parts keep those, as splitting doesn't renumber them.
        record.paramThis = path.placeOf(record.paramThis).parameter;
        record.paramOther = path.placeOf(record.paramOther).parameter;
        list.append(record);
    }
    return !list.isEmpty();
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
        // Each partial list has to order its two curves as the caller's list does, or the records
        // couldn't be compared and merged.
        found.setSwapFlag(list.swapFlag());
        // The qualified call bypasses the virtual override, which would take the piece apart
        // again.
        static_cast<const RyGeImpNurbCurve3d&>(*piece).RyGeImpCurve3d::getIntersectionsWithCurve(
            other, normal, found, tol);
        AppendNew(found, list, *this, other, tol);
    }
    return !list.isEmpty();
}

bool RyGeImpNurbCurve3d::getOffsetSelfIntersections(double distance, const RyGeVector3d& normal,
                                                    IntersectionRecordList& list, const RyGeTol& tol) const
{
    // At distance 0 a corner or a standstill needs no side, so the plain components will do.
    Pieces pieces = distance == 0.0 ? getComponentCurves() : PartsWithSides(*this, tol);
    if (pieces.empty()) return RyGeImpCurve3d::getOffsetSelfIntersections(distance, normal, list, tol);
    if (distance != 0.0) return IntersectOffsetOfParts(std::move(pieces), distance, normal, list, tol);
    list.clear();
    const double width = interval_.upper - interval_.lower;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        IntersectionRecordList found;
        pieces[i]->getOffsetSelfIntersections(0.0, normal, found, tol);
        AppendNew(found, list, *this, *this, tol);
        for (std::size_t j = i + 1; j < pieces.size(); ++j) {
            pieces[i]->getIntersectionsWithCurve(*pieces[j], normal, found, tol);
            // Neighbours share the joint between them by construction, which is no meeting of the
            // curve with itself.
            if (j == i + 1)
                RemoveJoint(pieces[i]->getInterval().upper, pieces[j]->getInterval().lower, width, found);
            // On a closed curve, the first and the last piece also touch where the end returns to
            // the start. With just two pieces, both removals apply to the same pair.
            if (i == 0 && j + 1 == pieces.size() && isClosed(tol))
                RemoveJoint(interval_.lower, interval_.upper, width, found);
            AppendNew(found, list, *this, *this, tol);
        }
    }
    return !list.isEmpty();
}
