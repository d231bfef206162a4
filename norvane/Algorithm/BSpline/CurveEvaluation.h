#pragma once

#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"
#include "norvane/geometry/numeric/InlineArray.h"

namespace BSplineAux {

/// How much each control point counts at a parameter. Value i is that of control point `first` + i, where the
/// first control point of a periodic curve follows its last one; all others have no share.
struct BasisValues {
    int first = 0;
    InlineArray<double, 6> values;
};

// A parameter beyond an end of the curve counts as that end. At a knot the polynomial behind it counts.

/// The basis functions of a curve with knots at `t`, or their derivatives.
NORVANE_API BasisValues SplineCurveCoxDeBoorBasis(const BSplineCurve2d& curve, double t, int derivative = 0);

/// The sum of the control points, each one times its value.
NORVANE_API WeightedPoint WeightedSum(const BSplineCurve2d& curve, const BasisValues& basis);

/// The point at `t`, of a rational curve with its weight.
NORVANE_API WeightedPoint SplineCurveEvaluate(const BSplineCurve2d& curve, double t);
/// How fast the curve runs there, and in which direction.
NORVANE_API RyGeVector3d SplineCurveTangentAt(const BSplineCurve2d& curve, double t);

// For planar curves that aren't rational.

NORVANE_API RyGeVector2d SplineCurveDerivativeAt(const BSplineCurve2d& curve, double t, int derivative = 1);

/// How a curve runs at a point. Both vectors have length 1; the tangent is zero where the curve stands still.
struct CurveFrame {
    RyGeVector2d tangent;
    /// Towards the centre of curvature; to the right of a straight curve.
    RyGeVector2d normal;
    /// Radius of curvature. The largest double for a straight curve and where the curve stands still.
    double radius;
};
NORVANE_API CurveFrame SplineCurveCurvatureAt(const BSplineCurve2d& curve, double t);

}  // namespace BSplineAux
