#pragma once

#include <optional>
#include <vector>

#include "norvane/Export.h"
#include "norvane/geometry/splines/RyGeEvalDataNurbCrv.h"
#include "norvane/geometry/splines/RyGeKnotVector.h"

/// A B-spline curve, open or closed. Its polynomials have the degree `order` - 1.
///
/// An open curve with n control points has n + order knots. A periodic one has order - 1 more, and after its
/// last control point its first ones follow again. No curve has fewer control points than its order. A Bezier
/// curve is a single polynomial, as many control points as its order and no knots; its parameters run from 0
/// to 1.
///
/// Most curves lie in a plane. With one dimension the x coordinate is a function of the parameter, with three
/// the curve runs through space. A rational curve has weighted control points; the weights of all others are
/// 1, and the coordinates beyond the dimension 0.
struct BSplineCurve2d {
    int order = 0;
    bool periodic = false;
    RyGeKnotVector knots;
    std::vector<WeightedPoint> controlPoints;
    int dimension = 2;
    bool rational = false;

    int controlPointCount() const { return static_cast<int>(controlPoints.size()); }
    bool isBezier() const { return knots.length() == 0; }
    double startParam() const { return isBezier() ? 0.0 : knots[order - 1]; }
    double endParam() const { return isBezier() ? 1.0 : knots[knots.length() - order]; }
};

namespace BSplineAux {

inline WeightedPoint PlanarControlPoint(const RyGePoint2d& p)
{
    return {p.x, p.y, 0.0, 1.0};
}
/// For curves that aren't rational.
inline RyGePoint2d PlanarPoint(const WeightedPoint& p)
{
    return {p.x, p.y};
}
/// The point without its weight. A weight of 0 stands for a point far away.
NORVANE_API RyGePoint3d ToCartesianPoint(const WeightedPoint& p);

/// The same curve as an open one, which has the first order - 1 control points once more at its end. An open
/// curve stays as it is.
NORVANE_API BSplineCurve2d SplineCurveUnwrapPeriodic(const BSplineCurve2d& curve);

/// The control points with `point` before the one at `index`, or at the end for an index beyond it. The knots
/// become even ones.
NORVANE_API BSplineCurve2d SplineCurveInsertControlPoint(const BSplineCurve2d& curve, int index,
                                                         const RyGePoint2d& point);

/// The control points without the one at `index`, and even knots. The order falls when there are too few left
/// for it; without any left, or without one at `index`, there is no curve.
NORVANE_API std::optional<BSplineCurve2d> SplineCurveRemoveControlPoint(const BSplineCurve2d& curve,
                                                                        int index);

// Other forms of the same curve.

/// A Bezier curve with knots from 0 to 1; any other one as it is.
NORVANE_API BSplineCurve2d SplineCurveBezierToBSpline(const BSplineCurve2d& curve);
/// A curve of one polynomial without its knots. None for any other one.
NORVANE_API std::optional<BSplineCurve2d> SplineCurveBSplineToBezier(const BSplineCurve2d& curve);

/// With other coordinates: new ones are 0, or 1 for a weight, and weights that aren't wanted are divided out.
/// That of a curve whose weights differ isn't the same curve any more, as only its control points stay in
/// place.
NORVANE_API BSplineCurve2d SplineCurveConvertType(const BSplineCurve2d& curve, int dimension, bool rational);
/// The graph of a function of one dimension: a planar curve with the value as x and the parameter as y.
NORVANE_API BSplineCurve2d SplineCurveGraph(const BSplineCurve2d& function);

/// The coordinates of a curve as functions, with the weight still in them, and the weight. Those that the
/// curve doesn't have are missing.
struct CurveComponents {
    std::optional<BSplineCurve2d> w, x, y, z;
};
NORVANE_API CurveComponents SplineCurveSplitComponents(const BSplineCurve2d& curve);
/// The curve with these coordinates, which run between the same parameters. None without x and for rational
/// ones.
NORVANE_API std::optional<BSplineCurve2d> SplineCurveComposeComponents(const CurveComponents& components);

/// For each control point the parameter where it counts most: the mean of the knots between the ends of its
/// reach.
NORVANE_API std::vector<double> SplineCurveGrevilleAbscissae(const BSplineCurve2d& curve);
/// Length of the way along the control points.
NORVANE_API double SplineCurvePolygonLength(const BSplineCurve2d& curve);

}  // namespace BSplineAux
