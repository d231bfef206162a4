#pragma once

#include <memory>
#include <span>

#include "norvane/Algorithm/profile/PrimitiveCurve.h"

namespace Norvane::Ko::detail {

/// How many times more closely than a line an arc must follow the points. It has one number more to do so
/// with, and smoothing bows the ends of short sides.
inline constexpr double arcAdvantage = 3.0;
/// Arcs of a larger radius are flat over the extent of the points; in diagonals of the rectangle around them.
inline constexpr double largestArcRadius = 2.5;

/// The line or arc that follows the points; the line unless the arc does so several times more closely. Null
/// when neither is at least three times `tolerance` long and on average within twice `tolerance` of the
/// points.
std::unique_ptr<PrimitiveCurve> FitCurve2d(std::span<const RyGePoint2d> points, double tolerance);

}  // namespace Norvane::Ko::detail
