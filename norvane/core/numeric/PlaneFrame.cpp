#include "norvane/core/numeric/PlaneFrame.h"

#include <algorithm>
#include <cmath>

#include "norvane/core/numeric/Angles.h"

namespace Norvane::Ko::detail {

PlaneFrame::PlaneFrame(const RyGePoint3d& o, const RyGeVector3d& unitNormal) : origin(o)
{
    const double tilt = std::acos(std::clamp(unitNormal.z, -1.0, 1.0));
    const double azimuth = AzimuthOfUnitVector(unitNormal);
    const double st = std::sin(tilt), ct = std::cos(tilt), sa = std::sin(azimuth), ca = std::cos(azimuth);
    u = {-sa, ca, 0.0};
    v = {ct * ca, ct * sa, -st};
    w = {st * ca, st * sa, ct};
}

}  // namespace Norvane::Ko::detail
