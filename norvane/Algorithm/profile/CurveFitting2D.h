#pragma once

#include <memory>
#include <span>

#include "norvane/Algorithm/profile/PrimitiveCurve.h"

namespace Norvane::Ko::detail {

/// The line or arc that follows the points; the line unless the arc does so several times more closely. Null
/// when neither is at least three times `tolerance` long and on average within twice `tolerance` of the
/// points.
std::unique_ptr<PrimitiveCurve> FitCurve2d(std::span<const RyGePoint2d> points, double tolerance);

}  // namespace Norvane::Ko::detail
