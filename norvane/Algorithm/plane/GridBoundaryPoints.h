#pragma once

#include <vector>

#include "norvane/core/neighbours/KNNBase.h"

namespace Norvane::Ko::detail {

/// The points on the outer rim of points of a plane, about `spacing` apart; the rims of holes don't count. In
/// the order of the points.
///
/// Without `refine` these are all points in a band along the rim, about ten spacings wide. With it only those
/// beyond which there is next to nothing; `neighbours` must then know the same points in the same order.
std::vector<RyGePoint2d> GridBoundaryPoints(const std::vector<RyGePoint2d>& points, double spacing,
                                            KNNBase& neighbours, bool refine);

}  // namespace Norvane::Ko::detail
