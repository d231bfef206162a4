#pragma once

#include <cstddef>
#include <functional>
#include <span>

namespace Norvane::Ko::detail {

/// Writes the residuals of the parameters `x`; false when these have none. Must not throw.
using ResidualFunction = std::function<bool(std::span<const double> x, std::span<double> residuals)>;

/// Moves `x` until neither it nor the sum of the squared residuals changes by more than about the share
/// `tolerance`. Derivatives are taken in steps relative to a parameter's size: none should start near 0.
///
/// The last call of `function` is for the answer, so what it notes beside the residuals is that of the
/// answer. False for fewer residuals than parameters, and when the start or the answer has no residuals.
bool MinimiseSquares(const ResidualFunction& function, std::size_t residualCount, double tolerance,
                     std::span<double> x);

}  // namespace Norvane::Ko::detail
