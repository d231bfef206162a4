#pragma once

#include <cstdint>
#include <vector>

#include "norvane/Algorithm/lidar/TerrainStrips.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Appends what the strips missed, like hillsides behind a house: a patch of land that rises gently from cell
/// to cell, whatever way leads around the house, is terrain as a whole when most of its cells are. `terrain`
/// holds places among the `points`.
void CompleteTerrainPatches(const std::vector<RyGePoint3d>& points, const TerrainScale& scale,
                            std::vector<std::uint32_t>& terrain);

}  // namespace Norvane::Ko::detail
