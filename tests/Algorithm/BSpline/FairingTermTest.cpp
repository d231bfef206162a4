/*
 * Checks the fairing energy of a curve and the linear system made from it. The energy is first
 * compared with values worked out by hand; the matrix and the right side are then compared with
 * differences of that energy when single coordinates of the control points move.
 */
#include "norvane/Algorithm/BSpline/FairingTerm.h"

#include <gtest/gtest.h>

#include "norvane/Algorithm/BSpline/ControlPointSystem.h"
#include "norvane/Algorithm/BSpline/KnotVectors.h"

namespace BSplineAux {
namespace {

BSplineCurve2d Curve(int order, bool periodic, const std::vector<RyGePoint2d>& points)
{
    BSplineCurve2d curve = {
        order, periodic, SplineKnotUniform(static_cast<int>(points.size()), order, periodic), {}};
    std::ranges::transform(points, std::back_inserter(curve.controlPoints), PlanarControlPoint);
    return curve;
}

TEST(FairingTerm, Energy)
{
    // The energy is the integral of the squared second derivative. Here that derivative is 6 (1 -
    // 2t, -1), which gives 36 (1/3 + 1) = 48. Evenly spaced points on a line and curves of order 2
    // have none.
    EXPECT_NEAR(SplineCurveFairingEnergy(Curve(4, false, {{0, 0}, {0, 1}, {1, 1}, {1, 0}})), 48.0, 1e-10);
    EXPECT_NEAR(SplineCurveFairingEnergy(Curve(4, false, {{0, 0}, {1, 2}, {2, 4}, {3, 6}})), 0.0, 1e-20);
    EXPECT_EQ(SplineCurveFairingEnergy(Curve(2, false, {{0, 0}, {0, 1}, {1, 1}})), 0.0);
}

TEST(FairingTerm, MatrixHoldsTheDerivativesOfTheEnergy)
{
    const std::vector<RyGePoint2d> points = {{0, 0}, {1, 3}, {4, 3}, {5, -1}, {3, -2}, {2, 7}, {9, 8}};
    for (const int order : {3, 4, 6}) {
        for (const bool periodic : {false, true}) {
            SCOPED_TRACE(testing::Message() << "order " << order << ", periodic " << periodic);
            const BSplineCurve2d curve = Curve(order, periodic, points);
            constexpr double weight = 0.5;
            // Each control point has two unknowns, so index 5 is the y of point 2.
            auto matrix = ControlPointSystem(curve, 2);
            std::vector<double> b(matrix.size());
            SplineCurveFairingMatrix(curve, weight, matrix, b);

            // The energy is a quadratic function, so differences over any step are exact.
            const auto energyWith = [&](int i, double stepI, int j, double stepJ) {
                BSplineCurve2d moved = curve;
                const auto coordinate = [&moved](int k) -> double& {
                    WeightedPoint& point = moved.controlPoints[k / 2];
                    return k % 2 == 0 ? point.x : point.y;
                };
                coordinate(i) += stepI;
                coordinate(j) += stepJ;
                return weight * SplineCurveFairingEnergy(moved);
            };
            // Rounding grows with the energy, so the tolerance does too.
            const double scale = 1e-10 * energyWith(0, 0, 0, 0);
            for (int i = 0; i < matrix.size(); ++i) {
                // The right side holds the negative gradient.
                EXPECT_NEAR(-b[i], 0.5 * (energyWith(i, 1, i, 0) - energyWith(i, -1, i, 0)), scale);
                for (int j = 0; j <= i; ++j) {
                    // For i = j both steps add up to 2, and E(2) - 2 E(1) + E(0) is still the
                    // second derivative.
                    const double expected = energyWith(i, 1, j, 1) - energyWith(i, 1, j, 0) -
                                            energyWith(i, 0, j, 1) + energyWith(i, 0, j, 0);
                    // Only the lower half is read, and entries before the first stored column have
                    // to be zero.
                    EXPECT_NEAR(j < matrix.firstColumn(i) ? 0.0 : matrix(i, j), expected, scale);
                }
            }
        }
    }
}

}  // namespace
}  // namespace BSplineAux
