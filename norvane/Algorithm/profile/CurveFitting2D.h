#pragma once

#include <memory>
#include <span>

#include "norvane/Algorithm/profile/PrimitiveCurve.h"

namespace Norvane::Ko::detail {

/// The line or arc that follows the points more closely; the line when both do alike. Null when neither is at
/// least three times `tolerance` long and on average within twice `tolerance` of the points.
std::unique_ptr<PrimitiveCurve> FitCurve2d(std::span<const RyGePoint2d> points, double tolerance);

}  // namespace Norvane::Ko::detail
