#pragma once

#include <vector>

#include "norvane/Algorithm/building/LevelledCloud.h"

namespace Norvane::Ko::detail {

/// The outermost points of a building as seen from above, at most one for each side of a cell that faces the
/// outside. Cells are `cellSize` wide. Failed when there is no such point, and when the points are scattered
/// over more than 20 million cells.
ErrorCode BuildingOutlineGridPoints(const LevelledCloud& cloud, double spacing, double cellSize,
                                    std::vector<RyGePoint2d>& outline, Progress& progress);

}  // namespace Norvane::Ko::detail
