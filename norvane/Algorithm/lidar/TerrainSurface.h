#pragma once

#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

struct TerrainSurfaceOption {
    /// The ground may bend within a few cells.
    double cellSize = 5.0;
    /// False takes the ground for a plane.
    bool predictResiduals = true;
    /// Seeds up to here above the surface are never dropped.
    double seedTolerance = 0.3;
    /// True when the surface runs through all seeds.
    bool areSeedsGround = false;
};

/// Moves `nodes` to the height of the ground, which runs through most of the `seeds`. Those above it, on
/// vegetation or roofs, are found out and lose their weight. Takes at least 3 seeds. `Failed` when the ground
/// is steeper than about 45 degrees, or the seeds lie in a line as seen from above; nodes then stay.
ErrorCode RobustInterpolate(std::vector<RyGePoint3d>& nodes, std::vector<RyGePoint3d> seeds,
                            const TerrainSurfaceOption& option, Progress& progress);

}  // namespace Norvane::Ko::detail
