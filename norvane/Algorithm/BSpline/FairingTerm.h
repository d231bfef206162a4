#pragma once

#include <span>

#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"
#include "norvane/geometry/numeric/EnvelopeMatrix.h"

namespace BSplineAux {

/// How much a curve bends: the integral of its squared second derivative. 0 for a straight curve that is
/// run through evenly.
double SplineCurveFairingEnergy(const BSplineCurve2d& curve);

/// Adds `weight` times the energy to a system for the steps of the control points, which is to find the least
/// of a sum: its second derivatives to `matrix`, and less its first ones to `b`. The unknowns are x and y of
/// each control point in turn, as `ControlPointSystem` arranges them.
void SplineCurveFairingMatrix(const BSplineCurve2d& curve, double weight,
                              Norvane::Ko::detail::EnvelopeMatrix& matrix, std::span<double> b);

}  // namespace BSplineAux
