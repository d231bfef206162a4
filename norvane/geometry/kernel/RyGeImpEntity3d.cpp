/*
 * Reduces moving, turning, mirroring and scaling an entity to one virtual call, transformBy, with
 * a matrix built for the purpose, so a derived class gets them all by implementing that one
 * method. It also creates the external twin on demand and ties its lifetime to the entity through
 * a link.
 */
#include "norvane/geometry/kernel/RyGeImpEntity3d.h"

#include "norvane/geometry/kernel/RyGeImpExternalObject.h"
#include "norvane/geometry/kernel/RyGeMatrix3d.h"

using namespace Norvane::Ko::detail;

bool RyGeImpEntity3d::isKindOf(int kind, bool signedKinds) const
{
    return kind == type(signedKinds) || kind == EntityKind::anyObject ||
           isVariant(kind, EntityKind::entity, EntityKind::entity2d, signedKinds);
}

bool RyGeImpEntity3d::isEquivalentTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    return isEqualTo(other, tol);
}

void RyGeImpEntity3d::translateBy(const RyGeVector3d& v)
{
    transformBy(RyGeMatrix3d::makeTranslation(v));
}

void RyGeImpEntity3d::rotateBy(double angle, const RyGeVector3d& axis, const RyGePoint3d& center)
{
    transformBy(RyGeMatrix3d::makeRotation(angle, axis, center));
}

void RyGeImpEntity3d::mirror(const RyGeImpPlanarEnt& plane)
{
    transformBy(RyGeMatrix3d::makeMirroring(plane));
}

void RyGeImpEntity3d::scaleBy(double factor, const RyGePoint3d& center)
{
    transformBy(RyGeMatrix3d::makeScaling(factor, center));
}

void* RyGeImpEntity3d::externalHandle() const
{
    if (const RyGeObjectLink* link = FindLink(*this, RelationRule::externalTwin))
        return static_cast<const RyGeImpExternalObject&>(link->other(*this)).handle();

    auto twin = std::make_unique<RyGeImpExternalObject>(createExternal());
    void* const handle = twin->handle();
    // The link must exist before the release: ReleaseIfUnowned finds the entity there as a
    // follower and stores the twin in the link. Without it the twin would be destroyed at once.
    LinkObjects(*this, *twin, RelationRule::externalTwin);
    ReleaseIfUnowned(std::move(twin));  // from here on it lives for this entity
    return handle;
}
