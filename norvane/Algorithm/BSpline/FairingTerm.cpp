/*
 * Integrates the squared second derivative over Gauss nodes, either as one number or as the
 * derivatives of that number by the control points. Both functions take their nodes from
 * ForEachNode. The matrix and right side are added to, not cleared, so other terms can share them.
 */
#include "norvane/Algorithm/BSpline/FairingTerm.h"

#include <algorithm>

#include "norvane/Algorithm/BSpline/CurveEvaluation.h"
#include "norvane/Algorithm/BSpline/CurveIntegration.h"

namespace BSplineAux {
namespace {

/// Calls `visit(t, weight)` for parameters whose weighted sum is the integral of a product of two second
/// derivatives.
template <class Visit>
void ForEachNode(const BSplineCurve2d& curve, Visit visit)
{
    // A second derivative has degree order - 3 and a product of two has twice that, so 2 for order
    // 4. Orders below 3 would give a negative degree without the max.
    ForEachGaussNode(curve.knots, curve.order, 2 * std::max(curve.order - 3, 0), visit);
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
            // The remainder wraps a periodic curve: with 5 control points, first 3 and i 3 give
            // control point 1, so row 2.
            const int row = 2 * ((bend.first + i) % count);
            const double factor = 2.0 * weight * nodeWeight * bend.values[i];
            b[row] -= factor * curveBend.x;
            b[row + 1] -= factor * curveBend.y;
            for (int j = 0; j < curve.order; ++j) {
                const int column = 2 * ((bend.first + j) % count);
                // Only the lower triangle is filled; the mirrored entry turns up when i and j
                // change places.
                if (column > row) continue;
                matrix(row, column) += factor * bend.values[j];
                matrix(row + 1, column + 1) += factor * bend.values[j];
            }
        }
    });
}

}  // namespace BSplineAux
