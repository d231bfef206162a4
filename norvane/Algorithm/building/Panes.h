#pragma once

#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The points of a wall, upwards along y, or of a slab, without those few that came back from the panes of
/// its windows: there they lie far more sparsely than on the wall to the left, to the right and above.
/// Leaves before a wall let more through. Looks at squares of the given size.
std::vector<RyGePoint2d> WithoutPanes(std::vector<RyGePoint2d> points, double cellSize);

}  // namespace Norvane::Ko::detail
