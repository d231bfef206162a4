#pragma once

#include <array>

#include "norvane/geometry/numeric/DoubleVector.h"

namespace Norvane::Ko::detail {

/// The equation c0 cos(a)^2 + c1 cos(a) sin(a) + c2 sin(a)^2 + c3 cos(a) + c4 sin(a) + c5 = 0.
using EllipEquation = std::array<double, 6>;

/// The angles that solve the equation, each one once, in radians. There are none when every angle does.
/// Coefficients within `tol` of 0 don't count.
DoubleVector SolveEllipEquation(const EllipEquation& equation, double tol);

}  // namespace Norvane::Ko::detail
