/*
 * Converts between a curve record with weighted, homogeneous control points and a NURBS curve with
 * Cartesian points and separate weights. Open curves are clamped on the way out. Periodic ones
 * need their control points shifted or their repeated ones left off, as the two forms store a
 * period differently.
 */
#include "norvane/Algorithm/BSpline/NurbConversion.h"

#include <algorithm>

#include "norvane/Algorithm/BSpline/CurveKnots.h"

namespace BSplineAux {

RyGeImpNurbCurve3d SplineCurveToNurbCurve3d(const BSplineCurve2d& curve)
{
    const int degree = curve.order - 1;
    BSplineCurve2d source = curve.periodic ? curve : SplineCurveClamp(curve);
    if (curve.periodic) {
        // There a period begins with the control point that ends the first polynomial.
        source.knots = RyGeKnotVector({curve.knots.begin() + degree, curve.knots.end() - degree});
        // With degree 3 and 6 control points the order becomes 3, 4, 5, 0, 1, 2. The remainder
        // keeps the start in range when there are no more control points than the degree.
        std::ranges::rotate(source.controlPoints,
                            source.controlPoints.begin() + degree % curve.controlPointCount());
    }
    std::vector<RyGePoint3d> points;
    std::vector<double> weights;
    for (const WeightedPoint& p : source.controlPoints) {
        points.push_back(ToCartesianPoint(p));
        if (curve.rational) weights.push_back(p.w);
    }
    return {degree, source.knots, points, weights};
}

BSplineCurve2d NurbCurve3dToSplineCurve(const RyGeImpNurbCurve3d& curve)
{
    double period = 0.0;
    BSplineCurve2d record = {curve.degree() + 1, curve.isPeriodic(period, true), curve.knots(), {}, 2,
                             curve.isRational()};
    // The last `degree` control points of a periodic curve are left off, as the record wraps
    // around to its first ones instead.
    const int repeated = record.periodic ? curve.degree() : 0;
    for (int i = 0; i < curve.controlPointCount() - repeated; ++i) {
        const RyGePoint3d& p = curve.controlPointAt(i);
        const double w = curve.weightAt(i);
        record.controlPoints.push_back({w * p.x, w * p.y, w * p.z, w});
        // One point off the plane is enough to make the whole record spatial.
        if (p.z != 0.0) record.dimension = 3;
    }
    return record;
}

}  // namespace BSplineAux
