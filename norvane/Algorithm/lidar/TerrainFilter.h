#pragma once

#include <vector>

#include "norvane/Algorithm/lidar/StraysBelow.h"
#include "norvane/Algorithm/lidar/TerrainStrips.h"
#include "norvane/api/Lidar.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

/// What the terrain is found in.
struct TerrainScan {
    std::vector<RyGePoint3d> points;
    /// They belong neither to the terrain nor to what stands on it.
    std::vector<StrayBelow> strays;
    /// Mean distance of neighbours.
    double spacing = 0.0;
    TerrainScale scale;
};

/// Reads the points behind `handle`. `Failed` for fewer than 2, for points that are no numbers or all
/// coincide, `InvalidInput` for an option that is no positive size or no angle.
ErrorCode ReadTerrainScan(PCDataHandle& handle, const TerrainExtractOption& option, TerrainScan& scan,
                          const Progress& progress);

/// Appends the points of the bare earth: first leaves out what stands high over the lowest point around, then
/// follows the rest in strips across the main direction of the scan. Nothing is appended after a cancel.
ErrorCode FilterTerrainPoints(const TerrainScan& scan, std::vector<int>& terrain, Progress& progress);

/// One point for each square of the ground plan that holds terrain, row by row: in its middle at the mean
/// height, or where the terrain points lie in the mean.
std::vector<Point3d> ExtractTerrainGridPoints(const TerrainScan& scan, const std::vector<int>& terrain,
                                              bool cellCentreXY);

}  // namespace Norvane::Ko::detail
