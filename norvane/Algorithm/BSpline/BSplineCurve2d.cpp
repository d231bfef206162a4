#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"

#include <algorithm>

#include "norvane/Algorithm/BSpline/KnotVectors.h"

namespace BSplineAux {

BSplineCurve2d SplineCurveUnwrapPeriodic(const BSplineCurve2d& curve)
{
    BSplineCurve2d open = curve;
    open.periodic = false;
    if (curve.periodic) {
        open.controlPoints.insert(open.controlPoints.end(), curve.controlPoints.begin(),
                                  curve.controlPoints.begin() + curve.order - 1);
    }
    return open;
}

BSplineCurve2d SplineCurveInsertControlPoint(const BSplineCurve2d& curve, int index, const RyGePoint2d& point)
{
    BSplineCurve2d longer = curve;
    longer.controlPoints.insert(longer.controlPoints.begin() + index, point);
    longer.knots = SplineKnotUniform(longer.controlPointCount(), longer.order, longer.periodic);
    return longer;
}

std::optional<BSplineCurve2d> SplineCurveRemoveControlPoint(const BSplineCurve2d& curve, int index)
{
    if (curve.controlPointCount() < 2) return std::nullopt;
    BSplineCurve2d shorter = curve;
    shorter.controlPoints.erase(shorter.controlPoints.begin() + index);
    shorter.order = std::min(curve.order, shorter.controlPointCount());
    shorter.knots = SplineKnotUniform(shorter.controlPointCount(), shorter.order, shorter.periodic);
    return shorter;
}

}  // namespace BSplineAux
