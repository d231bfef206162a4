/*
 * Builds the tests and the normal that all surfaces share on the virtual closestPointToPoint,
 * paramOf and evaluate, so that a derived class need not repeat them.
 */
#include "norvane/geometry/planes/RyGeImpSurface.h"

bool RyGeImpSurface::isKindOf(int kind, bool signedKinds) const
{
    return kind == EntityKind::surface || RyGeImpEntity3d::isKindOf(kind, signedKinds);
}

bool RyGeImpSurface::isOn(const RyGePoint3d& point, const RyGeTol& tol) const
{
    const RyGePoint3d closest = closestPointToPoint(point, tol);
    return closest.isEqualTo(point, Norvane::Ko::detail::TolNear(closest, point, tol));
}

bool RyGeImpSurface::isOnWithParam(const RyGePoint3d& point, RyGePoint2d& uv, const RyGeTol& tol) const
{
    uv = paramOf(point, tol);
    return isOn(point, tol);
}

RyGeVector3d RyGeImpSurface::evalNormal(RyGeSurfaceEvalRecord& record) const
{
    // Order 1 is enough, as the normal needs just the two first derivatives.
    evaluate(1, record);
    const RyGeVector3d normal = record.u.crossProduct(record.v).normalized();
    return normalReversed_ ? -normal : normal;
}
