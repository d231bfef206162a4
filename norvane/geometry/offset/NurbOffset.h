#pragma once

#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

namespace Norvane::Ko::detail {

/// A copy of a curve that stands still at an end because control points coincide there, with these points a
/// little apart, so that the curve has a direction. Null when it needs no repair or is beyond it.
std::unique_ptr<RyGeImpNurbCurve3d> RepairDegenerateSplineEnds(const RyGeImpNurbCurve3d& curve,
                                                               const RyGeTol& tol = RyGeDefaultTol);

}  // namespace Norvane::Ko::detail
