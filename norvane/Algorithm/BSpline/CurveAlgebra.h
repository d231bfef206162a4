#pragma once

#include <optional>
#include <vector>

#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"
#include "norvane/geometry/numeric/DoubleMatrix.h"

namespace BSplineAux {

// Curves as functions of their parameter. Two curves can be added or multiplied when their parameters run
// between the same ends, within 1e-6; otherwise there is no result.

enum class ProductMethod {
    /// Cuts the curves into single polynomials and joins their products.
    subdivision = 0,
    blossoms = 2,
};

/// The products of the coordinates, each with its own; of rational curves those of the weighted ones, and of
/// the weights. The degree is the sum of both.
NORVANE_API std::optional<BSplineCurve2d> SplineCurveProduct(const BSplineCurve2d& a, const BSplineCurve2d& b,
                                                             ProductMethod method = ProductMethod::blossoms);
/// The function a . b
NORVANE_API std::optional<BSplineCurve2d> SplineCurveDotProduct(const BSplineCurve2d& a,
                                                                const BSplineCurve2d& b);

// Of two closed curves of one order these are closed, too, unless their weights differ.

NORVANE_API std::optional<BSplineCurve2d> SplineCurveSum(const BSplineCurve2d& a, const BSplineCurve2d& b);
NORVANE_API std::optional<BSplineCurve2d> SplineCurveDifference(const BSplineCurve2d& a,
                                                                const BSplineCurve2d& b);

/// The same curve with polynomials of a higher order; an open one, from its first control point to its last
/// one.
NORVANE_API BSplineCurve2d SplineCurveRaiseOrder(const BSplineCurve2d& curve, int order);

NORVANE_API BSplineCurve2d SplineCurveDerivative(const BSplineCurve2d& curve);
/// The integral from the start of the curve on; none for a rational curve.
NORVANE_API std::optional<BSplineCurve2d> SplineCurveIntegral(const BSplineCurve2d& curve);

/// The parameters at which a function has a value, in ascending order. Of those closer to each other than 10
/// times `tolerance` only the first counts.
NORVANE_API std::vector<double> SplineCurveRoots(const BSplineCurve2d& function, double tolerance = 0.001,
                                                 double value = 0.0);

/// The integrals of the products of two sets of basis functions on the same knots: row i is for the i-th of
/// `order`, column j for the j-th of `otherOrder`, which is no higher. Those of the lower order leave out the
/// outermost knots.
NORVANE_API DoubleMatrix BasisGramMatrix(const RyGeKnotVector& knots, int order, int otherOrder);

}  // namespace BSplineAux
