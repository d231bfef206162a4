#pragma once

#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Those of the points along the inner rim of the holes in a surface, one for each square cell there: the one
/// nearest to the middle of all. Holes as small as a cell don't count, nor do bays that are open to the
/// outside, nor sides at 45 degrees to the cells. Gaps up to `widestGap` between the points are no holes.
std::vector<RyGePoint2d> FindHolePoints(const std::vector<RyGePoint2d>& points, double cellSize,
                                        double widestGap);

}  // namespace Norvane::Ko::detail
