#pragma once

#include "norvane/Algorithm/building/WallLines.h"
#include "norvane/Algorithm/building/WallPoints.h"

namespace Norvane::Ko::detail {

/// Takes out the lines of beams, which also hang from the ceiling: along most of them nothing stands below,
/// and there are walls on both sides, unlike along a glass front. The points lie at least a `spacing` apart.
void LeaveOutBeams(const WallPoints& points, double spacing, WallLines& lines);

}  // namespace Norvane::Ko::detail
