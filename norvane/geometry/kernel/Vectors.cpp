#include "norvane/geometry/kernel/Vectors.h"

#include "norvane/geometry/kernel/RyGeHooks.h"

RyGeVector3d& RyGeVector3d::rotateBy(double angle, const RyGeVector3d& axis)
{
    const RyGeVector3d unitAxis = axis.normalized();
    const RyGeVector3d along = dotProduct(unitAxis) * unitAxis;
    const RyGeVector3d across = *this - along;
    const RyGeVector3d aside = unitAxis.crossProduct(across);
    return *this = along + across * std::cos(angle) + aside * std::sin(angle);
}

RyGeVector3d RyGeVector3d::perpendicularVector() const
{
    RyGeVector3d result;
    RyGeHooks::table.perpendicularVector(*this, result);
    return result.normalizeInPlace();
}

void RyGeVector3d::anyPerpendicular(const RyGeVector3d& v, RyGeVector3d& out)
{
    // Far from the z axis a vector in the plane z = 0 does; near it that one would be badly conditioned.
    constexpr double nearAxis = 1.0 / 64.0;
    if (std::abs(v.x) < nearAxis && std::abs(v.y) < nearAxis) {
        out = {v.z, 0.0, -v.x};
        if (!out.isEqualTo(RyGeZeroVector3d)) return;
    }
    out = {-v.y, v.x, 0.0};
}
