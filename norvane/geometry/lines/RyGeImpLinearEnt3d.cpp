/*
 * Implements lines, rays and segments with one representation: a point is origin_ + t *
 * direction_, and interval_ tells which t belong to the entity. The direction may have any length,
 * so parameters are not distances, and methods that deal in lengths divide or scale by it. The
 * type code depends on which ends are bounded, which is why set chooses it anew. Methods that
 * change an entity notify its dependents last, when all fields agree again.
 */
#include "norvane/geometry/lines/RyGeImpLinearEnt3d.h"

#include <cmath>

#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/lines/LinearEntityPairs.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

using namespace Norvane::Ko::detail;

RyGeImpLinearEnt3d& RyGeImpLinearEnt3d::operator=(const RyGeImpLinearEnt3d& other)
{
    // Of the base class's state only the type code is taken over here; the assignment then counts
    // as a modification of this object.
    setTypeCode(other.typeCode());
    origin_ = other.origin_;
    direction_ = other.direction_;
    interval_ = other.interval_;
    NotifyModified(*this);
    return *this;
}

void RyGeImpLinearEnt3d::set(const RyGePoint3d& origin, const RyGeVector3d& direction, bool boundedBelow,
                             bool boundedAbove)
{
    // is2d is asked before the code is replaced, so a 2D entity stays 2D when its bounds change.
    const int kind = KindOf(boundedBelow, boundedAbove);
    setTypeCode(is2d() ? -(kind - 1) : kind);  // a kind's 2D variant comes just before it
    origin_ = origin;
    direction_ = direction;
    interval_ = NaturalInterval(boundedBelow, boundedAbove);
    NotifyModified(*this);
}

RyGeImpLinearEnt3d RyGeImpLinearEnt3d::carrier() const
{
    // Origin and direction are kept, so a parameter means the same point on the carrier as on this
    // entity.
    RyGeImpLinearEnt3d result = *this;
    result.set(origin_, direction_, false, false);
    return result;
}

bool RyGeImpLinearEnt3d::isKindOf(int kind, bool signedKinds) const
{
    return isVariant(kind, EntityKind::linearEntity, EntityKind::linearEntity2d, signedKinds) ||
           RyGeImpCurve3d::isKindOf(kind, signedKinds);
}

bool RyGeImpLinearEnt3d::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    // The type test comes first because the cast below relies on it.
    if (other.type(true) != type(true)) return false;
    const auto& line = static_cast<const RyGeImpLinearEnt3d&>(other);
    const auto [a, startA, endA] = getIntervalWithEnds();
    const auto [b, startB, endB] = line.getIntervalWithEnds();
    return origin_.isEqualTo(line.origin_, tol) && direction_.isEqualTo(line.direction_, tol) &&
           a.boundedBelow == b.boundedBelow && a.boundedAbove == b.boundedAbove &&
           startA.isEqualTo(startB, tol) && endA.isEqualTo(endB, tol);
}

bool RyGeImpLinearEnt3d::isEquivalentTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    // With directions of unit length, equivalent entities are equal.
    const auto normalized = [](RyGeImpLinearEnt3d line) {
        // The interval is scaled against the direction so that the ends stay where they are: a
        // direction of length 2 with 0 to 1 becomes a unit direction with 0 to 2. The lambda works
        // on a copy.
        const double length = line.direction_.length();
        line.direction_.normalizeInPlace();
        line.interval_.lower *= length;
        line.interval_.upper *= length;
        return line;
    };
    return other.type(true) == type(true) &&
           normalized(*this).isEqualTo(normalized(static_cast<const RyGeImpLinearEnt3d&>(other)), tol);
}

void RyGeImpLinearEnt3d::transformBy(const RyGeMatrix3d& transform)
{
    // The direction is mapped without the translation. Under an affine transform each parameter
    // then still gives the image of its old point, so interval_ can stay.
    origin_.setToProduct(transform, origin_);
    direction_.setToProduct(transform, direction_);
    NotifyTransformed(*this, transform);
}

RyGeInterval RyGeImpLinearEnt3d::getInterval(bool toEnd, bool fromStart) const
{
    // For an interval from 2 to 5, fromStart alone sets just the lower bound, at 2, and toEnd
    // alone just the upper bound, at 5. Both flags together give a default interval.
    if (!toEnd && !fromStart) return interval_;
    RyGeInterval result;
    if (fromStart && !toEnd && interval_.boundedBelow) {
        result.boundedBelow = true;
        result.lower = result.upper = interval_.lower;
    } else if (toEnd && !fromStart && interval_.boundedAbove) {
        result.boundedAbove = true;
        result.lower = result.upper = interval_.upper;
    }
    return result;
}

void RyGeImpLinearEnt3d::setInterval(const RyGeInterval& interval, bool notify)
{
    interval_ = interval;
    if (notify) NotifyIntervalChanged(*this);
}

void RyGeImpLinearEnt3d::resetInterval()
{
    // Only the numbers are reset, while the flags keep telling which ends are bounded.
    interval_.lower = 0.0;
    interval_.upper = interval_.isBounded() ? 1.0 : 0.0;
    NotifyIntervalChanged(*this);
}

void RyGeImpLinearEnt3d::reverseParam()
{
    if (interval_.isBounded()) {
        // With the origin moved to lower + upper, the interval maps onto itself: for 1 to 3 the
        // new origin is the old point at 4, so the new 1 is the old 3.
        origin_ = evalPoint(interval_.lower + interval_.upper);
    } else {
        std::swap(interval_.boundedBelow, interval_.boundedAbove);
        // Here the origin stays and parameters change sign. The flags are already swapped, so
        // boundedAbove means that the lower bound was the real one: a ray from 2 upwards becomes
        // one that ends at -2.
        interval_.lower = interval_.upper = interval_.boundedAbove ? -interval_.lower : -interval_.upper;
    }
    direction_ = -direction_;
    NotifyModified(*this);
}

void RyGeImpLinearEnt3d::evaluate(int, RyGeCurveEvalRecord& record) const
{
    // The requested order is ignored, since all derivatives of a line after the first are zero and
    // cost nothing.
    record.point = evalPoint(record.parameter);
    record.derivatives = {direction_, RyGeZeroVector3d, RyGeZeroVector3d};
    record.applyTransform();
    record.known = 4;
}

bool RyGeImpLinearEnt3d::getPerpendicularFoot(const RyGePoint3d& point, double& param,
                                              const RyGeTol& tol) const
{
    // The foot on the carrier counts only when it falls within the bounds; otherwise param stays
    // untouched.
    const bool hasFoot = isOnAtParam(paramOf(point, tol), tol);
    if (hasFoot) param = getClosestPointToPoint(point, tol).parameter;
    return hasFoot;
}

bool RyGeImpLinearEnt3d::isOnWithParam(const RyGePoint3d& point, double& param, const RyGeTol& tol) const
{
    return RyGeImpCurve3d::isOnWithParam(point, param, TolNear(origin_, point, tol));
}

bool RyGeImpLinearEnt3d::isOnWithinBounds(const RyGePoint3d& point, const RyGeTol& tol) const
{
    // Tests the parameter alone and not the distance from the line, so it suits points already
    // known to lie on the carrier, as in CrossLinearEnts for two lines in z = 0.
    return isOnAtParam(paramOf(point), tol);
}

bool RyGeImpLinearEnt3d::isPlanar(RyGeImpPlanarEnt& plane, const RyGeTol& tol) const
{
    // Many planes contain a line; this takes one of them. The plane is overwritten even when the
    // result is false.
    SetPlaneOriginNormal(plane, origin_, direction_.perpendicularVector());
    return !isPoint(tol);
}

bool RyGeImpLinearEnt3d::isLinear(RyGeImpLinearEnt3d& line, const RyGeTol& tol) const
{
    line.set(origin_, direction_, false, false);
    return !isPoint(tol);
}

std::unique_ptr<RyGeImpEntity3d> RyGeImpLinearEnt3d::getDegenerateEntity(const RyGeTol& tol) const
{
    if (!isPoint(tol)) return nullptr;
    return std::make_unique<RyGeImpPosition3d>(origin_,
                                               is2d() ? -EntityKind::position2d : EntityKind::position);
}

bool RyGeImpLinearEnt3d::extremeParamAlong(const RyGeVector3d& direction, double& param) const
{
    if (!interval_.isBounded()) return false;
    // Along a line the height changes evenly, so the extreme is at an end. When the line is
    // perpendicular to direction, the upper end is taken.
    const double rise = (interval_.upper - interval_.lower) * direction_.dotProduct(direction);
    param = rise < 0.0 ? interval_.lower : interval_.upper;
    return true;
}

bool RyGeImpLinearEnt3d::chordArea(double, double, double& area, const RyGeTol&) const
{
    area = 0.0;
    return true;
}

double RyGeImpLinearEnt3d::length(double fromParam, double toParam, double) const
{
    return evalPoint(fromParam).distanceTo(evalPoint(toParam));
}

double RyGeImpLinearEnt3d::paramAtLength(double datumParam, double length, bool forward, double) const
{
    // With a direction of length 2, a length of 6 is a step of 3. A zero direction gives infinity
    // or NaN, and then the datum is returned.
    const double step = length / direction_.length();
    return std::isfinite(step) ? datumParam + (forward ? step : -step) : datumParam;
}

RyGeImpBoundBlock3d RyGeImpLinearEnt3d::boundBlockOverInterval(const RyGeInterval& interval,
                                                               bool oriented) const
{
    constexpr double farAway = 1e12;
    // Open ends are replaced by parameters far out, so that the block stays finite.
    const RyGePoint3d start = evalPoint(interval.boundedBelow ? interval.lower : -farAway);
    const RyGePoint3d end = evalPoint(interval.boundedAbove ? interval.upper : farAway);
    RyGeImpBoundBlock3d block =
        oriented ? RyGeImpBoundBlock3d(start, {end - start}) : RyGeImpBoundBlock3d(start, end);
    AddBoundBlockMargin(block);
    return block;
}

CurvePieces RyGeImpLinearEnt3d::splitAtParam(double param) const
{
    const auto [interval, start, end] = getIntervalWithEnds();
    const RyGePoint3d middle = evalPoint(param);
    // Comparing points as well as parameters prevents a piece of no length at either end. An
    // unbounded line accepts every finite param.
    const bool insideBelow = !interval.boundedBelow || (param >= interval.lower && !middle.isEqualTo(start));
    const bool insideAbove = !interval.boundedAbove || (param <= interval.upper && !middle.isEqualTo(end));
    if (!insideBelow || !insideAbove || !std::isfinite(param)) return {};

    auto first = std::make_unique<RyGeImpLinearEnt3d>(*this),
         second = std::make_unique<RyGeImpLinearEnt3d>(*this);
    if (interval.boundedBelow) {
        first->setSegment(start, middle);
    } else {
        // This piece has no start to build a segment from, so it is set up as a ray from middle
        // backwards and then reversed. It ends at middle and runs in the original direction again.
        first->set(middle, -direction_, true, false);
        first->reverseParam();
    }
    if (interval.boundedAbove) {
        second->setSegment(middle, end);
    } else {
        second->set(middle, direction_, true, false);
    }
    return {std::move(first), std::move(second)};
}

bool RyGeImpLinearEnt3d::setEndPoint(bool atStart, const RyGePoint3d& point)
{
    if (atStart) {
        // The other end is evaluated with the old origin and direction before setSegment replaces
        // them.
        setSegment(point, evalPoint(interval_.upper));
    } else {
        setSegment(evalPoint(interval_.lower), point);
    }
    return true;
}

bool RyGeImpLinearEnt3d::overlapsCurve(const RyGeImpCurve3d& other, bool& sameDirection,
                                       const RyGeTol& tol) const
{
    if (!other.isKindOf(EntityKind::linearEntity, false)) return false;
    const auto& line = static_cast<const RyGeImpLinearEnt3d&>(other);
    // The bounds play no part: segments of one line with a gap between them also count. On false,
    // sameDirection stays untouched.
    if (!RyGeLinearEntIsColinear(*this, line, tol)) return false;
    sameDirection = direction_.dotProduct(line.direction_) > 0.0;
    return true;
}

std::unique_ptr<RyGeImpEntity3d> RyGeImpLinearEnt3d::projectOnPlane(const RyGeImpPlanarEnt& plane,
                                                                    const RyGeVector3d& direction,
                                                                    const RyGeTol& tol) const
{
    // A direction within the plane never reaches it, so there is no projection.
    if (direction.isPerpendicularWithin(PlaneNormal(plane))) return nullptr;
    const RyGePoint3d origin = origin_.projectAlong(plane, direction);
    // A line that runs along the direction collapses to one point.
    if (isPoint(tol) || direction.isParallelWithin(direction_, tol))
        return std::make_unique<RyGeImpPosition3d>(origin);
    const RyGeMatrix3d projection = RyGeMatrix3d::makeParallelProjection(plane, direction);
    auto line = std::make_unique<RyGeImpLinearEnt3d>(origin, projection * direction_, interval_.boundedBelow,
                                                     interval_.boundedAbove);
    // Parallel projection keeps proportions along the line, so the old interval fits the new one.
    // Nothing depends on the new object yet, hence no notification.
    line->setInterval(interval_, false);
    return line;
}
