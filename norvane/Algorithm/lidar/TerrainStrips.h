#pragma once

#include <cstdint>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// How finely the terrain is looked at, and how steep it may be.
struct TerrainScale {
    /// Length over which the terrain may rise by `slopeAngle`.
    double cellLength = 0.0;
    /// In degrees.
    double slopeAngle = 0.0;

    /// Width of the strips in which the terrain is followed.
    double stripWidth() const { return 5.0 * cellLength; }
    /// How far the terrain may rise over `cellLength`.
    double mostRise() const;
    /// Side of the squares in which the lowest points are found, and how high above the lowest of a square or
    /// a strip points count as low. Roofs are higher.
    double gridCell() const { return 1.5 * cellLength; }
};

/// Appends the places of those `points` that are terrain. Cuts the points into strips along y, and follows
/// the terrain in each of them both ways from where it is plain to see, as long as it rises gently.
void ClassifyTerrainStrips(const std::vector<RyGePoint3d>& points, const TerrainScale& scale,
                           std::vector<std::uint32_t>& terrain);

}  // namespace Norvane::Ko::detail
