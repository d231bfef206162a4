#include "norvane/geometry/arcs/ArcIntersections.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

namespace Norvane::Ko::detail {

namespace {

bool IsInPlaneZ0(const RyGeImpEllipArc3d& arc)
{
    return arc.centre().z == 0.0 && arc.majorAxis().z == 0.0 && arc.minorAxis().z == 0.0;
}

bool IsInPlaneZ0(const RyGeImpLinearEnt3d& line)
{
    return line.origin().z == 0.0 && line.direction().z == 0.0;
}

/// The points of the arc in the plane through `origin` that also lie on something else, which `isOnOther`
/// tells. An ellipse that ends up to `largestGap` before the plane still touches it.
template <class Test>
ArcCrossings CutArc(const RyGeImpEllipArc3d& arc, const RyGePoint3d& origin, const RyGeVector3d& unitNormal,
                    const RyGeTol& tol, double largestGap, Test isOnOther)
{
    // The point at angle a has the height `height` + p cos(a) + q sin(a) above the plane, which is turned so
    // that the centre lies above it.
    const RyGeVector3d major = arc.majorRadius() * arc.majorAxis(),
                       minor = arc.minorRadius() * arc.minorAxis();
    double height = (arc.centre() - origin).dotProduct(unitNormal);
    const double upwards = height < 0.0 ? -1.0 : 1.0;
    double p = upwards * major.dotProduct(unitNormal), q = upwards * minor.dotProduct(unitNormal);
    const double extent = std::hypot(p, q);

    ArcCrossings found;
    constexpr double parallel = 1e-15;
    if (!(extent >= parallel)) return found;
    height = std::abs(height);
    const double depth = extent - height;  // to which the ellipse reaches below the plane
    height /= extent;
    p /= extent;
    q /= extent;

    const auto consider = [&](double cosine, double sine) {
        const RyGePoint3d point = arc.centre() + (cosine * major + sine * minor);
        if (!arc.isOnWithinBounds(point, tol) || !isOnOther(point)) return;
        found.isTangent = found.count == 1 && point.isEqualTo(found.points[0], tol);
        if (!found.isTangent) found.points[found.count++] = point;
    };
    if (-largestGap <= depth && depth <= tol.pointTol) {
        consider(-p, -q);
        found.isTangent = found.count > 0;
    }
    if (!found.isTangent && height < 1.0) {
        const double aside = std::sqrt(1.0 - height * height);
        consider(aside * q - height * p, -aside * p - height * q);
        consider(-aside * q - height * p, aside * p - height * q);
    }
    return found;
}

}  // namespace

ArcCrossings IntersectEllipArcPlane(const RyGeImpEllipArc3d& arc, const RyGeImpPlanarEnt& plane,
                                    const RyGeTol& tolerance)
{
    const RyGeTol tol = TolNear(arc.centre(), plane.origin(), tolerance);
    return CutArc(arc, plane.origin(), PlaneNormal(plane), tol, tol.pointTol,
                  [&](const RyGePoint3d& point) { return plane.isWithinBounds(point, tol); });
}

ArcCrossings IntersectEllipArcLine(const RyGeImpEllipArc3d& arc, const RyGeImpLinearEnt3d& line,
                                   const RyGeTol& tolerance)
{
    // The arc is cut by the plane through the line that stands on the arc's plane. A line that stands on it
    // itself is seen from the centre.
    const RyGeVector3d normal = arc.normal(), direction = line.direction().normalized();
    const RyGeVector3d across = direction.isParallelWithin(normal, tolerance)
                                    ? direction.crossProduct(line.origin() - arc.centre())
                                    : normal.crossProduct(direction);
    const RyGeTol tol = TolNear(arc.centre(), line.origin(), tolerance);
    RyGeTol tolOfEnds = tol;
    tolOfEnds.pointTol = std::max(tol.pointTol, 1e-9);

    // In the plane z = 0 the two meet, whatever rounding makes of the point.
    const bool isInPlane = IsInPlaneZ0(arc) && IsInPlaneZ0(line);
    return CutArc(arc, line.origin(), across.normalized(), tol, tol.pointTol, [&](const RyGePoint3d& point) {
        return isInPlane ? line.isOnWithinBounds(point, tolOfEnds) : line.isOn(point, tol);
    });
}

namespace {

/// `tol` for what is calculated from two arcs, as far out as they reach: a large radius is rounded, too.
RyGeTol TolNearArcs(const RyGeImpEllipArc3d& a, const RyGeImpEllipArc3d& b, const RyGeTol& tol)
{
    const auto farthest = [](const RyGeImpEllipArc3d& arc) {
        const RyGePoint3d& c = arc.centre();
        const double radius = arc.majorRadius();
        return RyGePoint3d{std::abs(c.x) + radius, std::abs(c.y) + radius, std::abs(c.z) + radius};
    };
    return TolNear(farthest(a), farthest(b), tol);
}

}  // namespace

ArcCrossings IntersectEllipArcs(const RyGeImpEllipArc3d& a, const RyGeImpEllipArc3d& b,
                                const RyGeTol& tolerance)
{
    const RyGeTol tol = TolNearArcs(a, b, tolerance);
    const RyGeVector3d towardsB = b.centre() - a.centre();
    const double distance = towardsB.length(), radiusA = a.majorRadius(), radiusB = b.majorRadius();
    const bool areConcentric = distance <= tol.pointTol;
    if (!(std::min(radiusA, radiusB) > tol.pointTol)) return {};  // a point crosses nothing

    bool sameDirection;
    if (a.overlapsCurve(b, sameDirection, tol)) {
        IntersectionRecordList shared;
        FindCurveOverlaps(a, b, shared, tol);
        ArcCrossings ends;
        ends.count = std::min<int>(shared.recordCount(), ends.points.size());
        for (int i = 0; i < ends.count; ++i)
            ends.points[i] = shared.getRecord(i).point;
        return ends;
    }

    // The common points lie in the planes of both circles and in the one in which spheres around them meet.
    // One circle is cut by the steepest of the other planes; where the spheres meet is harder to tell the
    // closer their centres are. Rather the smaller circle is cut: from the centre of a large one, the place
    // on the plane is hard to tell, too.
    const RyGeVector3d axis = areConcentric ? RyGeZeroVector3d : 1.0 / distance * towardsB;
    const auto steepness = [&axis](const RyGeImpEllipArc3d& arc) {
        return arc.normal().crossProduct(axis).length();
    };
    const double certainty = std::min(1.0, distance / std::max(radiusA, radiusB));
    if (a.normal().crossProduct(b.normal()).length() > certainty * steepness(a)) {
        const RyGeImpEllipArc3d &cut = radiusA < radiusB ? a : b, &other = radiusA < radiusB ? b : a;
        return CutArc(cut, other.centre(), other.normal(), tol, tol.pointTol,
                      [&](const RyGePoint3d& point) { return other.isOn(point, tol); });
    }
    const bool cutsA = radiusA <= radiusB || steepness(b) < 0.5 * steepness(a);
    const RyGeImpEllipArc3d &cut = cutsA ? a : b, &other = cutsA ? b : a;
    const double difference = cut.majorRadius() - other.majorRadius();
    const double along = 0.5 * (distance + difference * (radiusA + radiusB) / distance);
    // By how much the plane moves with the distance of the centres: far when one circle touches the other
    // from inside and is about as large.
    const double leverage = 0.5 * std::abs(1.0 - difference * (radiusA + radiusB) / (distance * distance));
    const bool isInPlane = IsInPlaneZ0(a) && IsInPlaneZ0(b);
    return CutArc(cut, cut.centre() + (cutsA ? along : -along) * axis, axis, tol,
                  std::max(1.0, leverage) * tol.pointTol, [&](const RyGePoint3d& point) {
                      return isInPlane ? other.isOnWithinBounds(point, tol) : other.isOn(point, tol);
                  });
}

namespace {

/// Where a curve goes from a point: its unit tangent, and the vector towards the centre of its curvature that
/// is as long as the curvature.
struct Course {
    RyGeVector3d tangent, curvature;

    Course(const RyGeImpCurve3d& curve, double param)
    {
        RyGeVector3d derivatives[2];
        curve.evalPointAndDerivs(param, derivatives);
        const auto& [velocity, acceleration] = derivatives;
        tangent = velocity.normalized();
        curvature =
            1.0 / velocity.lengthSquared() * (acceleration - acceleration.dotProduct(tangent) * tangent);
    }
};

/// How `a` runs beside or across `b` where they meet.
int CodeOfMeeting(const Course& a, const Course& b, const RyGeVector3d& normal, bool isContact)
{
    if (isContact) {
        const bool isOnLeft = (a.curvature - b.curvature).dotProduct(normal.crossProduct(b.tangent)) > 0.0;
        return isOnLeft ? IntersectionCode::contactOnLeft : IntersectionCode::contactOnRight;
    }
    const bool isPositive = a.tangent.crossProduct(b.tangent).dotProduct(normal) > 0.0;
    return isPositive ? IntersectionCode::crossingPositive : IntersectionCode::crossingNegative;
}

bool RecordCrossings(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, const ArcCrossings& crossings,
                     const RyGeVector3d& normal, IntersectionRecordList& list, const RyGeTol& tol)
{
    list.clear();
    for (int i = 0; i < crossings.count; ++i) {
        const RyGePoint3d& point = crossings.points[i];
        const double paramA = a.paramOf(point), paramB = b.paramOf(point);
        const Course courseA(a, paramA), courseB(b, paramB);
        list.append({point, paramA, paramB, CodeOfMeeting(courseA, courseB, normal, crossings.isTangent),
                     CodeOfMeeting(courseB, courseA, normal, crossings.isTangent), tol.pointTol});
    }
    return crossings.count > 0;
}

}  // namespace

bool FindArcIntersections(const RyGeImpEllipArc3d& arc, const RyGeImpLinearEnt3d& line,
                          const RyGeVector3d& normal, IntersectionRecordList& list, const RyGeTol& tol)
{
    return RecordCrossings(arc, line, IntersectEllipArcLine(arc, line, tol), normal, list, tol);
}

bool FindArcIntersections(const RyGeImpEllipArc3d& a, const RyGeImpEllipArc3d& b, const RyGeVector3d& normal,
                          IntersectionRecordList& list, const RyGeTol& tolerance)
{
    const RyGeTol tol = TolNearArcs(a, b, tolerance);
    bool sameDirection;
    if (a.overlapsCurve(b, sameDirection, tol)) return FindCurveOverlaps(a, b, list, tol);
    return RecordCrossings(a, b, IntersectEllipArcs(a, b, tol), normal, list, tol);
}

namespace {

/// The angles of two points of an ellipse whose offsets are the same point.
using OffsetMeeting = std::pair<double, double>;

/// Adds those that mirror each other in the axis at `axisAngle`, which has `radius`. Their offsets meet on
/// the axis when the way there along the normal is as long as `offset`.
void FindOffsetMeetings(double axisAngle, double radius, double otherRadius, double offset,
                        const RyGeTol& tol, std::vector<OffsetMeeting>& meetings)
{
    const double square =
        (otherRadius - offset) * (otherRadius + offset) / ((radius - otherRadius) * (radius + otherRadius));
    const bool isAtCentre = std::abs(offset - otherRadius) <= tol.pointTol;
    const double cosine = isAtCentre ? 0.0 : std::sqrt(square) * radius / otherRadius;
    if (!(cosine < 1.0)) return;
    const double aside = std::acos(cosine), opposite = axisAngle + 0.5 * fullTurn;
    meetings.push_back({axisAngle - aside, axisAngle + aside});
    if (!isAtCentre) meetings.push_back({opposite - aside, opposite + aside});
}

}  // namespace

bool FindArcOffsetSelfIntersections(const RyGeImpEllipArc3d& arc, const RyGeVector3d& normal, double distance,
                                    IntersectionRecordList& list, const RyGeTol& tol)
{
    list.clear();
    // Only the offset towards the inside crosses itself, and that of a circle never does.
    if (IsCircular(arc, tol) || !(arc.normal().dotProduct(normal) * distance > 0.0)) return false;
    const double offset = std::abs(distance);
    std::vector<OffsetMeeting> meetings;
    FindOffsetMeetings(0.0, arc.majorRadius(), arc.minorRadius(), offset, tol, meetings);
    FindOffsetMeetings(0.25 * fullTurn, arc.minorRadius(), arc.majorRadius(), offset, tol, meetings);

    using namespace IntersectionCode;
    const bool isContact = meetings.size() == 1;
    for (const auto& [firstAngle, secondAngle] : meetings) {
        const double first = NearestEllipArcParam(arc, firstAngle - arc.referenceAngle());
        const double second = NearestEllipArcParam(arc, secondAngle - arc.referenceAngle());
        if (!arc.isOnAtParam(first, tol) || !arc.isOnAtParam(second, tol)) continue;
        RyGeVector3d velocity;
        const RyGePoint3d point = arc.evalPointAndDerivs(first, {&velocity, 1});
        if (point.isEqualTo(arc.evalPoint(second), tol)) continue;
        list.append({point + offset * arc.normal().crossProduct(velocity).normalized(), first, second,
                     isContact ? contactOnRight : crossingPositive,
                     isContact ? contactOnRight : crossingNegative, tol.pointTol});
    }
    return !list.isEmpty();
}

}  // namespace Norvane::Ko::detail

using namespace Norvane::Ko::detail;

bool RyGeImpEllipArc3d::getIntersectionsWithCurve(const RyGeImpCurve3d& other, const RyGeVector3d& normal,
                                                  IntersectionRecordList& list, const RyGeTol& tol) const
{
    const auto normalOfBoth = [&] { return NormalOfCurves(*this, other, normal, tol); };
    if (other.isKindOf(EntityKind::linearEntity, false))
        return FindArcIntersections(*this, static_cast<const RyGeImpLinearEnt3d&>(other), normalOfBoth(),
                                    list, tol);
    if (other.isKindOf(EntityKind::ellipticalArc, false)) {
        const auto& arc = static_cast<const RyGeImpEllipArc3d&>(other);
        if (IsCircular(*this, tol) && IsCircular(arc, tol))
            return FindArcIntersections(*this, arc, normalOfBoth(), list, tol);
    }
    return RyGeImpCurve3d::getIntersectionsWithCurve(other, normal, list, tol);
}

bool RyGeImpEllipArc3d::getSelfIntersections(const RyGeInterval&, const RyGeInterval&, const RyGeVector3d&,
                                             IntersectionRecordList& list, const RyGeTol&) const
{
    list.clear();
    return false;
}

bool RyGeImpEllipArc3d::getOffsetSelfIntersections(double distance, const RyGeVector3d& normal,
                                                   IntersectionRecordList& list, const RyGeTol& tol) const
{
    return FindArcOffsetSelfIntersections(*this, normal, distance, list, tol);
}
