#pragma once

#include <memory>

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

namespace Norvane::Ko::detail {

/// Drawing and surveying leave corners that are there twice, a rounding apart. Answers a polyline or
/// composite curve with one corner in place of each such pair; null when there is none, and for all other
/// curves. `distance` is that of an offset which must not notice, without a sign.
std::unique_ptr<RyGeImpCurve3d> WithoutSplitCorners(const RyGeImpCurve3d& curve, double distance,
                                                    const RyGeTol& tol);

}  // namespace Norvane::Ko::detail
