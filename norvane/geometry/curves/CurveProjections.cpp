/*
 * Measures closeness between curves as seen along a direction, and projects curves onto planes.
 * Two curves are first flattened along the direction, the closest points are found between the
 * flat copies, and each is then carried back to its own curve by a line of sight through it. A
 * zero direction falls back to ordinary distance in space.
 */
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

using namespace Norvane::Ko::detail;

namespace {

// The upper end wins when both exist; a curve without ends is taken at parameter 0.
CurvePoint AnyPointOf(const RyGeImpCurve3d& curve)
{
    const RyGeInterval interval = curve.getInterval();
    double param = 0.0;
    if (interval.boundedBelow) param = interval.lower;
    if (interval.boundedAbove) param = interval.upper;
    return {param, curve.evalPoint(param)};
}

}  // namespace

CurvePoint RyGeImpCurve3d::getProjectedClosestPointToPoint(const RyGePoint3d& point,
                                                           const RyGeVector3d& direction,
                                                           const RyGeTol& tol) const
{
    if (direction.isEqualTo(RyGeZeroVector3d)) return getClosestPointToPoint(point, tol);
    // The distance from this line is the distance seen along the direction, so how deep the point
    // lies does not matter.
    const RyGeImpLinearEnt3d lineOfSight(point, direction.normalized(), false, false);
    return getClosestPointsToCurve(lineOfSight, tol).onThis;
}

CurvePointPair RyGeImpCurve3d::getProjectedClosestPointsToCurve(const RyGeImpCurve3d& other,
                                                                const RyGeVector3d& direction,
                                                                const RyGeTol& tol) const
{
    if (direction.isEqualTo(RyGeZeroVector3d)) return getClosestPointsToCurve(other, tol);

    // Any plane square to the direction would do, since shifting it along the direction leaves the
    // distances within the projection alone.
    const RyGeImpPlanarEnt plane(RyGeOrigin3d, direction);
    const auto projectionOfThis = projectOnPlane(plane, direction, tol);
    const auto projectionOfOther = other.projectOnPlane(plane, direction, tol);
    // The cast gives null when the projection has shrunk to something that is no curve, such as a
    // point.
    const auto* curve = dynamic_cast<const RyGeImpCurve3d*>(projectionOfThis.get());
    const auto* otherCurve = dynamic_cast<const RyGeImpCurve3d*>(projectionOfOther.get());
    if (curve != nullptr && otherCurve != nullptr) {
        const CurvePointPair projected = curve->getClosestPointsToCurve(*otherCurve, tol);
        // Only the points are taken from the flat copies; the parameters are found anew on the
        // real curves.
        return {getProjectedClosestPointToPoint(projected.onThis.point, direction, tol),
                other.getProjectedClosestPointToPoint(projected.onOther.point, direction, tol)};
    }
    // All points of a curve that looks like a point are equally close.
    if (curve == nullptr) {
        const CurvePoint onThis = AnyPointOf(*this);
        return {onThis, other.getProjectedClosestPointToPoint(onThis.point, direction, tol)};
    }
    const CurvePoint onOther = AnyPointOf(other);
    return {getProjectedClosestPointToPoint(onOther.point, direction, tol), onOther};
}

std::optional<CurvePoint> RyGeImpCurve3d::pointFromProjection(const RyGePoint3d& projected,
                                                              const RyGeImpPlanarEnt& plane,
                                                              const RyGeVector3d& direction,
                                                              const RyGeTol& tol) const
{
    if (direction.isPerpendicularWithin(PlaneNormal(plane))) return std::nullopt;
    // The closest point exists even if the curve does not pass over `projected`, so it is
    // projected again and compared. For a line along x at z = 3, seen along z onto z = 0, (2, 0,
    // 0) leads to (2, 0, 3). From (2, 1, 0) the same point is found, but it lands 1 away and
    // nothing is returned.
    const CurvePoint source = getProjectedClosestPointToPoint(projected, direction, tol);
    const RyGePoint3d landing = source.point.projectAlong(plane, direction);
    if (!landing.isEqualTo(projected, TolNear(source.point, projected, tol))) return std::nullopt;
    return source;
}

std::unique_ptr<RyGeImpEntity3d> RyGeImpCurve3d::projectOnPlane(const RyGeImpPlanarEnt& plane,
                                                                const RyGeVector3d& direction,
                                                                const RyGeTol& tol) const
{
    // A direction within the plane never reaches it, hence null.
    if (direction.isPerpendicularWithin(PlaneNormal(plane))) return nullptr;
    auto projection = CopyOf<RyGeImpCurve3d>(*this);
    // The type is reset before the transformation, which may squash the copy into a shape its old
    // type does not cover.
    projection->setTypeCode(type(false));  // no longer a circle, or in the plane z = 0
    projection->transformBy(RyGeMatrix3d::makeParallelProjection(plane, direction));
    std::unique_ptr<RyGeImpEntity3d> degenerate = projection->getDegenerateEntity(tol);
    return degenerate ? std::move(degenerate) : std::move(projection);
}
