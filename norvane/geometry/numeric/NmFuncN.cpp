/*
 * Finds minima of functions of several variables inside a box by reducing each step to a search
 * along a line. Both minimize methods clamp x, trim d at the bounds and hand a function of the
 * step t to a shared line search, which updates x and fMin. The conjugate gradient loop repeats
 * this and reads the LineSearchResult to choose between stopping, restarting along steepest
 * descent and blending the new gradient with the former direction.
 */
#include "norvane/geometry/numeric/NmFuncN.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "norvane/geometry/numeric/NmFunc.h"

namespace {

constexpr double epsilon = std::numeric_limits<double>::epsilon();

void ClampToBounds(const NmFuncN& function, DoubleVector& x)
{
    for (int i = 0; i < function.dimension(); ++i)
        x[i] = std::max(function.lowerBounds[i], std::min(x[i], function.upperBounds[i]));
}

/// Takes off `d` what points out of the bounds at `x`, and answers how often the rest fits in.
double LongestStep(const NmFuncN& function, const DoubleVector& x, DoubleVector& d, double tol)
{
    // Infinite bounds set no limit of their own, so this caps the step: at 1e6 for a tol of 1e-6.
    double longest = 1.0 / tol;
    for (int i = 0; i < function.dimension(); ++i) {
        if (d[i] == 0.0) continue;
        const double room = d[i] > 0.0 ? function.upperBounds[i] - x[i] : x[i] - function.lowerBounds[i];
        if (room < tol) {
            d[i] = 0.0;
        } else {
            longest = std::min(longest, room / std::abs(d[i]));
        }
    }
    return longest;
}

/// Looks for the minimum of `line`, the function at `x` plus t times `d`, for t up to `longest`.
LineSearchResult SearchLine(const NmFuncN& function, const NmFunc& line, double longest, DoubleVector& x,
                            const DoubleVector& d, double& fMin, double tol)
{
    constexpr double noise = 100.0 * epsilon;
    const double atStart = fMin;
    double t = longest, end = longest, value = line.f(t);
    // Negated so that a NaN far out also shortens the step. With higher values at 8 and 4 but not
    // at 2, t ends at 2 and end at 4, which brackets a minimum between 0 and 4.
    while (!(value <= atStart)) {
        // Once the rise is within the rounding of both values, shorter steps can't reveal a
        // decrease.
        if (!(t >= epsilon) || !std::isfinite(t) ||
            value - atStart < (std::abs(value) + std::abs(atStart)) * noise)
            return LineSearchResult::noDecrease;
        end = t;
        t *= 0.5;
        value = line.f(t);
    }
    const bool reachesBounds = t == longest && value < atStart;
    if (reachesBounds) {
        fMin = value;
    } else if (!line.minimize(0.0, t, end, fMin, tol)) {
        return LineSearchResult::failed;
    }
    x += t * d;
    // Rounding in t times d may carry x just past a bound.
    ClampToBounds(function, x);
    return reachesBounds ? LineSearchResult::reachedBounds : LineSearchResult::foundMinimum;
}

}  // namespace

LineSearchResult NmFuncN::minimize(DoubleVector& x, DoubleVector& d, double& fMin, double tol) const
{
    ClampToBounds(*this, x);
    fMin = f(x);
    const double longest = LongestStep(*this, x, d, tol);
    if (d.maxAbs() <= 2.0 * tol) return LineSearchResult::noDirection;
    return SearchLine(*this, NmFunc([&](double t) { return f(x + t * d); }), longest, x, d, fMin, tol);
}

LineSearchResult NmFuncNC1::minimize(DoubleVector& x, DoubleVector& d, double& fMin, double tol) const
{
    ClampToBounds(*this, x);
    fMin = f(x);
    const double longest = LongestStep(*this, x, d, tol);
    if (d.maxAbs() <= 2.0 * tol) return LineSearchResult::noDirection;
    const NmFuncC1 line([&](double t) { return f(x + t * d); },
                        [&](double t) { return gradient(x + t * d).dot(d); });
    // A slope that is zero, positive or NaN leaves x at its clamped start.
    if (!(line.df(0.0) < 0.0)) return LineSearchResult::noDecrease;
    return SearchLine(*this, line, longest, x, d, fMin, tol);
}

namespace Norvane::Ko::detail {

bool MinimizeConjugateGradient(const NmFuncNC1& function, DoubleVector& x, double& fMin, double tol)
{
    constexpr int mostIterations = 66, restsNeeded = 4;
    ClampToBounds(function, x);
    double previous = function.f(x);
    DoubleVector gradient = function.gradient(x), conjugate = -gradient;
    int rests = 0;
    bool steepest = true;
    for (int iteration = 0; iteration < mostIterations; ++iteration) {
        const DoubleVector start = x;
        // A copy, because minimize zeroes the blocked components while the next conjugate
        // direction builds on the whole vector.
        DoubleVector direction = conjugate;
        const LineSearchResult result = function.minimize(x, direction, fMin, tol);

        bool rested = true;
        for (int i = 0; i < x.size(); ++i)
            rested = rested && 2.0 * std::abs(fMin - previous) <= tol * std::abs(x[i] - start[i]);
        // Rests add up over the whole run and needn't follow one another.
        rests += rested;
        const bool blocked = result == LineSearchResult::noDirection;
        // Blocked along steepest descent, x has no way down left; blocked along another direction,
        // it gets one more try from the plain gradient.
        if (rests >= restsNeeded || (blocked && steepest)) return std::isfinite(fMin);

        const DoubleVector last = gradient;
        previous = fMin;
        gradient = function.gradient(x);
        steepest = blocked || result == LineSearchResult::reachedBounds;
        if (steepest) {
            conjugate = -gradient;
        } else {
            const double size = last.dot(last);
            if (size == 0.0) return true;
            // If x stayed in place, the gradients cancel and this is steepest descent again.
            conjugate = (gradient - last).dot(gradient) / size * conjugate - gradient;
        }
    }
    return false;
}

}  // namespace Norvane::Ko::detail
