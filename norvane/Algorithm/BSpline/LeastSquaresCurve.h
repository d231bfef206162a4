#pragma once

#include <optional>
#include <span>

#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"

namespace BSplineAux {

/// The curve from 0 to 1 that passes closest to the points, which are in their order along it. With more
/// control points than points it passes through them, and its control points stay close to their centre.
///
/// None for fewer points or control points than the order, and when the points don't determine the curve.
NORVANE_API std::optional<BSplineCurve2d> SplineCurveLeastSquares(std::span<const RyGePoint2d> points,
                                                                  int order, int controlPointCount,
                                                                  bool periodic);

}  // namespace BSplineAux
