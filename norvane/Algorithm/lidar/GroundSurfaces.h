#pragma once

#include <vector>

#include "norvane/Algorithm/lidar/ScanTile.h"
#include "norvane/api/Records.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

/// Finds low and nearly level surfaces, and appends the places of the points of each, some of them more than
/// once. Takes these points out of the tile, except for those of the voxels in which a surface starts.
ErrorCode GrowGroundSurfaces(ScanTile& tile, std::vector<std::vector<int>>& surfaces, Progress& progress);

}  // namespace Norvane::Ko::detail
