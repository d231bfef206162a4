#pragma once

#include <optional>
#include <vector>

#include "norvane/Export.h"
#include "norvane/geometry/kernel/Vectors.h"
#include "norvane/geometry/splines/RyGeKnotVector.h"

/// A B-spline curve in the plane, open or closed. Its polynomials have the degree `order` - 1.
///
/// An open curve with n control points has n + order knots. A periodic one has order - 1 more, and after its
/// last control point its first ones follow again. No curve has fewer control points than its order.
struct BSplineCurve2d {
    int order = 0;
    bool periodic = false;
    RyGeKnotVector knots;
    std::vector<RyGePoint2d> controlPoints;

    int controlPointCount() const { return static_cast<int>(controlPoints.size()); }
    double startParam() const { return knots[order - 1]; }
    double endParam() const { return knots[knots.length() - order]; }
};

namespace BSplineAux {

/// The same curve as an open one, which has the first order - 1 control points once more at its end. An open
/// curve stays as it is.
NORVANE_API BSplineCurve2d SplineCurveUnwrapPeriodic(const BSplineCurve2d& curve);

/// The control points with `point` before the one at `index`. The knots become even ones.
NORVANE_API BSplineCurve2d SplineCurveInsertControlPoint(const BSplineCurve2d& curve, int index,
                                                         const RyGePoint2d& point);

/// The control points without the one at `index`, and even knots. The order falls when there are too few left
/// for it; without any left there is no curve.
NORVANE_API std::optional<BSplineCurve2d> SplineCurveRemoveControlPoint(const BSplineCurve2d& curve,
                                                                        int index);

}  // namespace BSplineAux
