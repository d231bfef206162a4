#include "norvane/core/numeric/PlaneFrame.h"

#include <cmath>

#include "norvane/core/numeric/Angles.h"

namespace Norvane::Ko::detail {

PlaneFrame::PlaneFrame(const RyGePoint3d& o, const RyGeVector3d& unitNormal) : origin(o), w(unitNormal)
{
    // Near the poles the azimuth counts as 0, so that the noise of a level plane's normal doesn't turn its
    // frame.
    const double azimuth = AzimuthOfUnitVector(unitNormal);
    u = {-std::sin(azimuth), std::cos(azimuth), 0.0};
    u = (u - u.dotProduct(w) * w).normalized();
    v = u.crossProduct(w);
}

PlaneFrame::PlaneFrame(const RyGePoint3d& o, const DirectionAngles& normal)
    : origin(o), u{-std::sin(normal.azimuth), std::cos(normal.azimuth), 0.0}, w(DirectionOfAngles(normal))
{
    v = u.crossProduct(w);
}

}  // namespace Norvane::Ko::detail
