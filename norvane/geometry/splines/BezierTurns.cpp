#include "norvane/geometry/splines/BezierTurns.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Norvane::Ko::detail {
namespace {

/// A polynomial of degree n by its n + 1 coefficients. There are two kinds of them: the factors of
/// t^i (1 - t)^(n - i), with which products are easy, and the Bernstein coefficients, which are those without
/// their binomials. The Bernstein coefficients change their sign at least as often as the polynomial has
/// roots between 0 and 1, and with each halving of the range the two numbers come closer.
using Coefficients = InlineArray<double, 16>;

/// Calls `visit(i, binomial)` for each coefficient.
template <class Visit>
void ForEachBinomial(int degree, Visit visit)
{
    double binomial = 1.0;
    for (int i = 0; i <= degree; ++i) {
        visit(i, binomial);
        binomial *= static_cast<double>(degree - i) / (i + 1);
    }
}

void AddProduct(const Coefficients& a, const Coefficients& b, double sign, Coefficients& sum)
{
    for (int i = 0; i < a.size(); ++i) {
        for (int j = 0; j < b.size(); ++j)
            sum[i + j] += sign * a[i] * b[j];
    }
}

/// A polynomial with the factors of t^i (1 - t)^(n - i), from one coordinate of the control points, and its
/// derivative but for a positive factor.
struct Coordinate {
    Coefficients value, derivative;

    Coordinate(std::span<const WeightedPoint> points, double WeightedPoint::* coordinate)
    {
        const int degree = static_cast<int>(points.size()) - 1;
        value.assign(degree + 1, 0.0);
        ForEachBinomial(degree, [&](int i, double binomial) { value[i] = binomial * points[i].*coordinate; });
        derivative.assign(degree, 0.0);
        ForEachBinomial(degree - 1, [&](int i, double binomial) {
            derivative[i] = binomial * (points[i + 1].*coordinate - points[i].*coordinate);
        });
    }
};

/// Bernstein coefficients of f' w - f w', which has the sign of the derivative of f / w. f' alone has it as
/// long as the weight stays the same.
Coefficients SlopeOfQuotient(Coefficients derivative, const Coefficients& value, const Coordinate& weight)
{
    const auto isNotZero = [](double change) { return change != 0.0; };
    if (std::any_of(weight.derivative.begin(), weight.derivative.end(), isNotZero)) {
        Coefficients slope(derivative.size() + weight.value.size() - 1);
        AddProduct(derivative, weight.value, 1.0, slope);
        AddProduct(value, weight.derivative, -1.0, slope);
        derivative = slope;
    }
    ForEachBinomial(derivative.size() - 1, [&](int i, double binomial) { derivative[i] /= binomial; });
    return derivative;
}

/// De Casteljau's construction: the halves of a polynomial, each on a range from 0 to 1 of its own.
std::pair<Coefficients, Coefficients> Halves(const Coefficients& whole)
{
    Coefficients lower = whole, upper = whole;
    for (int step = 1; step < whole.size(); ++step) {
        for (int i = 0; i + step < whole.size(); ++i)
            upper[i] = 0.5 * (upper[i] + upper[i + 1]);
        lower[step] = upper[0];
    }
    return {lower, upper};
}

/// A polynomial by its Bernstein coefficients, for many places between 0 and 1.
class BernsteinPolynomial {
public:
    explicit BernsteinPolynomial(const Coefficients& c) : factors_(c)
    {
        ForEachBinomial(c.size() - 1, [&](int i, double binomial) { factors_[i] *= binomial; });
    }

    double at(double t) const
    {
        double value = 0.0, power = 1.0;
        for (const double factor : factors_) {
            value = value * (1.0 - t) + factor * power;
            power *= t;
        }
        return value;
    }

private:
    Coefficients factors_;
};

/// The root of a polynomial that changes its sign once, by Newton's steps between the ends of a range that
/// shrinks around it. Values within `negligible` count as 0.
double OnlyRoot(const Coefficients& c, double negligible)
{
    constexpr double narrowest = 1e-15;
    constexpr int mostSteps = 200;
    const int degree = c.size() - 1;
    Coefficients rate(degree);
    for (int i = 0; i < degree; ++i)
        rate[i] = degree * (c[i + 1] - c[i]);
    const BernsteinPolynomial polynomial(c), slope(rate);

    double lower = 0.0, upper = 1.0, root = c[0] / (c[0] - c[degree]);
    for (int step = 0; step < mostSteps && upper - lower > narrowest; ++step) {
        const double value = polynomial.at(root);
        if (!(std::abs(value) > negligible)) break;
        ((value < 0.0) == (c[0] < 0.0) ? lower : upper) = root;
        const double next = root - value / slope.at(root);
        root = next > lower && next < upper ? next : std::midpoint(lower, upper);
    }
    return root;
}

/// Finds where a polynomial changes its sign.
class SignChanges {
public:
    /// With `touches`, also where it is 0 without a change.
    explicit SignChanges(const Coefficients& polynomial, bool touches = false) : touches_(touches)
    {
        constexpr double rounding = 1e-15;
        for (const double c : polynomial)
            negligible_ = std::max(negligible_, rounding * std::abs(c));
        search(polynomial, 0.0, 1.0);
    }

    const InlineArray<double, 8>& places() const { return places_; }
    /// Whether a value is 0 but for rounding.
    bool isZero(double value) const { return !(std::abs(value) > negligible_); }

private:
    void search(const Coefficients& c, double from, double to)
    {
        int changes = 0;
        double last = 0.0;
        for (const double value : c) {
            if (!(std::abs(value) > negligible_)) continue;
            changes += last != 0.0 && (value < 0.0) != (last < 0.0);
            last = value;
        }
        if (changes == 0) {
            if (touches_ && last == 0.0) places_.append(0.5 * (from + to));
            return;
        }

        constexpr double narrowest = 1e-8;
        if (changes == 1 && std::abs(c[0]) > negligible_ && std::abs(c[c.size() - 1]) > negligible_) {
            places_.append(std::lerp(from, to, OnlyRoot(c, negligible_)));
        } else if (to - from < narrowest) {
            places_.append(from);
        } else {
            const auto [lower, upper] = Halves(c);
            const double middle = 0.5 * (from + to);
            search(lower, from, middle);
            if (std::abs(upper[0]) <= negligible_) places_.append(middle);
            search(upper, middle, to);
        }
    }

    bool touches_;
    double negligible_ = 0.0;
    InlineArray<double, 8> places_;
};

}  // namespace

InlineArray<double, 8> RootsOfHeights(std::span<const double> heights)
{
    Coefficients polynomial(static_cast<int>(heights.size()));
    std::ranges::copy(heights, polynomial.begin());
    const SignChanges changes(polynomial, true);
    InlineArray<double, 8> roots;
    if (changes.isZero(heights.front())) roots.append(0.0);
    for (const double place : changes.places())
        roots.append(place);
    if (changes.isZero(heights.back())) roots.append(1.0);
    return roots;
}

InlineArray<double, 8> TurnsOfDistance(std::span<const WeightedPoint> points)
{
    if (points.size() < 2) return {};
    // Half the derivative of the squared distance from the weighted point, and the squared distance. The
    // weight enters it squared, too, which makes up for the half.
    const int degree = static_cast<int>(points.size()) - 1;
    Coefficients derivative(2 * degree), square(2 * degree + 1);
    for (const auto axis : {&WeightedPoint::x, &WeightedPoint::y, &WeightedPoint::z}) {
        const Coordinate coordinate(points, axis);
        AddProduct(coordinate.value, coordinate.derivative, 1.0, derivative);
        AddProduct(coordinate.value, coordinate.value, 1.0, square);
    }
    return SignChanges(SlopeOfQuotient(derivative, square, {points, &WeightedPoint::w})).places();
}

InlineArray<double, 8> TurnsOfHeight(std::span<const WeightedPoint> points)
{
    if (points.size() < 2) return {};
    const Coordinate height(points, &WeightedPoint::x);
    return SignChanges(SlopeOfQuotient(height.derivative, height.value, {points, &WeightedPoint::w}))
        .places();
}

}  // namespace Norvane::Ko::detail
