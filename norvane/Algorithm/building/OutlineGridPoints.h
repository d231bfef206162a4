#pragma once

#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Appends the outermost points of a building as seen from above, at most one for each side of a cell that
/// faces the outside. `Failed` when there is no such point, and when the points are scattered over more than
/// 100 million cells.
ErrorCode BuildingOutlineGridPoints(const std::vector<RyGePoint2d>& points, double spacing, double cellSize,
                                    std::vector<RyGePoint2d>& outline, Progress& progress);

}  // namespace Norvane::Ko::detail
