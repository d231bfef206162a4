#include "norvane/geometry/numeric/Polynomial.h"

#include <cmath>
#include <limits>
#include <numeric>

namespace {

constexpr double negligible = 1e-12;
constexpr double roundingOfSum = 1e-14;  // in relation to its terms

}  // namespace

void Polynomial::trimDegree(double tol)
{
    int highest = degree();
    while (highest > 0 && std::abs(coefficients_[highest]) <= tol)
        --highest;
    coefficients_.setSize(highest + 1);
}

double Polynomial::evaluate(double x) const
{
    double value = 0.0;
    for (int i = coefficients_.size() - 1; i >= 0; --i)
        value = value * x + coefficients_[i];
    return value;
}

Polynomial Polynomial::derivative() const
{
    DoubleVector result(std::max(degree(), 1));
    for (int i = 1; i <= degree(); ++i)
        result[i - 1] = i * coefficients_[i];
    return Polynomial(std::move(result));
}

double Polynomial::rootBound() const
{
    double largest = 0.0;
    for (int i = 0; i < degree(); ++i)
        largest = std::max(largest, std::abs(coefficients_[i] / coefficients_[degree()]));
    return largest;
}

DoubleVector Polynomial::findRoots() const
{
    Polynomial trimmed = *this;
    trimmed.trimDegree(negligible);
    if (!std::isfinite(trimmed.evaluate(trimmed.rootBound() + 1.0))) return {};
    const DoubleVector ascending = trimmed.ascendingRoots();
    DoubleVector roots(ascending.size());
    for (int i = 0; i < roots.size(); ++i)
        roots[i] = ascending[i % 2 == 0 ? i / 2 : roots.size() - 1 - i / 2];
    return roots;
}

/// Between two roots of the derivative the polynomial rises or falls all the way, so it has at most one root
/// there.
DoubleVector Polynomial::ascendingRoots() const
{
    if (degree() == 0) return {};
    if (degree() == 1) return {-coefficients_[0] / coefficients_[1]};
    if (degree() == 2) return rootsOfQuadratic();

    const double bound = rootBound() + 1.0;
    DoubleVector turns = derivative().ascendingRoots(), roots;
    turns.append(bound);
    double last = -bound, lastValue = valueOrZero(last);
    for (const double turn : turns) {
        const double value = valueOrZero(turn);
        if (value == 0.0 && lastValue != 0.0) roots.append(turn);
        if (value * lastValue < 0.0) roots.append(rootBetween(last, turn));
        last = turn;
        lastValue = value;
    }
    return roots;
}

DoubleVector Polynomial::rootsOfQuadratic() const
{
    const double half = coefficients_[1] * 0.5 / coefficients_[2],
                 product = coefficients_[0] / coefficients_[2];
    const double discriminant = half * half - product;
    if (discriminant < -negligible) return {};
    if (discriminant < negligible) return {-half};
    // The sum of two numbers of the same sign loses no digits.
    const double outer = half <= 0.0 ? std::sqrt(discriminant) - half : -std::sqrt(discriminant) - half;
    const double inner = product / outer;
    return half <= 0.0 ? DoubleVector{inner, outer} : DoubleVector{outer, inner};
}

/// The value at `x`, or 0 when it is small beside the terms that it is the sum of.
double Polynomial::valueOrZero(double x) const
{
    double value = 0.0, size = 0.0;
    for (int i = degree(); i >= 0; --i) {
        value = value * x + coefficients_[i];
        size = size * std::abs(x) + std::abs(coefficients_[i]);
    }
    return std::abs(value) <= roundingOfSum * size ? 0.0 : value;
}

/// The root in a range at whose ends the values have opposite signs: Newton's steps, and halves where they
/// leave the range.
double Polynomial::rootBetween(double lower, double upper) const
{
    constexpr int mostSteps = 500;
    constexpr double resolution = 2.0 * std::numeric_limits<double>::epsilon();
    const Polynomial slope = derivative();
    const bool rises = evaluate(upper) > 0.0;
    double x = std::midpoint(lower, upper);
    for (int step = 0; step < mostSteps; ++step) {
        const double value = evaluate(x);
        if (value == 0.0) break;
        ((value < 0.0) == rises ? lower : upper) = x;
        double next = x - value / slope.evaluate(x);
        if (std::abs(next - x) <= resolution * std::abs(x)) break;
        if (!(next > lower && next < upper)) next = std::midpoint(lower, upper);
        x = next;
    }
    return x;
}
