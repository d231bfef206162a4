#pragma once

#include <vector>

#include "norvane/Algorithm/building/WallLines.h"

namespace Norvane::Ko::detail {

/// Takes out the lines of beams, steps and steep roofs, which also hang from the ceiling: below them nothing
/// stands but the walls that they meet. `standing` are the points of a plan where it is high, at least a
/// `spacing` apart.
void LeaveOutBeams(const std::vector<RyGePoint2d>& standing, double spacing, WallLines& lines);

}  // namespace Norvane::Ko::detail
