#pragma once

#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The points of a surface, and others between them so that none of the square cells on it stays empty. Where
/// a scanner saw it from afar or set its points in lines, they lie much farther apart than elsewhere, and no
/// opening is there. Gaps stay when they are wider than `widestInCells`, or than 100 cells.
std::vector<RyGePoint2d> CloseGaps(const std::vector<RyGePoint2d>& points, double cellSize,
                                   double widestInCells);

}  // namespace Norvane::Ko::detail
