/*
 * Keeps points that are either plain coordinates or a parameter on a curve or surface, the latter
 * worked out only when read. Such a point uses its record as a cache: a transform, another carrier
 * or a change of the carrier sets `known` to 0, and the next `evaluated` asks the carrier again.
 * `follow` moves the carrier pointer and its link together, from construction to destruction, so
 * that the carrier's changes and its end reach the point. Setters change the state first and
 * notify last.
 */
#include "norvane/geometry/kernel/PointEntities.h"

#include <utility>

#include "norvane/geometry/curves/RyGeImpCurve3d.h"
#include "norvane/geometry/planes/GlobalPlanesAndAxes.h"

using namespace Norvane::Ko::detail;

namespace {

/// What points without a carrier of their own lie on. These two never change, so nobody needs to follow them.
const RyGeImpCurve3d& DefaultCarrier(const RyGeImpCurve3d*)
{
    return RyGeStaticXAxis;
}
const RyGeImpSurface& DefaultCarrier(const RyGeImpSurface*)
{
    return RyGeStaticXYPlane;
}

}  // namespace

bool RyGeImpPointEnt3d::isKindOf(int kind, bool signedKinds) const
{
    return isVariant(kind, EntityKind::pointEntity, EntityKind::pointEntity2d, signedKinds) ||
           RyGeImpEntity3d::isKindOf(kind, signedKinds);
}

bool RyGeImpPointEnt3d::isOn(const RyGePoint3d& point, const RyGeTol& tol) const
{
    return point.isEqualTo(point3d(), tol);
}

bool RyGeImpPosition3d::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    return other.type(true) == type(true) &&
           point_.isEqualTo(static_cast<const RyGeImpPosition3d&>(other).point_, tol);
}

void RyGeImpPosition3d::transformBy(const RyGeMatrix3d& transform)
{
    point_.setToProduct(transform, point_);
    NotifyTransformed(*this, transform);
}

template <class Carrier, class Record>
RyGeImpPointOnCarrier<Carrier, Record>::RyGeImpPointOnCarrier(int typeCode, const Carrier& carrier,
                                                              const Parameter& parameter)
    : RyGeImpPointEnt3d(typeCode)
{
    record_.parameter = parameter;
    follow(&carrier);
}

template <class Carrier, class Record>
RyGeImpPointOnCarrier<Carrier, Record>::RyGeImpPointOnCarrier(const RyGeImpPointOnCarrier& other)
    : RyGeImpPointEnt3d(other), record_(other.record_)
{
    // The copy needs a link of its own: `carrier_` starts out null and is not taken over with the
    // record. A source whose carrier died leaves it null, and the copied record still holds the
    // last position.
    follow(other.carrier_);
}

template <class Carrier, class Record>
RyGeImpPointOnCarrier<Carrier, Record>& RyGeImpPointOnCarrier<Carrier, Record>::operator=(
    const RyGeImpPointOnCarrier& other)
{
    if (this == &other) return *this;
    record_ = other.record_;
    follow(other.carrier_);
    NotifyModified(*this);
    return *this;
}

template <class Carrier, class Record>
RyGeImpPointOnCarrier<Carrier, Record>::~RyGeImpPointOnCarrier()
{
    follow(nullptr);
}

template <class Carrier, class Record>
void RyGeImpPointOnCarrier<Carrier, Record>::follow(const Carrier* carrier)
{
    if (carrier == carrier_) return;
    const int rule =
        exactType() == EntityKind::pointOnCurve ? RelationRule::pointOnCurve : RelationRule::pointOnSurface;
    // The argument serves only to pick the overload, so null works too. The default carrier gets
    // neither a link nor an unlink.
    const Carrier* const standard = &DefaultCarrier(carrier);
    // The new link comes first: the old carrier may die with its last follower, and the new one may be a part
    // of it.
    if (carrier != nullptr && carrier != standard) LinkObjects(*this, *carrier, rule);
    // `carrier_` already names the new carrier when the old link goes. Should the old one die in
    // that call, `onLinkedErased` finds no match and leaves the new pointer alone.
    const Carrier* const old = std::exchange(carrier_, carrier);
    if (old != nullptr && old != standard) UnlinkObjects(*this, *old, rule);
}

template <class Carrier, class Record>
void RyGeImpPointOnCarrier<Carrier, Record>::setCarrier(const Carrier& carrier)
{
    if (&carrier == carrier_) return;
    follow(&carrier);
    record_.transform.reset();
    record_.known = 0;
    NotifyModified(*this);
}

template <class Carrier, class Record>
void RyGeImpPointOnCarrier<Carrier, Record>::setParameter(const Parameter& parameter)
{
    record_.moveTo(parameter);
    NotifyModified(*this);
}

template <class Carrier, class Record>
void RyGeImpPointOnCarrier<Carrier, Record>::setParameter(const Parameter& parameter,
                                                          const RyGePoint3d& point)
{
    record_.moveTo(parameter);
    record_.point = point;
    record_.known = 1;
    NotifyModified(*this);
}

template <class Carrier, class Record>
const Record& RyGeImpPointOnCarrier<Carrier, Record>::evaluated(int derivCount) const
{
    // `known` counts the point as well as the derivatives: at 1, a request for 2 derivatives
    // evaluates, while at 3 the record answers it. Without a carrier the record is returned as it
    // stands.
    if (carrier_ != nullptr && record_.known <= derivCount) carrier_->evaluate(derivCount, record_);
    return record_;
}

template <class Carrier, class Record>
bool RyGeImpPointOnCarrier<Carrier, Record>::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    if (other.type(true) != type(true)) return false;
    const auto& point = static_cast<const RyGeImpPointOnCarrier&>(other);
    const bool sameCarrier =
        carrier_ == point.carrier_ ||
        (carrier_ != nullptr && point.carrier_ != nullptr && carrier_->isEqualTo(*point.carrier_, tol));
    const auto& a = record_.transform;
    const auto& b = point.record_.transform;
    // Parameters are not compared: two that give the same place, such as both ends of a closed
    // curve, count as equal.
    return sameCarrier && a.has_value() == b.has_value() && (!a || a->equalsWithin(*b)) &&
           point3d().isEqualTo(point.point3d(), tol);
}

template <class Carrier, class Record>
void RyGeImpPointOnCarrier<Carrier, Record>::transformBy(const RyGeMatrix3d& transform)
{
    record_.transform = record_.transform ? transform.productOf(*record_.transform) : transform;
    record_.known = 0;
    NotifyTransformed(*this, transform);
}

template <class Carrier, class Record>
void RyGeImpPointOnCarrier<Carrier, Record>::onLinkedErased(RyGeObjectLink& link)
{
    // The pointer is cleared directly, without `follow`, so the dying carrier is not unlinked
    // again later. `known` stays, which keeps the last position readable.
    if (link.first == this && link.second == carrier_) carrier_ = nullptr;
}

// The template bodies are visible only here, so a further carrier type needs a line here, an
// `extern` line in the header and a `DefaultCarrier` overload.
template class RyGeImpPointOnCarrier<RyGeImpCurve3d, RyGeCurveEvalRecord>;
template class RyGeImpPointOnCarrier<RyGeImpSurface, RyGeSurfaceEvalRecord>;

RyGeImpPointOnCurve3d::RyGeImpPointOnCurve3d() : RyGeImpPointOnCurve3d(RyGeStaticXAxis) {}

std::unique_ptr<RyGeImpObject> RyGeImpPointOnCurve3d::copy() const
{
    return std::make_unique<RyGeImpPointOnCurve3d>(*this);
}

bool RyGeImpPointOnCurve3d::curvature(double& curvature) const
{
    RyGeVector3d normal;
    return curvatureAndNormal(curvature, normal);
}

bool RyGeImpPointOnCurve3d::curvatureAndNormal(double& curvature, RyGeVector3d& normal) const
{
    curvature = 0.0;
    normal = RyGeZeroVector3d;
    if (carrier() == nullptr) return false;
    const auto& [first, second, third] = evaluated(2).derivatives;
    const double speed = first.length();
    // Written as a negation so that a speed that is not a number is refused too.
    if (!(speed > RyGeDefaultTol.vectorTol)) return false;
    // On a circle of radius 2 with the angle as parameter, both derivatives have length 2 and are
    // perpendicular, so this gives 4 / 8 = 0.5.
    curvature = first.crossProduct(second).length() / (speed * speed * speed);
    normal = second - first * (first.dotProduct(second) / (speed * speed));
    return true;
}

RyGeImpPointOnSurface::RyGeImpPointOnSurface() : RyGeImpPointOnSurface(RyGeStaticXYPlane) {}

std::unique_ptr<RyGeImpObject> RyGeImpPointOnSurface::copy() const
{
    return std::make_unique<RyGeImpPointOnSurface>(*this);
}
