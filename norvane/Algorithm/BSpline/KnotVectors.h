#pragma once

#include <span>

#include "norvane/geometry/splines/RyGeKnotVector.h"

namespace BSplineAux {

/// Evenly spaced knots from 0 to 1. Those of an open curve repeat `order` times at either end, those of a
/// periodic one go on beyond both ends.
RyGeKnotVector SplineKnotUniform(int controlPointCount, int order, bool periodic);

/// Knots for an open curve through points with these ascending parameters, so that each control point has
/// some of them in its reach.
RyGeKnotVector SplineKnotAveraged(std::span<const double> params, int controlPointCount, int order);

/// Moves and stretches the knots, so that `from` and `to` come to lie at other places.
RyGeKnotVector SplineKnotMapped(const RyGeKnotVector& knots, double from, double to, double newFrom,
                                double newTo);

}  // namespace BSplineAux
