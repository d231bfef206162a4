/*
 * Builds and converts B-spline curves held as plain values: each function takes a curve by
 * reference, works on a copy and leaves its input alone. Control points are kept multiplied by
 * their weight, so coordinates can be split into separate functions and joined again without
 * dividing. Edits of the control points lay out fresh uniform knots, while the changes of form
 * rely on the empty knot vector that marks a Bezier curve. Composing brings all parts to one order
 * and one set of knots before it merges them.
 */
#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"

#include <algorithm>
#include <utility>

#include "norvane/Algorithm/BSpline/CurveAlgebra.h"
#include "norvane/Algorithm/BSpline/CurveKnots.h"
#include "norvane/Algorithm/BSpline/KnotVectors.h"

namespace BSplineAux {

RyGePoint3d ToCartesianPoint(const WeightedPoint& p)
{
    constexpr double farAway = 1e25;
    // A zero weight would divide by zero; the large factor keeps the direction and stays finite
    // for ordinary coordinates.
    const double factor = p.w == 0.0 ? farAway : 1.0 / p.w;
    return {factor * p.x, factor * p.y, factor * p.z};
}

BSplineCurve2d SplineCurveUnwrapPeriodic(const BSplineCurve2d& curve)
{
    BSplineCurve2d open = curve;
    open.periodic = false;
    if (curve.periodic) {
        // The knots can stay: a periodic curve of order 4 with 6 control points has 13, just what
        // an open one with 9 needs. The remainder wraps around when there are fewer control points
        // than order - 1.
        for (int i = 0; i < curve.order - 1; ++i)
            open.controlPoints.push_back(curve.controlPoints[i % curve.controlPointCount()]);
    }
    return open;
}

BSplineCurve2d SplineCurveInsertControlPoint(const BSplineCurve2d& curve, int index, const RyGePoint2d& point)
{
    index = std::clamp(index, 0, curve.controlPointCount());
    BSplineCurve2d longer = curve;
    longer.controlPoints.insert(longer.controlPoints.begin() + index, PlanarControlPoint(point));
    longer.knots = SplineKnotUniform(longer.controlPointCount(), longer.order, longer.periodic);
    return longer;
}

std::optional<BSplineCurve2d> SplineCurveRemoveControlPoint(const BSplineCurve2d& curve, int index)
{
    if (curve.controlPointCount() < 2 || index < 0 || index >= curve.controlPointCount()) return std::nullopt;
    BSplineCurve2d shorter = curve;
    shorter.controlPoints.erase(shorter.controlPoints.begin() + index);
    // Removing one of 4 control points at order 4 leaves 3, so the order falls to 3. This must
    // come before the knots, whose number depends on it.
    shorter.order = std::min(curve.order, shorter.controlPointCount());
    shorter.knots = SplineKnotUniform(shorter.controlPointCount(), shorter.order, shorter.periodic);
    return shorter;
}

BSplineCurve2d SplineCurveBezierToBSpline(const BSplineCurve2d& curve)
{
    BSplineCurve2d result = curve;
    if (curve.isBezier()) result.knots = SplineKnotUniform(curve.order, curve.order, false);
    return result;
}

std::optional<BSplineCurve2d> SplineCurveBSplineToBezier(const BSplineCurve2d& curve)
{
    // Without knots the parameters run from 0 to 1 and the end control points are the ends of the
    // curve, so it has to be clamped before its knots are dropped.
    BSplineCurve2d bezier = SplineCurveClamp(curve);
    if (bezier.controlPointCount() != bezier.order) return std::nullopt;
    bezier.knots = RyGeKnotVector();
    return bezier;
}

BSplineCurve2d SplineCurveConvertType(const BSplineCurve2d& curve, int dimension, bool rational)
{
    BSplineCurve2d result = curve;
    result.dimension = dimension;
    result.rational = rational;
    for (WeightedPoint& p : result.controlPoints) {
        // Divides while x, y and z are still whole; the weight becomes 1 only afterwards.
        if (curve.rational && !rational) {
            const RyGePoint3d point = ToCartesianPoint(p);
            p = {point.x, point.y, point.z, 1.0};
        }
        if (dimension < 2) p.y = 0.0;
        if (dimension < 3) p.z = 0.0;
    }
    return result;
}

BSplineCurve2d SplineCurveGraph(const BSplineCurve2d& function)
{
    BSplineCurve2d graph = SplineCurveConvertType(function, 2, function.rational);
    const std::vector<double> params = SplineCurveGrevilleAbscissae(function);
    // The parameter is multiplied by the weight because control points are stored that way;
    // dividing it out gives params[i] again.
    for (int i = 0; i < graph.controlPointCount(); ++i)
        graph.controlPoints[i].y = graph.controlPoints[i].w * params[i];
    return graph;
}

CurveComponents SplineCurveSplitComponents(const BSplineCurve2d& curve)
{
    const auto component = [&curve](double WeightedPoint::* coordinate) {
        BSplineCurve2d function = curve;
        function.dimension = 1;
        function.rational = false;
        for (WeightedPoint& p : function.controlPoints)
            p = {p.*coordinate, 0.0, 0.0, 1.0};
        return function;
    };
    CurveComponents components;
    components.x = component(&WeightedPoint::x);
    // A missing weight is how composing later knows that the curve isn't rational.
    if (curve.rational) components.w = component(&WeightedPoint::w);
    if (curve.dimension > 1) components.y = component(&WeightedPoint::y);
    if (curve.dimension > 2) components.z = component(&WeightedPoint::z);
    return components;
}

std::optional<BSplineCurve2d> SplineCurveComposeComponents(const CurveComponents& components)
{
    using Part = std::pair<BSplineCurve2d, double WeightedPoint::*>;
    std::vector<Part> parts;
    int order = 0;
    for (const auto& [function, coordinate] :
         {std::pair(&components.x, &WeightedPoint::x), std::pair(&components.y, &WeightedPoint::y),
          std::pair(&components.z, &WeightedPoint::z), std::pair(&components.w, &WeightedPoint::w)})
    {
        if (!*function) continue;
        // Only the x of each part is taken over below, so a weight of its own would be lost.
        if ((*function)->rational) return std::nullopt;
        parts.emplace_back(**function, coordinate);
        order = std::max(order, (*function)->order);
    }
    // With x present it is also parts[0], as it comes first in the list above.
    if (!components.x) return std::nullopt;

    BSplineCurve2d curve = SplineCurveRaiseOrder(parts[0].first, order);
    // The first round collects the knots of all parts, the second one hands them out.
    for (int round = 0; round < 2; ++round) {
        for (auto& [part, coordinate] : parts) {
            // If x has a knot at 0.5 and y one at 0.3, x gets 0.3 only in the second round. The
            // loop below needs equal numbers of control points in all parts.
            part = SplineCurveRaiseOrder(part, order);
            SplineCurveMakeCompatible(curve, part);
            SplineCurveShareKnots(curve, part);
        }
    }
    for (const auto& [part, coordinate] : parts) {
        for (int i = 0; i < curve.controlPointCount(); ++i)
            curve.controlPoints[i].*coordinate = part.controlPoints[i].x;
    }
    curve.rational = components.w.has_value();
    curve.dimension = components.z ? 3 : components.y ? 2 : 1;
    return curve;
}

std::vector<double> SplineCurveGrevilleAbscissae(const BSplineCurve2d& curve)
{
    const BSplineCurve2d withKnots = SplineCurveBezierToBSpline(curve);
    // At least 1, so that order 1 doesn't divide by zero.
    const int width = std::max(curve.order - 1, 1);
    std::vector<double> params;
    for (int i = 0; i < curve.controlPointCount(); ++i) {
        double sum = 0.0;
        // A Bezier curve of order 4 has the knots 0, 0, 0, 0, 1, 1, 1, 1, which gives 0, 1/3, 2/3
        // and 1. Clamping keeps knots outside the parameter range from pulling the mean beyond its
        // ends.
        for (int k = 1; k <= width; ++k)
            sum += std::clamp(withKnots.knots[i + k], curve.startParam(), curve.endParam());
        params.push_back(sum / width);
    }
    return params;
}

double SplineCurvePolygonLength(const BSplineCurve2d& curve)
{
    // Stays 0 for fewer than two control points.
    double length = 0.0;
    for (int i = 1; i < curve.controlPointCount(); ++i)
        length +=
            ToCartesianPoint(curve.controlPoints[i - 1]).distanceTo(ToCartesianPoint(curve.controlPoints[i]));
    return length;
}

}  // namespace BSplineAux
