#pragma once

#include "norvane/geometry/offset/RyGeImpOffsetCurve3d.h"

namespace Norvane::Ko::detail {

/// The stretches on which an offset runs against its base, in ascending order: each lies between two cusps,
/// or between a cusp and an end of the curve. Where the ends of a closed curve meet inside of one, it counts
/// as two.
std::vector<RyGeInterval> FindOffsetCuspParams(const RyGeImpOffsetCurve3d& curve);

}  // namespace Norvane::Ko::detail
