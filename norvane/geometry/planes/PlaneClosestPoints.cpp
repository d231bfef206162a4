/*
 * Finds the closest points between a plane, bounded or not, and a point, a curve or another
 * surface. The first try is the foot on the unbounded plane or a real crossing; where that fails
 * or lies outside the bounds, the sides of the plane are searched. Lines have a direct answer,
 * other curves go through a search along the curve, and two planes are reduced to the sides of
 * each against the other. In each pair `onThis` belongs to the object that was asked, so pairs
 * from a call on the other object are swapped.
 */
#include "norvane/geometry/arcs/ArcIntersections.h"
#include "norvane/geometry/curves/ClosestPoints.h"
#include "norvane/geometry/planes/PlaneIntersections.h"

using namespace Norvane::Ko::detail;

namespace {

/// Keeps the closest of the pairs that it is shown, the first one of equals.
struct ClosestPair {
    std::optional<PointPair> pair;

    void consider(const PointPair& candidate)
    {
        if (!pair || candidate.distance() < pair->distance()) pair = candidate;
    }
};

}  // namespace

RyGePoint3d RyGeImpPlanarEnt::closestPointToPoint(const RyGePoint3d& point, const RyGeTol& tol) const
{
    const RyGePoint3d foot = FootOnPlane(*this, point);
    // The area is convex, so when the foot lies outside it the closest point is on a side.
    return isWithinBounds(foot, tol) ? foot : closestBoundaryPointToPoint(point, tol).value_or(foot);
}

std::optional<RyGePoint3d> RyGeImpPlanarEnt::closestBoundaryPointToPoint(const RyGePoint3d& point,
                                                                         const RyGeTol& tol) const
{
    ClosestPair closest;
    for (const std::optional<RyGeImpLinearEnt3d>& side : getBoundaryCurves()) {
        // The given point is the same in each pair, so the pairs compare by the distance of the
        // sides from it.
        if (side) closest.consider({side->closestPointToPoint(point, tol), point});
    }
    if (!closest.pair) return std::nullopt;
    return closest.pair->onThis;
}

std::optional<PointPair> RyGeImpPlanarEnt::closestBoundaryPointToCurve(const RyGeImpCurve3d& curve,
                                                                       const RyGeTol& tol) const
{
    ClosestPair closest;
    for (const std::optional<RyGeImpLinearEnt3d>& side : getBoundaryCurves()) {
        if (!side) continue;
        const CurvePointPair pair = side->getClosestPointsToCurve(curve, tol);
        closest.consider({pair.onThis.point, pair.onOther.point});
    }
    return closest.pair;
}

PointPair RyGeImpPlanarEnt::getClosestPointsToCurve(const RyGeImpCurve3d& curve, const RyGeTol& tol) const
{
    if (curve.isKindOf(EntityKind::linearEntity, false))
        return closestPointsToLine(static_cast<const RyGeImpLinearEnt3d&>(curve), tol);

    if (curve.isKindOf(EntityKind::ellipticalArc, false)) {
        const ArcCrossings crossings =
            IntersectEllipArcPlane(static_cast<const RyGeImpEllipArc3d&>(curve), *this, tol);
        // A crossing counts as distance zero, and the first one is taken. An arc that doesn't
        // cross within the bounds goes on to the search below.
        if (crossings.count > 0) return {crossings.points[0], crossings.points[0]};
    }

    const auto sides = getBoundaryCurves();
    // Tells the search where the closest point of the plane is for a point of the curve, and how
    // fast it moves along with that point. Within the bounds this is the velocity without its part
    // along the normal.
    const auto footOn = [&](const RyGePoint3d& point, const RyGeVector3d& velocity) -> MovingFoot {
        const RyGePoint3d foot = FootOnPlane(*this, point);
        if (isWithinBounds(foot, tol)) return {foot, velocity - velocity.dotProduct(normal_) * normal_};
        const RyGeImpLinearEnt3d* nearest = nullptr;
        for (const std::optional<RyGeImpLinearEnt3d>& side : sides) {
            // A foot outside the bounds means that there is at least one side, so `nearest` gets
            // set. Measuring from the point instead of its foot gives the same order, as the
            // height above the plane is common to the sides.
            if (side &&
                (!nearest || side->distanceToPoint(point, tol) < nearest->distanceToPoint(point, tol)))
                nearest = &*side;
        }
        return FootOnLine(*nearest)(point, velocity);
    };
    const RyGePoint3d onCurve = ClosestPointToObject(curve, footOn, tol).point;
    return {closestPointToPoint(onCurve, tol), onCurve};
}

PointPair RyGeImpPlanarEnt::closestPointsToLine(const RyGeImpLinearEnt3d& line, const RyGeTol& tol) const
{
    // Rounding lets even a parallel line cross the plane, somewhere far away.
    RyGePoint3d crossing;
    if (!LineParallelToPlane(*this, line, tol) && IntersectPlaneLine(*this, line, crossing, tol))
        return {crossing, crossing};

    // Otherwise one of the two points lies on the border of the plane or is an end of the line, unless an
    // endless line runs along the plane without meeting the border.
    ClosestPair closest{closestBoundaryPointToCurve(line, tol)};
    const auto [interval, start, end] = line.getIntervalWithEnds();
    if (interval.boundedBelow) closest.consider({closestPointToPoint(start, tol), start});
    if (interval.boundedAbove) closest.consider({closestPointToPoint(end, tol), end});
    // An endless line that runs along an unbounded plane is equally far everywhere, so its origin
    // will do. This also ensures that there is a pair: a line with an end has already given one.
    if (!interval.boundedBelow && !interval.boundedAbove)
        closest.consider({closestPointToPoint(line.origin(), tol), line.origin()});
    return *closest.pair;
}

PointPair RyGeImpPlanarEnt::getClosestPointsToSurface(const RyGeImpSurface& other, const RyGeTol& tol) const
{
    if (!other.isKindOf(EntityKind::planarEntity, false)) {
        const PointPair seenFromOther = other.getClosestPointsToSurface(*this, tol);
        return {seenFromOther.onOther, seenFromOther.onThis};
    }
    const auto& plane = static_cast<const RyGeImpPlanarEnt&>(other);
    RyGeImpLinearEnt3d common;
    // Planes that share a line or a part of one have distance zero. Otherwise a closest pair has a
    // point on a side of one of them, unless both are unbounded.
    if (IntersectPlanes(*this, plane, common, tol)) return {common.origin(), common.origin()};

    ClosestPair closest;
    for (const std::optional<RyGeImpLinearEnt3d>& side : getBoundaryCurves()) {
        if (!side) continue;
        const PointPair pair = plane.getClosestPointsToCurve(*side, tol);
        // Here the other plane was asked, so its `onThis` is the point on `plane`.
        closest.consider({pair.onOther, pair.onThis});
    }
    for (const std::optional<RyGeImpLinearEnt3d>& side : plane.getBoundaryCurves()) {
        if (side) closest.consider(getClosestPointsToCurve(*side, tol));
    }
    // Without a side on either plane the two are parallel, and the origin of one is as good as
    // other points.
    return closest.pair.value_or(PointPair{closestPointToPoint(plane.origin_, tol), plane.origin_});
}
