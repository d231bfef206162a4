#pragma once

#include <vector>

#include "norvane/api/Records.h"
#include "norvane/geometry/lines/Lines.h"

namespace Norvane::Ko {
class Progress;
}

namespace Norvane::Ko::detail {

/// Makes one chain of the straight pieces of an outline. Starts with the longest piece and walks from end to
/// nearest end until it comes back. Pieces meet in a corner, or over a bridge where that would lie too far
/// away; those that enclose less than `angleTolerance` degrees become parallel. Pieces that cross a longer
/// one are left out, and so are those that the walk doesn't reach.
///
/// InvalidInput without pieces. With every other answer than Success the outline stays as it was.
ErrorCode RegularizeOutline(std::vector<RyGeSegment2d>& outline, double spacing, double angleTolerance,
                            Progress& progress);

}  // namespace Norvane::Ko::detail
