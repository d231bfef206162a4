#include "norvane/geometry/splines/BezierFeet.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/numeric/NmFunc.h"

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

/// Bernstein coefficients of a polynomial with the sign of the derivative of the distance.
Coefficients SlopeOfDistance(std::span<const WeightedPoint> points)
{
    const int degree = static_cast<int>(points.size()) - 1;
    const auto factors = [&](double WeightedPoint::*coordinate) {
        Coefficients result(degree + 1);
        ForEachBinomial(degree,
                        [&](int i, double binomial) { result[i] = binomial * points[i].*coordinate; });
        return result;
    };
    const auto derivative = [&](double WeightedPoint::*coordinate) {
        Coefficients result(degree);
        ForEachBinomial(degree - 1, [&](int i, double binomial) {
            result[i] = binomial * (points[i + 1].*coordinate - points[i].*coordinate);
        });
        return result;
    };

    // With the weighted point p and the weight w the distance is |p| / w, and the polynomial
    // p p' w - p p w', in which p p' is enough as long as the weight stays the same.
    Coefficients slope(2 * degree), square(2 * degree + 1);
    for (const auto coordinate : {&WeightedPoint::x, &WeightedPoint::y, &WeightedPoint::z}) {
        const Coefficients p = factors(coordinate);
        AddProduct(p, derivative(coordinate), 1.0, slope);
        AddProduct(p, p, 1.0, square);
    }
    const Coefficients weight = factors(&WeightedPoint::w), weightChange = derivative(&WeightedPoint::w);
    if (std::any_of(weightChange.begin(), weightChange.end(), [](double change) { return change != 0.0; })) {
        Coefficients rational(3 * degree);
        AddProduct(slope, weight, 1.0, rational);
        AddProduct(square, weightChange, -1.0, rational);
        slope = rational;
    }
    ForEachBinomial(slope.size() - 1, [&](int i, double binomial) { slope[i] /= binomial; });
    return slope;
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

double ValueAt(const Coefficients& c, double t)
{
    double value = 0.0, power = 1.0;
    ForEachBinomial(c.size() - 1, [&](int i, double binomial) {
        value = value * (1.0 - t) + binomial * c[i] * power;
        power *= t;
    });
    return value;
}

/// Finds where a polynomial rises through zero.
class RiseFinder {
public:
    explicit RiseFinder(const Coefficients& polynomial)
    {
        constexpr double rounding = 1e-15;
        for (const double c : polynomial)
            negligible_ = std::max(negligible_, rounding * std::abs(c));
        search(polynomial, 0.0, 1.0);
    }

    const InlineArray<double, 8>& rises() const { return rises_; }

private:
    void search(const Coefficients& c, double from, double to)
    {
        int changes = 0;
        double last = 0.0;
        for (const double value : c) {
            if (!(std::abs(value) > negligible_)) continue;
            changes += value * last < 0.0;
            last = value;
        }
        if (changes == 0 || (changes == 1 && last < 0.0)) return;

        constexpr double narrowest = 1e-8;
        if (changes == 1 && std::abs(c[0]) > negligible_ && std::abs(c[c.size() - 1]) > negligible_) {
            const NmFunc polynomial([&c](double t) { return ValueAt(c, t); });
            double root = 0.5;
            polynomial.findRootBetween(root, 0.0, 1.0, negligible_);
            rises_.append(std::lerp(from, to, root));
        } else if (to - from < narrowest) {
            rises_.append(from);
        } else {
            const auto [lower, upper] = Halves(c);
            const double middle = 0.5 * (from + to);
            search(lower, from, middle);
            if (std::abs(upper[0]) <= negligible_) rises_.append(middle);
            search(upper, middle, to);
        }
    }

    double negligible_ = 0.0;
    InlineArray<double, 8> rises_;
};

}  // namespace

InlineArray<double, 8> FeetOnBezier(std::span<const WeightedPoint> points)
{
    if (points.size() < 2) return {};
    return RiseFinder(SlopeOfDistance(points)).rises();
}

}  // namespace Norvane::Ko::detail
