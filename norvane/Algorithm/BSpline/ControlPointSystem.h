#pragma once

#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"
#include "norvane/geometry/numeric/EnvelopeMatrix.h"

namespace BSplineAux {

/// An empty matrix for equations between control points that share a polynomial. Control point i has the
/// unknowns from i * `unknownsPerPoint` on.
Norvane::Ko::detail::EnvelopeMatrix ControlPointSystem(const BSplineCurve2d& curve, int unknownsPerPoint);

}  // namespace BSplineAux
