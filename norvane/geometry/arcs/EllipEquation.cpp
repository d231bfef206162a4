/*
 * Solves a quadratic equation in the cosine and sine of an angle, as its coefficients allow.
 * Without squares and products it is a single shifted cosine, and without linear terms it becomes
 * one in the doubled angle. Otherwise a quartic gives the roots, which Newton's iteration then
 * sharpens.
 */
#include "norvane/geometry/arcs/EllipEquation.h"

#include <cmath>
#include <numbers>

#include "norvane/geometry/numeric/Polynomial.h"

namespace Norvane::Ko::detail {

namespace {

using std::numbers::pi;

/// The roots of x cos(a) + y sin(a) + constant.
DoubleVector SolveLinear(double x, double y, double constant, double tol)
{
    const double amplitude = std::hypot(x, y), direction = std::atan2(y, x);
    if (amplitude <= tol) return {};
    const double level = constant / amplitude;
    if (!(std::abs(level) <= 1.0 + tol)) return {};
    if (std::abs(level) > 1.0 - tol) return {level < 0.0 ? direction : direction + pi};
    // The sum equals amplitude * cos(a - direction) + constant. For 3 cos(a) + 4 sin(a) - 2.5 the
    // level is -0.5, so the roots lie 60 degrees to either side of the direction.
    const double aside = std::acos(-level);
    return {direction + aside, direction - aside};
}

/// Newton's iteration, as long as the value falls.
double RefineEllipEquationRoot(const EllipEquation& equation, double angle)
{
    const auto& [cosCos, cosSin, sinSin, cosOnly, sinOnly, constant] = equation;
    constexpr int mostSteps = 66;
    double root = angle, smallest = HUGE_VAL;
    for (int step = 0; step < mostSteps; ++step) {
        const double c = std::cos(angle), s = std::sin(angle);
        const double value =
            cosCos * c * c + cosSin * c * s + sinSin * s * s + cosOnly * c + sinOnly * s + constant;
        // The negated test also stops on NaN, which a zero derivative can lead to. The best angle
        // so far is kept.
        if (!(std::abs(value) < smallest)) break;
        root = angle;
        smallest = std::abs(value);
        angle -=
            value / (2.0 * (sinSin - cosCos) * c * s + cosSin * (c * c - s * s) + sinOnly * c - cosOnly * s);
    }
    return root;
}

}  // namespace

DoubleVector SolveEllipEquation(const EllipEquation& equation, double tol)
{
    const auto& [cosCos, cosSin, sinSin, cosOnly, sinOnly, constant] = equation;
    const auto isZero = [tol](double coefficient) { return std::abs(coefficient) <= tol; };
    if (isZero(cosCos) && isZero(cosSin) && isZero(sinSin))
        return SolveLinear(cosOnly, sinOnly, constant, tol);

    // For cos(a)^2 - 0.25 the doubled angle has the cosine -0.5, so the halves are 60 and -60
    // degrees. Adding pi to each gives the other two roots.
    if (isZero(cosOnly) && isZero(sinOnly)) {
        // An equation in the doubled angle.
        const DoubleVector half =
            0.5 * SolveLinear(cosCos - sinSin, cosSin, cosCos + sinSin + 2.0 * constant, tol);
        DoubleVector roots = half;
        for (const double root : half)
            roots.append(root + pi);
        return roots;
    }

    // A polynomial in the tangent of half the angle, which has no value at pi.
    Polynomial polynomial({cosCos + cosOnly + constant, 2.0 * (sinOnly + cosSin),
                           4.0 * sinSin - 2.0 * cosCos + 2.0 * constant, 2.0 * (sinOnly - cosSin),
                           cosCos - cosOnly + constant});
    polynomial.trimDegree(tol);
    DoubleVector roots;
    // The leading coefficient is the value of the equation at pi, so pi is a root when that term
    // vanishes.
    if (polynomial.degree() < 4) roots.append(pi);
    for (const double tangent : polynomial.findRoots())
        roots.append(2.0 * std::atan(tangent));
    for (double& root : roots)
        root = RefineEllipEquationRoot(equation, root);
    return roots;
}

}  // namespace Norvane::Ko::detail
