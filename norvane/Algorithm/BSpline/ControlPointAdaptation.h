#pragma once

#include "norvane/Algorithm/BSpline/SquaredDistanceFit.h"

namespace BSplineAux {

/// Refines a curve again and again, each time with one control point more where it is farthest from the
/// points, or one less where it needs them least, until its errors suit the spacing of the points. None when
/// cancelled, and when the first curve has no finite error.
std::optional<RefinedCurve> AdaptControlPoints(const BSplineCurve2d& start,
                                               const std::vector<RyGePoint2d>& points,
                                               const RefinementLimits& limits, double pointSpacing,
                                               Norvane::Ko::Progress& progress);

}  // namespace BSplineAux
