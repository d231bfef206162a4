#pragma once

#include <algorithm>
#include <cstddef>
#include <optional>
#include <vector>

#include "norvane/Algorithm/building/LevelledCloud.h"
#include "norvane/api/PointData.h"
#include "norvane/core/fitting/PlaneFit.h"

namespace Norvane::Ko::detail {

/// The scan of a wall, a slab or another flat piece of a building.
struct PlanarPatch {
    /// Without stray points far outside.
    std::vector<RyGePoint3d> points;
    /// Their mean spacing, and the one where they are sparse.
    double spacing = 0.0, largestSpacing = 0.0;
    PlaneFitRecord plane;

    /// The size of squares that hold points wherever the surface is.
    double paneCell() const { return std::max(2.0 * spacing, largestSpacing); }
    /// Wider gaps between the points are openings; 0 where all are spread evenly.
    double widestGap() const { return largestSpacing > spacing ? widestGapInSpacings * largestSpacing : 0.0; }
};

/// Takes all points of a handle for one patch, and the spacing from some of them. Nothing when there is no
/// spacing or no plane.
std::optional<PlanarPatch> ReadPlanarPatch(PCDataHandle& handle, std::size_t spacingSamples);

}  // namespace Norvane::Ko::detail
