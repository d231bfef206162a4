#pragma once

#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/curves/RyGeImpCurve3d.h"

namespace Norvane::Ko::detail {

/// Whether `other` is the one to answer a question about both: composite curves come before splines,
/// these before offset curves, and these before all others.
inline bool IsAnsweredBy(const RyGeImpCurve3d& other, const RyGeImpCurve3d& curve)
{
    for (const int kind : {EntityKind::compositeCurve, EntityKind::spline, EntityKind::offsetCurve}) {
        if (curve.isKindOf(kind, false)) return false;
        if (other.isKindOf(kind, false)) return true;
    }
    return false;
}

/// `normal` or, when it is zero, that of the plane in which both curves lie; zero again when there is none.
RyGeVector3d NormalOfCurves(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, const RyGeVector3d& normal,
                            const RyGeTol& tol = RyGeDefaultTol);

/// Whether two bounded curves run along each other between two of their ends, and whether in one direction.
bool SharesStretch(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, bool& sameDirection, const RyGeTol& tol);

/// Replaces `list` by the stretches that two curves on one carrier share, with `a` as this curve, and by the
/// ends at which they only touch. False when there is neither.
bool FindCurveOverlaps(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, IntersectionRecordList& list,
                       const RyGeTol& tol = RyGeDefaultTol);

/// Sets `plane` to one that holds both curves; false when there is none.
bool CommonPlaneOfCurves(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, RyGeImpPlanarEnt& plane,
                         const RyGeTol& tol = RyGeDefaultTol);

/// Whether planar curves have a plane in common but for the rounding of their coordinates. Far from the
/// origin it tilts the plane of each curve, the more, the smaller the curve is.
bool HaveRoundedPlane(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, RyGeImpPlanarEnt& plane);

/// Whether a plane with this normal holds both curves. They may not tell it by themselves: the smaller and
/// the straighter a curve is, the more rounding tilts its own plane.
bool HavePlaneWithNormal(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, const RyGeVector3d& normal,
                         RyGeImpPlanarEnt& plane, const RyGeTol& tol = RyGeDefaultTol);

/// Removes the pairs of which a point lies beyond the bounds of its curve, `a` or `b`.
void KeepPointsOnBothCurves(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, std::vector<PointPair>& pairs,
                            const RyGeTol& tol = RyGeDefaultTol);

/// Where `a`, prolonged beyond its end, first meets `b`, prolonged before its start: behind `paramA` and
/// before `paramB`. Nothing for parallel lines.
std::optional<CurvePointPair> IntersectExtendedCurves(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b,
                                                      double paramA, double paramB,
                                                      const RyGeVector3d& normal,
                                                      const RyGeTol& tol = RyGeDefaultTol);

}  // namespace Norvane::Ko::detail
