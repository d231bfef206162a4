#pragma once

#include <functional>

#include "norvane/geometry/numeric/DoubleVector.h"

/// How the search for a minimum along a direction ended.
enum class LineSearchResult {
    failed = 4,
    foundMinimum = 5,
    noDecrease = 6,
    /// Nothing of the direction is left inside the bounds.
    noDirection = 7,
    /// The function falls all the way to the bounds.
    reachedBounds = 8,
};

/// A function of several variables in a box of bounds, which may be infinite.
class NmFuncN {
public:
    using Function = std::function<double(const DoubleVector&)>;

    NmFuncN(Function function, DoubleVector lower, DoubleVector upper)
        : f(std::move(function)), lowerBounds(std::move(lower)), upperBounds(std::move(upper))
    {
    }
    virtual ~NmFuncN() = default;

    Function f;
    DoubleVector lowerBounds;
    DoubleVector upperBounds;

    int dimension() const { return lowerBounds.size(); }

    /// Moves `x` along `d` to the lowest place inside the bounds; `fMin` is the value there. What points out
    /// of the bounds at `x` is taken off `d`.
    virtual LineSearchResult minimize(DoubleVector& x, DoubleVector& d, double& fMin, double tol) const;
};

/// A function of several variables with its gradient.
class NmFuncNC1 : public NmFuncN {
public:
    using Gradient = std::function<DoubleVector(const DoubleVector&)>;

    NmFuncNC1(Function function, Gradient gradientFunction, DoubleVector lower, DoubleVector upper)
        : NmFuncN(std::move(function), std::move(lower), std::move(upper)),
          gradient(std::move(gradientFunction))
    {
    }

    Gradient gradient;

    LineSearchResult minimize(DoubleVector& x, DoubleVector& d, double& fMin, double tol) const override;
};

namespace Norvane::Ko::detail {

/// Moves `x` to a minimum inside the bounds of `function`, `fMin` being the value there. False when the
/// search did not come to rest; `x` is then the best place found.
bool MinimizeConjugateGradient(const NmFuncNC1& function, DoubleVector& x, double& fMin, double tol);

}  // namespace Norvane::Ko::detail
