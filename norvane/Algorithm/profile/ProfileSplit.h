#pragma once

#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Splits a smooth stretch of a profile where a line runs into an arc, or one arc into another, in the order
/// in which they follow one another. `stretch` holds indices of `points`, of which `places` tells how far
/// along the stretch they lie. As few pieces as possible follow the points as closely as possible: one more
/// must spare as many squared distances as a point `tolerance` away from its curve.
std::vector<std::vector<int>> SplitWhereCurvatureChanges(std::vector<int> stretch,
                                                         const std::vector<RyGePoint2d>& points,
                                                         const std::vector<double>& places, double tolerance);

}  // namespace Norvane::Ko::detail
