#include "norvane/Algorithm/BSpline/FairingTerm.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "norvane/Algorithm/BSpline/CurveEvaluation.h"

namespace BSplineAux {
namespace {

struct Node {
    double place, weight;
};

/// Gauss-Legendre's rule on the range from 0 to 1, which is exact up to the degree 2 `count` - 1.
std::vector<Node> GaussRule(int count)
{
    constexpr int newtonSteps = 8;
    std::vector<Node> rule;
    for (int i = 0; i < count; ++i) {
        // The nodes are the roots of a Legendre polynomial, here between -1 and 1.
        double x = std::cos(std::numbers::pi * (i + 0.75) / (count + 0.5)), slope = 1.0;
        for (int step = 0; step < newtonSteps; ++step) {
            double value = x, previous = 1.0;
            for (int n = 2; n <= count; ++n)
                previous = std::exchange(value, ((2 * n - 1) * x * value - (n - 1) * previous) / n);
            slope = count * (x * value - previous) / (x * x - 1.0);
            x -= value / slope;
        }
        rule.push_back({0.5 * (1.0 + x), 1.0 / ((1.0 - x * x) * slope * slope)});
    }
    return rule;
}

/// Calls `visit(t, weight)` for parameters whose weighted sum is the integral of a product of two second
/// derivatives.
template <class Visit>
void ForEachNode(const BSplineCurve2d& curve, Visit visit)
{
    const std::vector<Node> rule = GaussRule(std::max(curve.order - 2, 1));
    for (int i = curve.order - 1; i < curve.knots.length() - curve.order; ++i) {
        const double from = curve.knots[i], length = curve.knots[i + 1] - from;
        if (!(length > 0.0)) continue;
        for (const Node& node : rule)
            visit(from + node.place * length, node.weight * length);
    }
}

}  // namespace

double SplineCurveFairingEnergy(const BSplineCurve2d& curve)
{
    double energy = 0.0;
    ForEachNode(curve, [&](double t, double weight) {
        energy += weight * SplineCurveDerivativeAt(curve, t, 2).lengthSquared();
    });
    return energy;
}

void SplineCurveFairingMatrix(const BSplineCurve2d& curve, double weight,
                              Norvane::Ko::detail::EnvelopeMatrix& matrix, std::span<double> b)
{
    const int count = curve.controlPointCount();
    ForEachNode(curve, [&](double t, double nodeWeight) {
        const BasisValues bend = SplineCurveCoxDeBoorBasis(curve, t, 2);
        const RyGeVector2d curveBend = SplineCurveDerivativeAt(curve, t, 2);
        for (int i = 0; i < curve.order; ++i) {
            const int row = 2 * ((bend.first + i) % count);
            const double factor = 2.0 * weight * nodeWeight * bend.values[i];
            b[row] -= factor * curveBend.x;
            b[row + 1] -= factor * curveBend.y;
            for (int j = 0; j < curve.order; ++j) {
                const int column = 2 * ((bend.first + j) % count);
                if (column > row) continue;
                matrix(row, column) += factor * bend.values[j];
                matrix(row + 1, column + 1) += factor * bend.values[j];
            }
        }
    });
}

}  // namespace BSplineAux
