/*
 * Finds where the offset of a composite curve or polyline meets itself, in parameters of the
 * original curve. `MovedSides` offsets each side separately, gathers the results in one composite
 * without corner joins and intersects that with itself. Each parameter found is then led back
 * through the component and its link to the chain of the original curve. At distance 0 no sides
 * are moved and the curve is intersected with itself directly.
 */
#include "norvane/geometry/composite/CompositeIntersection.h"
#include "norvane/geometry/composite/CurveChain.h"
#include "norvane/geometry/offset/RyGeImpOffsetCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

namespace Norvane::Ko::detail {
namespace {

bool IsLineOrArc(const RyGeImpEntity3d& entity)
{
    return entity.isKindOf(EntityKind::linearEntity, false) ||
           entity.isKindOf(EntityKind::ellipticalArc, false);
}

/// The offsets of the sides of a curve, with nothing between them. Each one runs with the parameter of its
/// side.
class MovedSides {
public:
    MovedSides(const RyGeImpCurve3d& curve, double distance, const RyGeVector3d& normal, const RyGeTol& tol)
        : chain_(curve), sides_(chain_.partsWithin(curve.getInterval()))
    {
        for (const ChainPart& side : sides_) {
            const int count = moved_.componentCount();
            moved_.append(offsetOf(*side.curve, distance, normal, tol));
            // A side whose offset `append` leaves out gets no entry, so `links_[k]` keeps matching
            // component k. If the second of three sides is dropped, the links are those of the
            // first and third.
            if (moved_.componentCount() > count) links_.push_back(side.link);
        }
    }

    void intersect(const RyGeVector3d& normal, IntersectionRecordList& list, const RyGeTol& tol) const
    {
        IntersectionRecordList found;
        // Both parameters of a record refer to `moved_` at first, hence the conversion of each
        // below.
        moved_.getIntersectionsWithCurve(moved_, normal, found, tol);
        for (int i = 0; i < found.recordCount(); ++i) {
            IntersectionRecord record = found.getRecord(i);
            record.paramThis = paramOf(record.paramThis);
            record.paramOther = paramOf(record.paramOther);
            list.append(record);
        }
        for (int i = 0; i < found.overlapCount(); ++i) {
            OverlapRecord overlap = found.getOverlap(i);
            for (RyGeInterval* interval : {&overlap.onThis, &overlap.onOther})
                *interval = {paramOf(interval->lower), paramOf(interval->upper)};
            list.appendOverlap(overlap);
        }
    }

private:
    static std::unique_ptr<RyGeImpCurve3d> offsetOf(const RyGeImpCurve3d& side, double distance,
                                                    const RyGeVector3d& normal, const RyGeTol& tol)
    {
        // Offsets of lines and circles are such themselves, which meet others in closed form.
        if (IsLineOrArc(side)) {
            // The result counts if it is a line or an arc again. With no offset, or one of another
            // kind such as a point, the general offset curve below takes over.
            CurveOffset offset = side.makeOffsetCurve(distance, normal, OffsetCorner::open, tol);
            if (offset.entity != nullptr && IsLineOrArc(*offset.entity))
                return std::unique_ptr<RyGeImpCurve3d>(static_cast<RyGeImpCurve3d*>(offset.entity.release()));
        }
        // Normal and distance come in the opposite order to `makeOffsetCurve`.
        return std::make_unique<RyGeImpOffsetCurve3d>(side, normal, distance,
                                                      RyGeImpOffsetCurve3d::Nesting::keep);
    }

    /// The parameter of the curve at which a place of `moved_` belongs.
    double paramOf(double param) const
    {
        const RyGeImpCompositeCurve3d::Place place = moved_.placeOf(param);
        // The component's parameter is handed to the chain unchanged. This works because a moved
        // side keeps the parameter of its side, a rule that whatever `offsetOf` returns has to
        // follow.
        return chain_.paramAt(links_[place.component], place.parameter);
    }

    // The order of these members matters. `sides_` is computed from `chain_` in the initializer
    // list, and `moved_`, declared later, is destroyed before the sides from which its offset
    // curves were made.
    CurveChain chain_;
    std::vector<ChainPart> sides_;
    RyGeImpCompositeCurve3d moved_;
    std::vector<int> links_;  // of the chain, for each component of `moved_`
};

/// Where an offset meets itself depends on its sides alone, not on what would join them at the corners.
bool IntersectMovedSides(const RyGeImpCurve3d& curve, double distance, const RyGeVector3d& normal,
                         IntersectionRecordList& list, const RyGeTol& tol)
{
    // `intersect` just appends, so records from an earlier use would otherwise remain and spoil
    // the answer below.
    list.clear();
    MovedSides(curve, distance, normal, tol).intersect(normal, list, tol);
    return !list.isEmpty();
}

}  // namespace
}  // namespace Norvane::Ko::detail

using Norvane::Ko::detail::IntersectMovedSides;

bool RyGeImpCompositeCurve3d::getOffsetSelfIntersections(double distance, const RyGeVector3d& normal,
                                                         IntersectionRecordList& list,
                                                         const RyGeTol& tol) const
{
    // Callers can pass 0 to ask where the curve itself crosses.
    if (distance == 0.0) return getIntersectionsWithCurve(*this, normal, list, tol);
    return IntersectMovedSides(*this, distance, normal, list, tol);
}

bool RyGeImpPolyline3d::getOffsetSelfIntersections(double distance, const RyGeVector3d& normal,
                                                   IntersectionRecordList& list, const RyGeTol& tol) const
{
    if (distance == 0.0) return getIntersectionsWithCurve(*this, normal, list, tol);
    return IntersectMovedSides(*this, distance, normal, list, tol);
}
