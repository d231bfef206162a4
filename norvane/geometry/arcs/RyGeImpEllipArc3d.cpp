/*
 * Holds the data of an elliptical arc and keeps it consistent while it is set, transformed,
 * reversed, evaluated or offset. Setters go through setEnds, which orders the parameters, and
 * setAxes, which normalizes the axes and calls straightenAxes when they are askew. referenceAngle_
 * takes up the changes of axes, so that a parameter keeps its point. Changes are then announced
 * through the Notify functions. The free functions bring angles and parameters into range by whole
 * turns.
 */
#include "norvane/geometry/arcs/RyGeImpEllipArc3d.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

using namespace Norvane::Ko::detail;

namespace {

/// Directions and scales are often rounded. Differences up to this don't make axes askew or a circle an
/// ellipse.
constexpr double negligible = 1e-9;

}  // namespace

namespace Norvane::Ko::detail {

void SetEllipArcData(RyGeImpEllipArc3d& arc, const RyGePoint3d& centre, const RyGeVector3d& majorAxis,
                     const RyGeVector3d& minorAxis, double majorRadius, double minorRadius, double startParam,
                     double endParam)
{
    arc.centre_ = centre;
    arc.majorRadius_ = std::abs(majorRadius);
    arc.minorRadius_ = std::abs(minorRadius);
    arc.referenceAngle_ = 0.0;
    arc.setEnds(startParam, endParam);
    // The axes come last, because setAxes may zero a radius or, for askew axes, change both radii
    // and the reference angle. A negative radius becomes a reversed axis, which leaves the points
    // where they are.
    arc.setAxes(majorRadius < 0.0 ? -majorAxis : majorAxis, minorRadius < 0.0 ? -minorAxis : minorAxis);
    NotifyModified(arc);
}

void SetEllipArcAxes(RyGeImpEllipArc3d& arc, const RyGeVector3d& majorAxis, const RyGeVector3d& minorAxis)
{
    arc.setAxes(majorAxis, minorAxis);
    NotifyModified(arc);
}

}  // namespace Norvane::Ko::detail

RyGeImpEllipArc3d::RyGeImpEllipArc3d(const RyGePoint3d& centre, const RyGeVector3d& majorAxis,
                                     const RyGeVector3d& minorAxis, double majorRadius, double minorRadius,
                                     double startParam, double endParam)
    : RyGeImpEllipArc3d()
{
    // Delegating to the default constructor first matters: ends that aren't finite and axes of
    // zero length leave the earlier values in place.
    SetEllipArcData(*this, centre, majorAxis, minorAxis, majorRadius, minorRadius, startParam, endParam);
}

RyGeImpEllipArc3d& RyGeImpEllipArc3d::operator=(const RyGeImpEllipArc3d& other)
{
    setTypeCode(other.typeCode());
    centre_ = other.centre_;
    majorAxis_ = other.majorAxis_;
    minorAxis_ = other.minorAxis_;
    majorRadius_ = other.majorRadius_;
    minorRadius_ = other.minorRadius_;
    startParam_ = other.startParam_;
    endParam_ = other.endParam_;
    referenceAngle_ = other.referenceAngle_;
    NotifyModified(*this);
    return *this;
}

void RyGeImpEllipArc3d::setEnds(double startParam, double endParam)
{
    if (!std::isfinite(startParam) || !std::isfinite(endParam)) return;
    // The end is raised by whole turns until it is no longer below the start: from 270 to 90
    // degrees becomes 270 to 450.
    if (endParam < startParam) endParam += fullTurn * std::ceil((startParam - endParam) / fullTurn);
    startParam_ = startParam;
    endParam_ = std::max(startParam, endParam);
}

void RyGeImpEllipArc3d::setAxes(const RyGeVector3d& majorAxis, const RyGeVector3d& minorAxis)
{
    const auto setAxis = [](RyGeVector3d& axis, double& radius, const RyGeVector3d& direction) {
        // A zero direction can't be normalized, so the old axis stays and the zero radius carries
        // the flatness.
        if (direction.isEqualTo(RyGeZeroVector3d)) {
            radius = 0.0;
        } else {
            axis = direction.normalized();
        }
    };
    setAxis(majorAxis_, majorRadius_, majorAxis);
    setAxis(minorAxis_, minorRadius_, minorAxis);
    if (std::abs(majorAxis_.dotProduct(minorAxis_)) > negligible) straightenAxes();
}

/// Where the vector from the centre to the arc is longest or shortest, it is perpendicular to the arc: these
/// are the axes of the ellipse.
void RyGeImpEllipArc3d::straightenAxes()
{
    const RyGeVector3d a = majorRadius_ * majorAxis_, b = minorRadius_ * minorAxis_;
    // The squared length of cos(t) * a + sin(t) * b peaks at this angle. For a = (2, 0) and b =
    // (1, 1) it is half of atan2(4, 2), about 31.7 degrees, and the radii become 2.288 and 0.874.
    const double angle = 0.5 * std::atan2(2.0 * a.dotProduct(b), a.lengthSquared() - b.lengthSquared());
    const RyGeVector3d longest = std::cos(angle) * a + std::sin(angle) * b;
    const RyGeVector3d shortest = std::cos(angle) * b - std::sin(angle) * a;

    RyGeVector3d normal = this->normal();
    // Parallel axes have no normal, so any perpendicular direction serves.
    normal = normal.length() > negligible ? normal.normalized() : majorAxis_.perpendicularVector();
    if (!longest.isEqualTo(RyGeZeroVector3d)) majorAxis_ = longest.normalized();
    minorAxis_ = normal.crossProduct(majorAxis_);
    majorRadius_ = longest.length();
    minorRadius_ = shortest.length();
    // The old angle `angle` is now angle 0, and this shift keeps each parameter at its point.
    referenceAngle_ -= angle;
}

void RyGeImpEllipArc3d::transformBy(const RyGeMatrix3d& transform)
{
    centre_.setToProduct(transform, centre_);
    const RyGeVector3d majorAxis = transform * majorAxis_, minorAxis = transform * minorAxis_;
    const double majorScale = majorAxis.length(), minorScale = minorAxis.length();
    const bool isSameScale = std::abs(majorScale - minorScale) <= negligible * majorScale;
    // The radii are scaled before setAxes, which needs them if the axes turn out askew. Equal
    // scales don't prove a circle: stretching a unit circle twofold in x, with axes at 45 degrees
    // to x, scales both by 1.58, and only straightening yields the radii 2 and 1.
    majorRadius_ *= majorScale;
    minorRadius_ *= isSameScale ? majorScale : minorScale;  // a circle stays one
    setAxes(majorAxis, minorAxis);
    NotifyTransformed(*this, transform);
}

RyGeInterval RyGeImpEllipArc3d::getInterval(bool toEnd, bool fromStart) const
{
    if (toEnd) return {endParam_ - fullTurn, endParam_};
    return {startParam_, fromStart ? startParam_ + fullTurn : endParam_};
}

void RyGeImpEllipArc3d::setInterval(const RyGeInterval& interval, bool notify)
{
    setEnds(interval.lower, interval.upper);
    if (notify) NotifyIntervalChanged(*this);
}

void RyGeImpEllipArc3d::resetInterval()
{
    setInterval(RyGeInterval(0.0, fullTurn));
}

void RyGeImpEllipArc3d::reverseParam()
{
    majorAxis_ = -majorAxis_;
    // The interval stays and parameter p now gives the old point at start + end - p. From 0 to 90
    // degrees with reference 0, the new reference is 90, so parameter 0 lands on the old end.
    referenceAngle_ = std::remainder(std::numbers::pi - startParam_ - endParam_ - referenceAngle_, fullTurn);
    NotifyModified(*this);
}

RyGeVector3d RyGeImpEllipArc3d::fromCentre(double param) const
{
    const double angle = NormalizeEllipAngle(param + referenceAngle_);
    return majorRadius_ * std::cos(angle) * majorAxis_ + minorRadius_ * std::sin(angle) * minorAxis_;
}

void RyGeImpEllipArc3d::evaluate(int, RyGeCurveEvalRecord& record) const
{
    const double angle = NormalizeEllipAngle(record.parameter + referenceAngle_);
    const RyGeVector3d a = majorRadius_ * majorAxis_, b = minorRadius_ * minorAxis_;
    const RyGeVector3d toPoint = std::cos(angle) * a + std::sin(angle) * b;
    const RyGeVector3d velocity = std::cos(angle) * b - std::sin(angle) * a;
    record.point = centre_ + toPoint;
    // Differentiating twice only flips the sign of the vector from the centre, so all three
    // derivatives come at no extra cost, whatever order was asked for.
    record.derivatives = {velocity, -toPoint, -velocity};
    record.applyTransform();
    record.known = 4;
}

namespace Norvane::Ko::detail {

double NormalizeEllipAngle(double angle)
{
    // Starting a little below 0 leaves angles such as -1e-12 untouched, where adding a turn would
    // round them.
    constexpr double lowest = -0.1;
    if (angle >= lowest && angle < lowest + fullTurn) return angle;
    angle = std::fmod(angle, fullTurn);
    if (angle < lowest) return angle + fullTurn;
    return angle < lowest + fullTurn ? angle : angle - fullTurn;
}

bool WrapEllipArcParam(double start, double end, double& param)
{
    if (!std::isfinite(param)) return false;
    if (param < start) param += fullTurn * std::ceil((start - param) / fullTurn);
    // On failure `param` is left in the gap below the start, less than a turn under the end.
    // NearestEllipArcParam relies on this.
    if (param > end) param -= fullTurn * std::ceil((param - end) / fullTurn);
    return param >= start && param <= end;
}

double NearestEllipArcParam(const RyGeImpEllipArc3d& arc, double param)
{
    if (WrapEllipArcParam(arc.startParam(), arc.endParam(), param)) return param;
    const double beyondEnd = param + fullTurn;
    // The result may lie outside the arc: for a range of 0 to 90 degrees, 170 stays 170, being 80
    // past the end, while 300 becomes -60.
    return beyondEnd - arc.endParam() < arc.startParam() - param ? beyondEnd : param;
}

bool IsCircular(const RyGeImpEllipArc3d& arc, const RyGeTol& tol)
{
    return (arc.centre() + arc.majorRadius() * arc.majorAxis())
        .isEqualTo(arc.centre() + arc.minorRadius() * arc.majorAxis(), tol);
}

void SetEllipArcIntervalByPoints(RyGeImpEllipArc3d& arc, const RyGePoint3d& from, const RyGePoint3d& to,
                                 const RyGeTol& tol)
{
    // Rounding must not turn an arc that begins or ends on the major axis into one that goes once around.
    const auto paramAt = [&](const RyGePoint3d& point) {
        constexpr double nearAxis = 1e-6;
        const double angle = arc.paramOf(point, tol) + arc.referenceAngle();
        const double onAxis = std::numbers::pi * std::round(angle / std::numbers::pi);
        // Both tests are needed, since on a radius of a million an angle of 1e-6 is a whole unit
        // of length.
        const bool isOnAxis = std::abs(angle - onAxis) < nearAxis &&
                              point.isEqualTo(arc.evalPoint(onAxis - arc.referenceAngle()), tol);
        double param = isOnAxis ? onAxis : angle;
        WrapEllipArcParam(0.0, fullTurn, param);
        return (param < fullTurn ? param : 0.0) - arc.referenceAngle();
    };
    const double start = paramAt(from);
    // Equal points mean a full turn, not an empty arc. An end that lies below the start is raised
    // by setEnds.
    arc.setInterval(RyGeInterval(start, from.isEqualTo(to, tol) ? start + fullTurn : paramAt(to)));
}

}  // namespace Norvane::Ko::detail

CurveOffset RyGeImpEllipArc3d::makeOffsetCurve(double distance, const RyGeVector3d& normal,
                                               OffsetCorner corner, const RyGeTol& tol) const
{
    if (!IsCircular(*this, tol)) return RyGeImpCurve3d::makeOffsetCurve(distance, normal, corner, tol);
    const bool isTowardsCentre = this->normal().dotProduct(normal) >= 0.0;
    // With radius 5 and distance 2 the result is 3 if the normals agree and 7 if they oppose.
    const double radius = majorRadius_ - (isTowardsCentre ? distance : -distance);
    constexpr double nearCentre = 10.0;  // point tolerances
    if (std::abs(radius) <= nearCentre * TolNear(centre_, centre_, tol).pointTol) {
        const int kind = is2d() ? -EntityKind::position2d : EntityKind::position;
        return {std::make_unique<RyGeImpPosition3d>(centre_, kind), {}};
    }

    CurveOffset result;
    auto arc = std::make_unique<RyGeImpEllipArc3d>(*this);
    arc->majorRadius_ = arc->minorRadius_ = std::abs(radius);
    // For radius 5 and distance 7 the value is -2: the arc gets radius 2 and both axes reversed,
    // which keeps its normal and parameters, and the whole interval is listed as running backward.
    if (radius < 0.0) {
        // Every point has moved through the centre.
        arc->majorAxis_ = -majorAxis_;
        arc->minorAxis_ = -minorAxis_;
        result.backward.emplace_back(startParam_, endParam_);
    }
    LinkObjects(*arc, *this, RelationRule::derivedCurve);
    result.entity = std::move(arc);
    return result;
}
