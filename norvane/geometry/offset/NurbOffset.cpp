#include "norvane/geometry/offset/NurbOffset.h"

#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/lines/RyGeImpLinearEnt3d.h"
#include "norvane/geometry/offset/OffsetResult.h"

namespace Norvane::Ko::detail {

namespace {

/// Whether the curve stands still somewhere, so that it has no side there. A curve of segments never turns
/// back between its corners.
bool HasNoDirection(const RyGeImpNurbCurve3d& curve, const RyGeTol& tol)
{
    return curve.degree() == 1 ? curve.RyGeImpSplineEnt3d::getDegenerateEntity(tol) != nullptr
                               : curve.isDegenerate(tol);
}

/// Lays the control points that coincide with the first or the last one out towards the next different one.
bool RepairSplineEnd(RyGeImpNurbCurve3d& curve, bool atStart, const RyGeTol& tol)
{
    const int count = curve.controlPointCount();
    const auto indexOf = [&](int k) { return atStart ? k : count - 1 - k; };
    const RyGeInterval range = curve.knotRange();
    RyGeVector3d velocity;
    curve.evalPointAndDerivs(atStart ? range.lower : range.upper, {&velocity, 1});
    if (!velocity.isEqualTo(RyGeZeroVector3d, tol)) return false;

    const RyGePoint3d end = curve.controlPointAt(indexOf(0));
    int next = 1;
    while (next < count && curve.controlPointAt(indexOf(next)).isEqualTo(end, tol))
        ++next;
    if (next == 1 || next == count) return false;
    constexpr double partOfWay = 0.001;
    const RyGeVector3d step = partOfWay * (curve.controlPointAt(indexOf(next)) - end);
    for (int k = 1; k < next; ++k)
        curve.setControlPointAt(indexOf(k), curve.controlPointAt(indexOf(k)) + k * step);
    return true;
}

/// The offset of a closed curve opens where the curve has a slight corner at its seam. If it opens by no more
/// than a trifle: a copy that is smooth there.
std::unique_ptr<RyGeImpNurbCurve3d> PrepareClosedNurbsForOffset(const RyGeImpNurbCurve3d& curve,
                                                                double distance, const RyGeVector3d& normal,
                                                                const RyGeTol& tol)
{
    constexpr double trifle = 1e-6;
    double period;
    if (curve.isPeriodic(period, true) || !curve.isClosed(tol)) return nullptr;
    const RyGeImpOffsetCurve3d offset(curve, normal, distance);
    const IntervalWithEnds ends = offset.getIntervalWithEnds();
    if (offset.isClosed(tol) || ends.start.distanceTo(ends.end) > trifle) return nullptr;

    const int last = curve.controlPointCount() - 1;
    if (last < 3) return nullptr;
    const RyGePoint3d start = curve.controlPointAt(0), second = curve.controlPointAt(1);
    const RyGePoint3d beforeLast = curve.controlPointAt(last - 1), end = curve.controlPointAt(last);
    const RyGeTol near = TolNear(start, end, tol);
    if (!start.isEqualTo(end, near) || start.isEqualTo(second, near) || end.isEqualTo(beforeLast, near))
        return nullptr;
    const RyGePoint3d foot =
        RyGeImpLinearEnt3d(start, second - start, false, false).closestPointToPoint(beforeLast);
    if (foot.distanceTo(beforeLast) > trifle) return nullptr;
    auto smooth = CopyOf<RyGeImpNurbCurve3d>(curve);
    smooth->setControlPointAt(last - 1, foot);
    smooth->setControlPointAt(last, start);
    return smooth;
}

}  // namespace

std::unique_ptr<RyGeImpNurbCurve3d> RepairDegenerateSplineEnds(const RyGeImpNurbCurve3d& curve,
                                                               const RyGeTol& tol)
{
    if (curve.controlPointCount() == 0 || !HasNoDirection(curve, tol)) return nullptr;
    auto repaired = CopyOf<RyGeImpNurbCurve3d>(curve);
    const bool isStartRepaired = RepairSplineEnd(*repaired, true, tol);
    const bool isEndRepaired = RepairSplineEnd(*repaired, false, tol);
    if (!(isStartRepaired || isEndRepaired) || HasNoDirection(*repaired, tol)) return nullptr;
    return repaired;
}

}  // namespace Norvane::Ko::detail

using namespace Norvane::Ko::detail;

CurveOffset RyGeImpNurbCurve3d::makeOffsetCurve(double distance, const RyGeVector3d& normal,
                                                OffsetCorner corner, const RyGeTol& tol) const
{
    RyGeImpCompositeCurve3d path;
    for (std::unique_ptr<RyGeImpCurve3d>& piece : getComponentCurves())
        path.append(std::move(piece));
    // A corner just beside an end leaves a piece without a length and the rest, which has the same corner.
    if (path.componentCount() > 1) {
        if (is2d()) path.setTypeCode(-EntityKind::compositeCurve2d);
        CurveOffset result = path.makeOffsetCurve(distance, normal, corner, tol);
        if (result.entity) LinkObjects(*result.entity, *this, RelationRule::derivedCurve);
        return result;
    }

    std::unique_ptr<RyGeImpNurbCurve3d> repaired;
    if (HasNoDirection(*this, tol)) {
        repaired = RepairDegenerateSplineEnds(*this, tol);
        if (!repaired) return {};
    } else {
        repaired = PrepareClosedNurbsForOffset(*this, distance, normal, tol);
    }
    if (!repaired) return RyGeImpCurve3d::makeOffsetCurve(distance, normal, corner, tol);
    CurveOffset result = repaired->RyGeImpCurve3d::makeOffsetCurve(distance, normal, corner, tol);
    ReleaseIfUnowned(std::move(repaired));  // from here on it lives for its offset
    return result;
}
