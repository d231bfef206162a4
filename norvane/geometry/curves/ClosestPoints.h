#pragma once

#include <optional>

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

namespace Norvane::Ko::detail {

/// The closest of the pairs that consist of a bounded end of one curve and its closest point on the other
/// one; nothing when neither curve has an end.
std::optional<CurvePointPair> ClosestPointsAtCurveEnds(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b,
                                                       const RyGeTol& tol = RyGeDefaultTol);

}  // namespace Norvane::Ko::detail
