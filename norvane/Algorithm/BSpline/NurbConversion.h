#pragma once

#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

namespace BSplineAux {

NORVANE_API RyGeImpNurbCurve3d SplineCurveToNurbCurve3d(const BSplineCurve2d& curve);
/// Planar when the curve lies in the plane z = 0.
NORVANE_API BSplineCurve2d NurbCurve3dToSplineCurve(const RyGeImpNurbCurve3d& curve);

}  // namespace BSplineAux
