#pragma once

#include <span>

#include "norvane/geometry/splines/RyGeEvalDataNurbCrv.h"

namespace Norvane::Ko::detail {

/// Where a polynomial is 0 on the range from 0 to 1, in ascending order; also where it only touches 0.
/// `heights` are the x coordinates of its control points, evenly spaced.
InlineArray<double, 8> RootsOfHeights(std::span<const double> heights);

// The other answers are about a Bezier curve, whose parameters run from 0 to 1. They come in ascending order.
// A few others may be among them where nothing much changes.

/// Where the curve is closer to the origin, or farther away, than on either side.
InlineArray<double, 8> TurnsOfDistance(std::span<const WeightedPoint> points);
/// Where the x coordinate is lower or higher than on either side.
InlineArray<double, 8> TurnsOfHeight(std::span<const WeightedPoint> points);

}  // namespace Norvane::Ko::detail
