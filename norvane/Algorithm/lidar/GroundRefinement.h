#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "norvane/api/PointData.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

// What brings the tiles of a filtered scan together. Both answer Success or `Cancelled`.

/// Moves terrain points to the mean height of those around them. That removes spikes and the steps between
/// tiles, but also cuts off slopes where the scan ends.
ErrorCode SmoothTerrainPoints(std::vector<RyGePoint3d>& terrainPoints, double cellSize, Progress& progress);

/// Takes those of the `points` for ground that lie hardly higher than the ground around them, and from there
/// on their neighbours. Rough ground and the edges of terraces are found this way. Appends the `walls`, which
/// are never ground, but may lie next to it as seen from above.
ErrorCode GrowGround(std::span<PCPoint> records, std::span<const std::uint32_t> points,
                     std::vector<std::uint32_t>& walls, Progress& progress);

}  // namespace Norvane::Ko::detail
