#pragma once

#include <vector>

#include "norvane/geometry/lines/Lines.h"

namespace Norvane::Ko::detail {

/// Makes one line of those that run beside each other: their directions differ by less than `angleTolerance`
/// degrees, they are nearer than `maxDistance`, and they overlap. It lies on the longest of them.
void MergeCollinearWallLines(std::vector<RyGeSegment2d>& lines, double maxDistance, double angleTolerance);

}  // namespace Norvane::Ko::detail
