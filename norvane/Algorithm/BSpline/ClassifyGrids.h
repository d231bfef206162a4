#pragma once

#include <vector>

#include "norvane/Algorithm/BSpline/OrderingGrid.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Mean distance of a point to the farthest of its `neighbourCount` nearest neighbours; 0 without any.
double MeanReach(const std::vector<RyGePoint2d>& points, int neighbourCount);

/// A grid whose cells are as wide as the `neighbourCount` nearest points of a point reach on average. It has
/// no cells when the points all coincide, are fewer than 2 or not all finite.
OrderingGrid ClassifyGrids(const std::vector<RyGePoint2d>& points, int neighbourCount);

}  // namespace Norvane::Ko::detail
