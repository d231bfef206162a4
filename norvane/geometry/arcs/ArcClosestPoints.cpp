#include <cmath>

#include "norvane/geometry/arcs/ArcIntersections.h"
#include "norvane/geometry/arcs/EllipEquation.h"
#include "norvane/geometry/curves/ClosestPoints.h"
#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

using namespace Norvane::Ko::detail;

namespace {

/// The angle at which the ellipse (cos(a), b sin(a)), with b < 1, is closest to a point (x, y) of the first
/// quadrant. With `isAcross`, the other place where the distance has a minimum: it lies across the long axis,
/// at minus the angle. None for a point outside the evolute.
std::optional<double> AngleOfFoot(double x, double y, double b, bool isAcross)
{
    constexpr double besideAxis = 1e-10;
    const double e = (1.0 - b) * (1.0 + b), q = b * y;
    if (q <= besideAxis * b * b) return std::acos(std::min(x / e, 1.0));
    if (isAcross && !(std::cbrt(x * x) + std::cbrt(q * q) < std::cbrt(e * e))) return std::nullopt;

    // The cosine is x / (e + s) and the sine q / s, for the s at which their squares add up to 1. The sum
    // falls ever more slowly up to there, so that Newton's steps from below never go too far.
    constexpr int mostSteps = 100;
    const double side = isAcross ? -1.0 : 1.0;
    double s = isAcross ? q : std::max(q, x - e);
    for (int step = 0; step < mostSteps; ++step) {
        const double cosine = x / (e + side * s), sine = q / s;
        const double excess = cosine * cosine + sine * sine - 1.0;
        const double next = s + 0.5 * excess / (side * cosine * cosine / (e + side * s) + sine * sine / s);
        if (!(next > s)) break;
        s = next;
    }
    return std::atan2(q / s, x / (e + side * s));
}

/// The parameter at which the whole ellipse is closest to a point, which is given by its distances from the
/// centre along the axes; with `isAcross`, that of the other minimum of the distance. None when the arc
/// doesn't reach there.
std::optional<double> ParamOfFoot(const RyGeImpEllipArc3d& arc, const RyGeVector2d& p, bool isAcross,
                                  const RyGeTol& tol)
{
    const double a = arc.majorRadius(), b = arc.minorRadius(), longer = std::max(a, b);
    double angle;
    if (std::abs(a - b) <= tol.pointTol * longer) {
        if (isAcross || p.length() <= tol.pointTol) return std::nullopt;
        angle = std::atan2(p.y, p.x);
    } else {
        const double x = std::abs(p.x) / longer, y = std::abs(p.y) / longer;
        const std::optional<double> foot =
            a > b ? AngleOfFoot(x, y, b / a, isAcross) : AngleOfFoot(y, x, a / b, isAcross);
        if (!foot) return std::nullopt;
        angle = a > b ? *foot : 0.25 * fullTurn - *foot;
        if ((p.x < 0.0) != (isAcross && a < b)) angle = 0.5 * fullTurn - angle;
        if ((p.y < 0.0) != (isAcross && a > b)) angle = -angle;
    }
    double param = angle - arc.referenceAngle();
    if (!WrapEllipArcParam(arc.startParam(), arc.endParam(), param)) return std::nullopt;
    return param;
}

}  // namespace

CurvePoint RyGeImpEllipArc3d::getClosestPointToPoint(const RyGePoint3d& point, const RyGeTol& tol) const
{
    const RyGeVector2d p = inPlane(point - centre_);
    if (const std::optional<double> foot = ParamOfFoot(*this, p, false, tol))
        return {*foot, evalPoint(*foot)};

    const auto distanceAt = [&](double param) { return (inPlane(fromCentre(param)) - p).length(); };
    double closest = distanceAt(endParam_) < distanceAt(startParam_) ? endParam_ : startParam_;
    const std::optional<double> across = ParamOfFoot(*this, p, true, tol);
    if (across && distanceAt(*across) < distanceAt(closest)) closest = *across;
    return {closest, evalPoint(closest)};
}

bool RyGeImpEllipArc3d::getPerpendicularFoot(const RyGePoint3d& point, double& param,
                                             const RyGeTol& tol) const
{
    const RyGeVector3d toPoint = point - centre_;
    const double height = std::abs(toPoint.dotProduct(normal()));
    if (IsCircular(*this, tol) && !(height <= TolNear(centre_, point, tol).pointTol)) return false;

    // The way to the point has no part along the velocity. Lengths are in units of the longer radius.
    const double scale = 1.0 / std::max(majorRadius_, minorRadius_);
    const double a = scale * majorRadius_, b = scale * minorRadius_;
    const RyGeVector2d p = scale * inPlane(toPoint);
    const EllipEquation equation = {0.0, (a - b) * (a + b), 0.0, b * p.y, -a * p.x, 0.0};

    const auto turnFromStart = [start = param, isClosed = isClosed(tol)](double foot) {
        return std::abs(isClosed ? std::remainder(foot - start, fullTurn) : foot - start);
    };
    double smallestTurn = HUGE_VAL;
    for (const double angle : SolveEllipEquation(equation, tol.pointTol)) {
        const double foot = NearestEllipArcParam(*this, angle - referenceAngle_);
        const double turn = turnFromStart(foot);
        if (!(turn < smallestTurn) || !isOnAtParam(foot, tol)) continue;
        smallestTurn = turn;
        param = foot;
    }
    return smallestTurn < HUGE_VAL;
}

std::optional<CurvePoint> RyGeImpEllipArc3d::pointFromProjection(const RyGePoint3d& projected,
                                                                 const RyGeImpPlanarEnt& plane,
                                                                 const RyGeVector3d& direction,
                                                                 const RyGeTol& tol) const
{
    RyGeImpEllipArc3d projection = *this;
    projection.transformBy(RyGeMatrix3d::makeParallelProjection(plane, direction));
    const double param = projection.getClosestPointToPoint(projected, tol).parameter;
    const double slope = std::abs(PlaneNormal(plane).dotProduct(direction.normalized()));
    if (projection.isFlat(tol) || !(slope > tol.vectorTol)) return std::nullopt;

    // The flatter the direction meets the plane, the farther off a point lands for the rounding of its
    // coordinates.
    RyGeTol near = TolNear(centre_, projected, tol);
    near.pointTol = std::max(near.pointTol, TolNear(centre_, projected, {.pointTol = 0.0}).pointTol / slope);
    if (!projection.evalPoint(param).isEqualTo(projected, near)) return std::nullopt;
    return CurvePoint{param, evalPoint(param)};
}

namespace {

CurvePointPair Closer(const CurvePointPair& a, const std::optional<CurvePointPair>& b)
{
    return b && b->distance() < a.distance() ? *b : a;
}

/// For a line that runs along the plane of the arc, at any height above it.
CurvePointPair ClosestToParallelLine(const RyGeImpEllipArc3d& arc, const RyGeImpLinearEnt3d& line,
                                     const RyGeTol& tol)
{
    const RyGeVector3d normal = arc.normal();
    const RyGeVector3d toLine = line.origin() - arc.centre();
    RyGeImpLinearEnt3d lowered = line;
    lowered.translateBy(-toLine.dotProduct(normal) * normal);
    const auto pairAt = [&](const CurvePoint& onArc) {
        return CurvePointPair{onArc, line.getClosestPointToPoint(onArc.point, tol)};
    };
    if (const ArcCrossings crossings = IntersectEllipArcLine(arc, lowered, tol); crossings.count > 0) {
        const double param = arc.paramOf(crossings.points[0]);
        return pairAt({param, arc.evalPoint(param)});
    }
    // Otherwise the arc is closest where it reaches farthest towards the line, or at an end of either.
    RyGeVector3d across = normal.crossProduct(line.direction());
    if (toLine.dotProduct(across) < 0.0) across = -across;
    double farthest;
    arc.extremeParamAlong(across, farthest);
    return Closer(pairAt({farthest, arc.evalPoint(farthest)}), ClosestPointsAtCurveEnds(arc, line, tol));
}

CurvePointPair ClosestOfCirclesInPlane(const RyGeImpEllipArc3d& a, const RyGeImpEllipArc3d& b,
                                       const RyGeTol& tol)
{
    const auto pairAt = [&](const RyGePoint3d& onA, const RyGePoint3d& onB) {
        return CurvePointPair{a.getClosestPointToPoint(onA, tol), b.getClosestPointToPoint(onB, tol)};
    };
    if (const ArcCrossings crossings = IntersectEllipArcs(a, b, tol); crossings.count > 0)
        return pairAt(crossings.points[0], crossings.points[0]);

    // Otherwise the circles are closest on the line through their centres, unless an end of an arc is closer.
    const RyGeVector3d towardsB = b.centre() - a.centre(), axis = towardsB.normalized();
    const bool isAInside = towardsB.length() + a.majorRadius() < b.majorRadius();
    const bool isBInside = towardsB.length() + b.majorRadius() < a.majorRadius();
    const CurvePointPair onAxis =
        pairAt(a.centre() + (isAInside ? -a.majorRadius() : a.majorRadius()) * axis,
               b.centre() + (isBInside ? b.majorRadius() : -b.majorRadius()) * axis);
    return Closer(onAxis, ClosestPointsAtCurveEnds(a, b, tol));
}

/// The closest points of the arc to points that move. At an end of the arc they stand still.
FootFunction FootOnArc(const RyGeImpEllipArc3d& arc, const RyGeTol& tol)
{
    return [&arc, &tol](const RyGePoint3d& point, const RyGeVector3d& velocity) {
        RyGeCurveEvalRecord at;
        at.moveTo(arc.getClosestPointToPoint(point, tol).parameter);
        arc.evaluate(2, at);
        const bool isAtEnd = at.parameter <= arc.startParam() || at.parameter >= arc.endParam();
        const auto& [tangent, bend, unused] = at.derivatives;
        const double resistance = tangent.lengthSquared() + (at.point - point).dotProduct(bend);
        if (isAtEnd || !(resistance > 0.0)) return MovingFoot{at.point, {}};
        return MovingFoot{at.point, velocity.dotProduct(tangent) / resistance * tangent};
    };
}

}  // namespace

CurvePointPair RyGeImpEllipArc3d::getClosestPointsToCurve(const RyGeImpCurve3d& other,
                                                          const RyGeTol& tol) const
{
    if (other.isKindOf(EntityKind::linearEntity, false)) {
        const auto& line = static_cast<const RyGeImpLinearEnt3d&>(other);
        if (line.isPoint(tol)) return {getClosestPointToPoint(line.origin(), tol), {0.0, line.origin()}};
        if (line.direction().isPerpendicularWithin(normal(), tol))
            return ClosestToParallelLine(*this, line, tol);
    } else if (other.isKindOf(EntityKind::ellipticalArc, false)) {
        const auto& arc = static_cast<const RyGeImpEllipArc3d&>(other);
        RyGeImpPlanarEnt plane;
        if (IsCircular(*this, tol) && IsCircular(arc, tol) && CommonPlaneOfCurves(*this, arc, plane, tol))
            return ClosestOfCirclesInPlane(*this, arc, tol);

        // The search that serves all curves now and then misses a close place, as does one along this arc;
        // hardly ever do both.
        const CurvePointPair pair = RyGeImpCurve3d::getClosestPointsToCurve(arc, tol);
        if (pair.distance() <= tol.pointTol) return pair;
        const CurvePoint onThis = ClosestPointToObject(*this, FootOnArc(arc, tol), tol);
        return Closer(pair, CurvePointPair{onThis, arc.getClosestPointToPoint(onThis.point, tol)});
    }
    return RyGeImpCurve3d::getClosestPointsToCurve(other, tol);
}
