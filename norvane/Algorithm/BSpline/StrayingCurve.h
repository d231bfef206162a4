#pragma once

#include <vector>

#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace BSplineAux {

/// Whether a curve leaves its points and turns back where there are none, as one does that must reach all
/// arms of a drawing that branches. Across a gap it leads on. `reach` is how far neighbouring points reach.
bool TurnsBackAwayFromPoints(const BSplineCurve2d& curve, const std::vector<RyGePoint2d>& points,
                             double reach);

}  // namespace BSplineAux
