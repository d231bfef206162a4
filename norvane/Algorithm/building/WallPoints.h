#pragma once

#include <vector>

#include "norvane/Algorithm/building/LevelledCloud.h"

namespace Norvane::Ko::detail {

/// The walls of a building as seen from above.
struct WallPoints {
    /// In the plan, at least a point spacing apart.
    std::vector<RyGePoint2d> plan;
    /// Likewise, but only where the wall goes down to a floor, and only where there is nothing below it.
    std::vector<RyGePoint2d> standing, hanging;
    /// All of them, in the world, moved down to just below the building.
    std::vector<Point3d> onGround;
};

/// Sets aside the cells of a grid over the cloud that can't belong to a wall: those of floors and ceilings,
/// and those around which the surface isn't upright. `Failed` when there is no floor, and when the grid has
/// fewer than 15 layers.
ErrorCode FlagHorizontalCells(const LevelledCloud& cloud, PCXYZSpace& grid, Progress& progress);

/// The points in columns of cells that reach from floor to ceiling or hang down from there, or of which more
/// than `wallColumnRatio` times as many cells are left as of the fullest one.
ErrorCode ExtractWallPoints(const LevelledCloud& cloud, PCXYZSpace& grid, double spacing,
                            double wallColumnRatio, WallPoints& walls, Progress& progress);

}  // namespace Norvane::Ko::detail
