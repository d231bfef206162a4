#pragma once

#include <memory>
#include <type_traits>

#include "norvane/Export.h"
#include "norvane/geometry/kernel/RyGeHooks.h"
#include "norvane/geometry/kernel/RyGeObjectLink.h"

class RyGeMatrix3d;

/// What an object is. Many kinds have a variant for objects that lie in the plane z = 0.
namespace EntityKind {
enum : int {
    entity2d = 0,
    entity = 1,
    pointEntity2d = 2,
    pointEntity = 3,
    position2d = 4,
    position = 5,
    pointOnCurve = 7,
    pointOnSurface = 8,
    circularArc2d = 10,
    circularArc = 11,
    curve2d = 14,
    curve = 15,
    ellipticalArc = 17,
    line2d = 18,
    line = 19,
    linearEntity2d = 20,
    linearEntity = 21,
    segment2d = 22,
    segment = 23,
    planarEntity = 24,
    plane = 25,
    ray2d = 26,
    ray = 27,
    surface = 28,
    spline2d = 33,
    polyline2d = 34,
    augmentedPolyline2d = 35,
    nurbCurve2d = 36,
    spline = 39,
    polyline = 40,
    augmentedPolyline = 41,
    nurbCurve = 42,
    compositeCurve2d = 46,
    compositeCurve = 47,
    curveIntersection = 60,
    boundBlock = 62,
    offsetCurve2d = 63,
    offsetCurve = 64,
    anyObject = 67,
    curveSampleData = 72,
    intervalBoundBlock = 75,
    externalObject = 77,
};
}  // namespace EntityKind

/// Root of everything that other objects can follow: see `LinkObjects`.
///
/// Links belong to the object, not to its value. A copy starts without any, an assignment keeps those of the
/// target, and an object takes its links along when it dies.
class NORVANE_API RyGeImpObject : public RyGeHookedAllocation {
public:
    virtual ~RyGeImpObject();

    /// Whether this object is of `kind`. Asked with `signedKinds`, an object in the plane z = 0 answers to
    /// the 2D kinds instead of those in space, and every object also to its exact kind.
    virtual bool isKindOf(int kind, bool signedKinds) const = 0;
    /// The kind that all objects of this class share, or the exact one.
    virtual int type(bool exact) const = 0;

    /// A new object of the same class.
    virtual std::unique_ptr<RyGeImpObject> copy() const = 0;

    /// What followers hear. The link tells which object reports; a handler may remove it. An erased object
    /// can't answer anything any more.
    virtual void onLinkedModified(RyGeObjectLink&) {}
    virtual void onLinkedErased(RyGeObjectLink&) {}
    virtual void onLinkedTransformed(RyGeObjectLink& link, const RyGeMatrix3d&) { onLinkedModified(link); }
    virtual void onLinkedIntervalChanged(RyGeObjectLink&) {}

protected:
    constexpr RyGeImpObject() noexcept = default;
    constexpr RyGeImpObject(const RyGeImpObject&) noexcept : RyGeHookedAllocation() {}
    RyGeImpObject& operator=(const RyGeImpObject&) noexcept { return *this; }

private:
    friend struct RyGeObjectLink;
    mutable std::unique_ptr<RyGeLinkList> links_;  // made with the first link
};

namespace Norvane::Ko::detail {

/// `RyGeImpObject::copy` as an object of the class that the caller names, which the original must be of or
/// derive from: `CopyOf<RyGeImpCurve3d>(curve)`. Value types such as `RyGeSegment2d` are copied as their
/// base.
template <class Class>
std::unique_ptr<Class> CopyOf(const std::type_identity_t<Class>& object)
{
    return std::unique_ptr<Class>(static_cast<Class*>(object.copy().release()));
}

}  // namespace Norvane::Ko::detail
