/*
 * Computes a curve beside a base curve and keeps it in step with that base through an object link.
 * The state is one record relative to the immediate base, plus an interval of its own. Evaluation,
 * comparison and resetting the interval first fold a chain of such records into a single one for
 * the innermost curve, anew at each call, so that no stored result can go stale. Parameters reach
 * the base through shift and sense; points come back through the distance and then the transform.
 * Transforming and reversing change only this state and notify dependents.
 */
#include "norvane/geometry/offset/RyGeImpOffsetCurve3d.h"

#include <algorithm>
#include <utility>

using namespace Norvane::Ko::detail;

namespace Norvane::Ko::detail {

namespace {

// The triple product of the transformed axes has the sign of the determinant, which is negative
// when left and right are exchanged.
bool IsMirroring(const RyGeMatrix3d& transform)
{
    const RyGeVector3d x = transform * RyGeVector3d{1.0, 0.0, 0.0},
                       y = transform * RyGeVector3d{0.0, 1.0, 0.0};
    return x.crossProduct(y).dotProduct(transform * RyGeVector3d{0.0, 0.0, 1.0}) < 0.0;
}

/// With both ends taken over by `map`, and exchanged when the sense changes.
template <class Map>
RyGeInterval Mapped(RyGeInterval interval, bool sameSense, const Map& map)
{
    interval.lower = map(interval.lower);
    interval.upper = map(interval.upper);
    // With a shift of 10 and opposite sense, [2, 5] maps to 8 and 5 and has to become [5, 8]. The
    // flags go along, so that an interval open above becomes one open below.
    if (!sameSense) {
        std::swap(interval.lower, interval.upper);
        std::swap(interval.boundedBelow, interval.boundedAbove);
    }
    return interval;
}

}  // namespace

RyGeInterval ResolvedOffset::baseIntervalOf(const RyGeInterval& interval) const
{
    return Mapped(interval, sameSense, [this](double t) { return baseParamOf(t); });
}

RyGeInterval ResolvedOffset::intervalOf(const RyGeInterval& baseInterval) const
{
    return Mapped(baseInterval, sameSense, [this](double s) { return paramOf(s); });
}

void ResolvedOffset::moveOn(double step, const RyGeVector3d& outerNormal)
{
    // Without a normal there is no side to add to. The given one is carried back before the
    // transform, since that is where normal and distance apply.
    if (normal == RyGeZeroVector3d) {
        normal = (transform.inverse() * outerNormal).normalized();
        distance = 0.0;
    }
    const RyGeVector3d seen = transform * normal;
    const double scale = seen.length();
    if (!(scale > 0.0)) return;
    // The step counts to the left of the curve as it runs behind the transform.
    const bool isOtherSide = (seen.dotProduct(outerNormal) < 0.0) != (!sameSense != IsMirroring(transform));
    // Opposed normals, a reversed sense and a mirroring each exchange the sides, so an odd number
    // of them takes the step off. The distance is scaled by the transform later: behind a
    // doubling, a step of 3 adds 1.5.
    distance += (isOtherSide ? -step : step) / scale;
}

ResolvedOffset ResolveOffsetBaseCurve(const RyGeImpOffsetCurve3d& curve)
{
    const ResolvedOffset& own = curve.own_;
    if (own.base == nullptr || own.base->type(false) != EntityKind::offsetCurve) return own;

    ResolvedOffset result = ResolveOffsetBaseCurve(static_cast<const RyGeImpOffsetCurve3d&>(*own.base));
    // The outer distance is measured on the inner curve as that one appears, so this has to come
    // before the outer transform and sense are merged in.
    result.moveOn(own.distance, own.normal);
    result.transform.multiply(own.transform, result.transform);
    // Needs the inner sense, so it precedes the next line. With inner shift 10 and outer shift 3,
    // both reversed, the result is shift 7 in the same sense: t = 1 gives 3 - 1 = 2, then 10 - 2 =
    // 8, which is 7 + 1.
    result.shift = result.baseParamOf(own.shift);
    result.sameSense = result.sameSense == own.sameSense;
    return result;
}

}  // namespace Norvane::Ko::detail

RyGeImpOffsetCurve3d::RyGeImpOffsetCurve3d(const RyGeImpCurve3d& base, const RyGeVector3d& normal,
                                           double distance, Nesting nesting)
    : RyGeImpCurve3d(base.is2d() ? -EntityKind::offsetCurve2d : EntityKind::offsetCurve),
      interval_(base.getInterval())
{
    const bool hasNormal = !normal.isEqualTo(RyGeZeroVector3d);
    const RyGeVector3d unitNormal = hasNormal ? normal.normalized() : RyGeZeroVector3d;
    if (nesting == Nesting::flatten && base.type(false) == EntityKind::offsetCurve) {
        own_ = ResolveOffsetBaseCurve(static_cast<const RyGeImpOffsetCurve3d&>(base));
        own_.moveOn(distance, unitNormal);
        // Turning both signs leaves distance times normal, and thus the curve, unchanged, but
        // makes the normal agree with the one that the caller gave.
        if ((own_.transform * own_.normal).dotProduct(unitNormal) < 0.0) {
            own_.normal = -own_.normal;
            own_.distance = -own_.distance;
        }
    } else {
        own_.base = &base;
        own_.normal = unitNormal;
        own_.distance = hasNormal ? distance : 0.0;
    }
    follow(own_.base);
}

RyGeImpOffsetCurve3d::RyGeImpOffsetCurve3d(const RyGeImpOffsetCurve3d& other)
    : RyGeImpCurve3d(other), own_(other.own_), interval_(other.interval_)
{
    // The copy needs its own link, because changes and the loss of the base are reported through
    // it.
    follow(own_.base);
}

void RyGeImpOffsetCurve3d::follow(const RyGeImpCurve3d* base)
{
    if (base != nullptr) LinkObjects(*this, *base, RelationRule::derivedCurve);
}

bool RyGeImpOffsetCurve3d::isKindOf(int kind, bool signedKinds) const
{
    return isVariant(kind, EntityKind::offsetCurve, EntityKind::offsetCurve2d, signedKinds) ||
           RyGeImpCurve3d::isKindOf(kind, signedKinds);
}

bool RyGeImpOffsetCurve3d::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    if (other.type(true) != type(true)) return false;
    // Comparing the folded forms lets a nested chain equal a flattened offset. Distance times
    // normal is compared as one vector, since turning both signs gives the same curve. An offset
    // that has lost its base equals nothing, not even itself.
    const ResolvedOffset a = ResolveOffsetBaseCurve(*this);
    const ResolvedOffset b = ResolveOffsetBaseCurve(static_cast<const RyGeImpOffsetCurve3d&>(other));
    return a.base != nullptr && b.base != nullptr && a.base->isEqualTo(*b.base, tol) &&
           (a.distance * a.normal - b.distance * b.normal).length() <= tol.pointTol &&
           a.transform.equalsWithin(b.transform, tol) && a.sameSense == b.sameSense &&
           std::abs(a.shift - b.shift) <= interval_.tolerance;
}

void RyGeImpOffsetCurve3d::transformBy(const RyGeMatrix3d& transform)
{
    own_.transform.multiply(transform, own_.transform);
    NotifyTransformed(*this, transform);
}

void RyGeImpOffsetCurve3d::onLinkedModified(RyGeObjectLink& link)
{
    if (link.rule == RelationRule::derivedCurve) NotifyModified(*this);
}

void RyGeImpOffsetCurve3d::onLinkedErased(RyGeObjectLink& link)
{
    if (link.rule != RelationRule::derivedCurve) return;
    // Cleared before dependents are told, so that their queries find no base instead of a dead
    // one.
    own_.base = nullptr;
    NotifyModified(*this);
}

RyGeInterval RyGeImpOffsetCurve3d::getInterval(bool toEnd, bool fromStart) const
{
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    if (!(toEnd || fromStart) || offset.base == nullptr) return interval_;
    // The end of a reversed offset lies at the start of its base.
    if (!offset.sameSense) std::swap(toEnd, fromStart);
    return offset.intervalOf(partOfBase()->getInterval(toEnd, fromStart));
}

void RyGeImpOffsetCurve3d::setInterval(const RyGeInterval& interval, bool notify)
{
    interval_ = interval;
    if (notify) NotifyIntervalChanged(*this);
}

void RyGeImpOffsetCurve3d::resetInterval()
{
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    if (offset.base == nullptr) return;
    // Works on a copy, so that the base keeps its own interval.
    const auto base = CopyOf<RyGeImpCurve3d>(*offset.base);
    base->resetInterval();
    setInterval(offset.intervalOf(base->getInterval()));
}

void RyGeImpOffsetCurve3d::reverseParam()
{
    const RyGeInterval interval = own_.base != nullptr ? own_.base->getInterval() : interval_;
    // Parameters are mirrored by t -> ends - t. The sum comes from the base and not from the
    // offset's own interval, so reversing twice restores everything while the base keeps its
    // interval, even if the offset was trimmed. Without bounds t becomes -t.
    const double ends = interval.isBounded() ? interval.lower + interval.upper : 0.0;
    // Has to use the old sense. For a base on [0, 10] and shift 0 the new shift is 10, so the new
    // parameter 3 reaches the base at 7, as the old 7 did.
    own_.shift = own_.baseParamOf(ends);
    own_.sameSense = !own_.sameSense;
    interval_ = Mapped(interval_, false, [ends](double t) { return ends - t; });
    NotifyModified(*this);
}

namespace {

/// The unit tangent of a curve and its first two derivatives.
struct TangentRates {
    RyGeVector3d tangent, first, second;
};

TangentRates RatesOf(const std::array<RyGeVector3d, 3>& derivatives, bool isAtEnd)
{
    const double speed = derivatives[0].length();
    if (!(speed > RyGeDefaultTol.vectorTol)) {
        // Where a curve stands still it leaves along its second derivative, or comes against it.
        const RyGeVector3d& acceleration = derivatives[1];
        // No direction can be told. The zero tangent leaves the offset point on the base.
        if (!(acceleration.length() > RyGeDefaultTol.vectorTol)) return {};
        return {isAtEnd ? -acceleration.normalized() : acceleration.normalized(), {}, {}};
    }
    const RyGeVector3d tangent = 1.0 / speed * derivatives[0];
    const RyGeVector3d second = 1.0 / speed * derivatives[1], third = 1.0 / speed * derivatives[2];
    const double growth = second.dotProduct(tangent);  // of the speed, as a part of it
    // Only the part across the tangent turns it. Derivatives (2, 0, 0) and (1, 4, 0) give second =
    // (0.5, 2, 0), growth 0.5 and first = (0, 2, 0).
    const RyGeVector3d first = second - growth * tangent;
    // The derivative of growth, needed by the product rule for the second derivative of the
    // tangent.
    const double growthRate = second.lengthSquared() + third.dotProduct(tangent) - 2.0 * growth * growth;
    return {tangent, first, third - growth * (first + second) - growthRate * tangent};
}

}  // namespace

void RyGeImpOffsetCurve3d::evaluate(int derivCount, RyGeCurveEvalRecord& record) const
{
    const int count = std::clamp(derivCount, 0, 3);
    // `known` counts the point as well, so a record with more than `count` entries already holds
    // all that is asked for.
    if (record.known > count) return;
    record.point = RyGeOrigin3d;
    record.derivatives = {};
    record.known = count + 1;
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    if (offset.base == nullptr) return;

    RyGeCurveEvalRecord at;
    at.moveTo(offset.baseParamOf(record.parameter));
    // One derivative more than requested, because the offset contains the unit tangent: its k-th
    // derivative depends on the base's derivative k + 1.
    offset.base->evaluate(std::min(count + 1, 3), at);
    if (offset.distance != 0.0) {
        const RyGeInterval interval = offset.base->getInterval();
        const bool isAtEnd = interval.boundedAbove && at.parameter >= interval.upper;
        const RyGeVector3d side = offset.distance * offset.normal;
        const TangentRates rates = RatesOf(at.derivatives, isAtEnd);
        // A positive distance leads to the left of the base, seen against the normal: with normal
        // (0, 0, 1), tangent (1, 0, 0) and distance 2 the point moves by (0, 2, 0).
        at.point += side.crossProduct(rates.tangent);
        at.derivatives[0] += side.crossProduct(rates.first);
        at.derivatives[1] += side.crossProduct(rates.second);
    }
    // Running backwards negates the first derivative; in the second one the two signs cancel.
    if (!offset.sameSense) at.derivatives[0] = -at.derivatives[0];

    record.point = offset.transform * at.point;
    for (int k = 0; k < std::min(count, 2); ++k)
        record.derivatives[k] = offset.transform * at.derivatives[k];
    record.applyTransform();
}
