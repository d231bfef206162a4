#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "norvane/api/Lidar.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

inline void MarkAsObject(PCPoint& point, double heightAboveGround)
{
    point.classCode = nonGroundClass;
    point.heightAboveGround = static_cast<float>(heightAboveGround);
}

/// In how many levels the ground of a tile is found, each with blocks of cells half as wide as the last and
/// the final one with single cells. The first has 3 to 7 blocks along the tile, or more when even 4 levels
/// don't suffice. 0 when there are less than 3 cells along the tile.
int CountLevels(double tileSize, double cellSize);

/// Classifies the `points` of one tile, and appends the terrain points found there.
ErrorCode FilterTile(std::span<PCPoint> records, std::span<const std::uint32_t> points,
                     const GroundFilterOption& option, std::vector<RyGePoint3d>& terrainPoints,
                     Progress& progress);

/// Lays the surface of a tile anew, through all that is ground by now. Before, it had to cut off hillsides,
/// which might have been roofs. Corrects heights and classes, and replaces the terrain points; where there is
/// hardly any ground, all stays as it was.
ErrorCode FollowGround(std::span<PCPoint> records, std::span<const std::uint32_t> points,
                       const GroundFilterOption& option, std::vector<RyGePoint3d>& terrainPoints,
                       Progress& progress);

}  // namespace Norvane::Ko::detail
