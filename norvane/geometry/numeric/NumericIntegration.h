#pragma once

#include "norvane/geometry/numeric/NmFunc.h"

namespace Norvane::Ko::detail {

struct Integral {
    double value = 0.0;
    /// Estimate of how far the value may be off.
    double error = 0.0;
    /// False when the wanted accuracy was not reached; the value is then the best one found.
    bool converged = false;
    /// Where the accuracy was first given up; the lower end when it never was.
    double failPosition = 0.0;
};

/// The integral of `f` from `a` to `b`, which may be the lower end, within `tol` times its value.
Integral IntegrateFunction(const NmFunc::Function& f, double a, double b, double tol);

/// The same for a function that never changes its sign and is smooth between the ends, within `tol`.
/// The value is positive from a lower to a higher end, whatever the sign of the function.
Integral IntegrateTrapezoidExtrapolated(const NmFunc::Function& f, double a, double b, double tol);

/// The integral of a function that changes quickly near the end `a`, or with `backwards` near `b`: the range
/// is walked from there in pieces, the first of which is `step` long. Each piece is exact within `tol` times
/// its value.
double IntegrateRombergPieces(const NmFunc::Function& f, double a, double b, double step, bool backwards,
                              double tol);

}  // namespace Norvane::Ko::detail
