/*
 * Answers questions about an elliptical arc: equality, parameters of points, extremes, area,
 * length, bounds, samples and overlap. The work rests on the form centre + major * cos(angle) +
 * minor * sin(angle), where the angle is the parameter plus referenceAngle_. WrapEllipArcParam and
 * NearestEllipArcParam shift parameters by whole turns towards the range of the arc.
 * extremeParamAlong supplies the farthest points both for the bounds and for the segment that
 * stands for a flat arc. Circles have closed formulas for length, while other ellipses go to the
 * base class.
 */
#include <algorithm>
#include <cmath>

#include "norvane/geometry/arcs/RyGeImpEllipArc3d.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

using namespace Norvane::Ko::detail;

bool RyGeImpEllipArc3d::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    if (other.type(true) != type(true)) return false;
    const auto& arc = static_cast<const RyGeImpEllipArc3d&>(other);
    // The quarter point tells the direction: a full circle and its reverse agree at the start, the
    // middle and the end, but not a quarter of the way along.
    const auto isSameAt = [&](double fraction) {
        return evalPoint(std::lerp(startParam_, endParam_, fraction))
            .isEqualTo(arc.evalPoint(std::lerp(arc.startParam_, arc.endParam_, fraction)), tol);
    };
    return centre_.isEqualTo(arc.centre_, tol) && isSameAt(0.0) && isSameAt(0.25) && isSameAt(0.5) &&
           isSameAt(1.0);
}

bool RyGeImpEllipArc3d::isOnWithParam(const RyGePoint3d& point, double& param, const RyGeTol& tol) const
{
    return RyGeImpCurve3d::isOnWithParam(point, param, TolNear(centre_, point, tol));
}

bool RyGeImpEllipArc3d::isOnAtParam(double param, const RyGeTol& tol) const
{
    return WrapEllipArcParam(startParam_, endParam_, param) || RyGeImpCurve3d::isOnAtParam(param, tol);
}

bool RyGeImpEllipArc3d::isOnWithinBounds(const RyGePoint3d& point, const RyGeTol& tol) const
{
    // Unless the arc is flat, only the angle of the point counts here, so a point off the ellipse
    // passes too when its angle falls within the arc.
    return isFlat(tol) ? isOn(point, tol) : isOnAtParam(paramOf(point, tol), tol);
}

double RyGeImpEllipArc3d::paramOf(const RyGePoint3d& point, const RyGeTol& tol) const
{
    if (isFlat(tol)) return getClosestPointToPoint(point, tol).parameter;
    const RyGeVector2d p = inPlane(point - centre_);
    if (p.length() <= tol.pointTol) return 0.0;
    // Dividing by the radii gives the angle of the ellipse equation, not the one seen from the
    // centre. With radii 4 and 2, the point (2.83, 1.41) yields 45 degrees, though it is seen at
    // about 27.
    return NearestEllipArcParam(*this, std::atan2(p.y / minorRadius_, p.x / majorRadius_) - referenceAngle_);
}

bool RyGeImpEllipArc3d::isClosed(const RyGeTol& tol) const
{
    // The ends of a tiny arc coincide as well, so the sweep has to exceed three quarters of a
    // turn.
    return endParam_ - startParam_ > 0.75 * fullTurn &&
           (fromCentre(endParam_) - fromCentre(startParam_)).length() <= tol.pointTol;
}

bool RyGeImpEllipArc3d::isPeriodic(double& period, bool asCarrier) const
{
    period = fullTurn;
    return asCarrier || isClosed();
}

bool RyGeImpEllipArc3d::isPlanar(RyGeImpPlanarEnt& plane, const RyGeTol&) const
{
    plane.set(centre_, majorAxis_, minorAxis_);
    return true;
}

std::unique_ptr<RyGeImpEntity3d> RyGeImpEllipArc3d::getDegenerateEntity(const RyGeTol& tol) const
{
    const bool isMajorZero = centre_.isEqualTo(centre_ + majorRadius_ * majorAxis_, tol);
    const bool isMinorZero = centre_.isEqualTo(centre_ + minorRadius_ * minorAxis_, tol);
    const auto [interval, start, end] = getIntervalWithEnds();
    const bool isShort = endParam_ - startParam_ < 0.125 * fullTurn && start.isEqualTo(end, tol);
    if (isShort || (isMajorZero && isMinorZero))
        return std::make_unique<RyGeImpPosition3d>(start,
                                                   is2d() ? -EntityKind::position2d : EntityKind::position);
    if (!isMajorZero && !isMinorZero) return nullptr;

    // With one radius zero the arc runs back and forth along the other axis, so its ends need not
    // be the ends of the segment. With radii 5 and 0 and angles from 0 to 180 degrees, the segment
    // reaches from -5 to 5 along the major axis.
    const RyGeVector3d& axis = isMinorZero ? majorAxis_ : minorAxis_;
    double lowest, highest;
    extremeParamAlong(-axis, lowest);
    extremeParamAlong(axis, highest);
    auto segment = std::make_unique<RyGeImpLinearEnt3d>();
    if (is2d()) segment->setTypeCode(-EntityKind::segment2d);
    segment->setSegment(evalPoint(lowest), evalPoint(highest));
    return segment;
}

bool RyGeImpEllipArc3d::extremeParamAlong(const RyGeVector3d& direction, double& param) const
{
    param = startParam_;
    const double x = direction.dotProduct(majorAxis_), y = direction.dotProduct(minorAxis_);
    // Seen along the normal all points are equally far, and so they are for a zero direction. The
    // start then serves as well as any other parameter.
    if (std::hypot(x, y) <= RyGeDefaultTol.vectorTol * direction.length()) return true;

    double extreme = std::atan2(y * minorRadius_, x * majorRadius_) - referenceAngle_;
    if (WrapEllipArcParam(startParam_, endParam_, extreme)) {
        // If the peak of the whole ellipse misses the arc, one of the two ends reaches farthest.
        // On a tie it is the end parameter.
        param = extreme;
    } else if (!(direction.dotProduct(fromCentre(startParam_) - fromCentre(endParam_)) > 0.0)) {
        param = endParam_;
    }
    return true;
}

bool RyGeImpEllipArc3d::chordArea(double fromParam, double toParam, double& area, const RyGeTol&) const
{
    const double sweep = toParam - fromParam;
    if (!(std::abs(sweep) <= fullTurn)) return false;
    // This is the area between chord and arc, with the sign of the sweep. For half a turn with
    // radii 2 and 1 it is 0.5 * pi * 2 = pi, half the ellipse. The negated test above also turns
    // away NaN.
    area = 0.5 * (sweep - std::sin(sweep)) * majorRadius_ * minorRadius_;
    return true;
}

double RyGeImpEllipArc3d::length(double fromParam, double toParam, double tol) const
{
    const double sweep = toParam - fromParam;
    if (!std::isfinite(sweep)) return 0.0;
    if (!IsCircular(*this)) {
        // All turns are alike.
        const double turns = std::trunc(sweep / fullTurn), part = std::fmod(sweep, fullTurn);
        const double wholeTurns = turns == 0.0 ? 0.0 : turns * RyGeImpCurve3d::length(0.0, fullTurn, tol);
        return wholeTurns + RyGeImpCurve3d::length(fromParam, fromParam + part, tol);
    }
    // On a circle the way is measured forwards and without whole turns: a sweep of -90 degrees
    // counts as 270, one of 540 as 180.
    const double part = sweep - fullTurn * std::floor(sweep / fullTurn);
    if (majorRadius_ * std::min(part, fullTurn - part) > RyGeDefaultTol.pointTol) return majorRadius_ * part;
    // From a point to itself it is all the way around or nothing.
    return std::abs(sweep) > 0.5 * fullTurn ? majorRadius_ * fullTurn : 0.0;
}

double RyGeImpEllipArc3d::paramAtLength(double datumParam, double length, bool forward, double tol) const
{
    if (!IsCircular(*this)) return RyGeImpCurve3d::paramAtLength(datumParam, length, forward, tol);
    const double sweep = length / majorRadius_;
    // A radius of zero makes the sweep infinite or NaN, and there is nowhere to go from the datum.
    if (!std::isfinite(sweep)) return datumParam;
    return NearestEllipArcParam(*this, forward ? datumParam + sweep : datumParam - sweep);
}

RyGeImpBoundBlock3d RyGeImpEllipArc3d::boundBlock(bool oriented) const
{
    return boundBlockOverInterval(getInterval(), oriented);
}

RyGeImpBoundBlock3d RyGeImpEllipArc3d::boundBlockOverInterval(const RyGeInterval& interval,
                                                              bool oriented) const
{
    RyGeImpEllipArc3d piece = *this;
    piece.setInterval(interval);
    // The reach is signed. For a unit arc from 0 to 45 degrees the reach towards -x is -0.71,
    // which puts the lower side of the block at x = 0.71 from the centre rather than at 0.
    const auto reachAlong = [&piece](const RyGeVector3d& direction) {
        double param;
        piece.extremeParamAlong(direction, param);
        return piece.fromCentre(param).dotProduct(direction);
    };

    RyGeImpBoundBlock3d block;
    if (oriented) {
        // One side lies along the chord, if there is one.
        RyGeVector3d along = piece.fromCentre(piece.endParam_) - piece.fromCentre(piece.startParam_);
        along = piece.isClosed() || along.isEqualTo(RyGeZeroVector3d) ? majorAxis_ : along.normalized();
        const RyGeVector3d across = normal().crossProduct(along);
        const double back = reachAlong(-along), below = reachAlong(-across);
        block =
            RyGeImpBoundBlock3d(centre_ - back * along - below * across,
                                {(back + reachAlong(along)) * along, (below + reachAlong(across)) * across});
    } else {
        constexpr RyGeVector3d x = {1.0, 0.0, 0.0}, y = {0.0, 1.0, 0.0}, z = {0.0, 0.0, 1.0};
        block = RyGeImpBoundBlock3d(centre_ - RyGeVector3d{reachAlong(-x), reachAlong(-y), reachAlong(-z)},
                                    centre_ + RyGeVector3d{reachAlong(x), reachAlong(y), reachAlong(z)});
    }
    AddBoundBlockMargin(block);
    return block;
}

namespace {

/// How many chords it takes to span `sweep` of a circle within `chordTol`.
int StepsWithin(double chordTol, double radius, double sweep)
{
    constexpr double widest = std::numbers::pi / 16.0, narrowest = 1e-10;
    constexpr int mostSteps = 1500, stepsWithoutTolerance = 64;
    if (chordTol < 0.0 || chordTol > 2.0 * radius) chordTol = 0.5 * radius;
    // A chord over the angle `step` strays from the circle by radius * (1 - cos(step / 2)), solved
    // here for the step. Radius 10 and tolerance 0.01 give 0.0895, hence 71 steps for a full turn.
    // A zero tolerance or radius ends in the fixed count below.
    const double step = 2.0 * std::acos(std::clamp((radius - chordTol) / radius, -1.0, 1.0));
    const double steps = std::abs(sweep) / std::min(step, widest);
    if (!(step >= narrowest) || !std::isfinite(steps)) return stepsWithoutTolerance;
    // Adding 1 rounds up and yields at least one step, by which the caller divides.
    return static_cast<int>(std::min<double>(steps + 1.0, mostSteps));
}

}  // namespace

std::vector<CurveSample> RyGeImpEllipArc3d::sampleByChordTolerance(double fromParam, double toParam,
                                                                   double chordTol) const
{
    const int steps = StepsWithin(chordTol, std::max(majorRadius_, minorRadius_), toParam - fromParam);
    const double step = (toParam - fromParam) / steps, cosine = std::cos(step), sine = std::sin(step);
    std::vector<CurveSample> samples;
    samples.reserve(steps + 1);
    // A quarter turn ahead lies the first derivative. Each step then rotates the pair by a fixed
    // angle, which saves a sine and cosine per sample. Both new vectors need the old `toPoint`, so
    // it is replaced last.
    RyGeVector3d toPoint = fromCentre(fromParam), velocity = fromCentre(fromParam + 0.25 * fullTurn);
    for (int i = 0; i <= steps; ++i) {
        samples.push_back({fromParam + i * step, centre_ + toPoint, velocity, -toPoint});
        const RyGeVector3d next = cosine * toPoint + sine * velocity;
        velocity = cosine * velocity - sine * toPoint;
        toPoint = next;
    }
    return samples;
}

CurvePieces RyGeImpEllipArc3d::splitAtParam(double param) const
{
    const RyGePoint3d middle = evalPoint(param);
    // The wrap also moves `param` into the range of the arc, and the two halves below are cut at
    // that moved value.
    if (!WrapEllipArcParam(startParam_, endParam_, param) || middle.isEqualTo(evalPoint(startParam_)) ||
        middle.isEqualTo(evalPoint(endParam_)))
        return {};
    auto first = std::make_unique<RyGeImpEllipArc3d>(*this),
         second = std::make_unique<RyGeImpEllipArc3d>(*this);
    first->endParam_ = second->startParam_ = param;
    return {std::move(first), std::move(second)};
}

bool RyGeImpEllipArc3d::overlapsCurve(const RyGeImpCurve3d& other, bool& sameDirection,
                                      const RyGeTol& tol) const
{
    if (!other.isKindOf(EntityKind::ellipticalArc, false))
        return RyGeImpCurve3d::overlapsCurve(other, sameDirection, tol);
    const auto& arc = static_cast<const RyGeImpEllipArc3d&>(other);
    if (!centre_.isEqualTo(arc.centre_, tol) || !normal().isParallelWithin(arc.normal(), tol)) return false;

    // Two ellipses about one centre are the same when three points of one, no two of them in line with the
    // centre, lie on the other.
    for (const double param : {0.0, 1.0, 2.0}) {
        const RyGeVector3d toPoint = arc.fromCentre(param);
        const RyGeVector2d p = inPlane(toPoint);
        // The hypot is how many times too far out the point is, so the product is its distance
        // from the ellipse along the ray. On a radius of 2, a point at 2.02 gives (1 - 1 / 1.01) *
        // 2.02 = 0.02. The intervals play no part.
        const double beyondEllipse = 1.0 - 1.0 / std::hypot(p.x / majorRadius_, p.y / minorRadius_);
        if (!(std::abs(beyondEllipse) * toPoint.length() <= tol.pointTol)) return false;
    }
    sameDirection = normal().dotProduct(arc.normal()) > 0.0;
    return true;
}
