#pragma once

#include <span>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The knots and control points of a spline of degree 3.
struct CubicSpline {
    std::vector<double> knots;
    std::vector<RyGePoint3d> points;
};

// Both splines are at each of the points at its parameter. There are at least two points, and the parameters
// ascend. A tangent is the derivative by the parameter.

/// The spline with two smooth derivatives. Where an end has no tangent, but a zero vector, the second
/// derivative is zero.
CubicSpline InterpolatePoints(std::span<const double> params, std::span<const RyGePoint3d> points,
                              const RyGeVector3d& startTangent, const RyGeVector3d& endTangent);

/// The spline with these tangents at the points.
CubicSpline InterpolateTangents(std::span<const double> params, std::span<const RyGePoint3d> points,
                                std::span<const RyGeVector3d> tangents);

}  // namespace Norvane::Ko::detail
