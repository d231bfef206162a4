#pragma once

#include <span>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The algebraic least-squares circle through points of the plane. False, with outputs untouched, for fewer
/// than three points, for points on a line and for points that are no numbers.
bool FitCircle2d(std::span<const RyGePoint2d> points, RyGePoint2d& centre, double& radius);

}  // namespace Norvane::Ko::detail
