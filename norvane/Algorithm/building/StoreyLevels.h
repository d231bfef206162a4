#pragma once

#include <vector>

#include "norvane/core/grids/PCXYZSpace.h"

namespace Norvane::Ko::detail {

/// Where a grid holds points.
struct Occupancy {
    /// How many cells with points each layer has, from the lowest on.
    std::vector<int> cellsInLayer;
    /// How many columns hold any.
    int footprint = 0;
};
Occupancy OccupancyOf(PCXYZSpace& grid);

/// The layers that a floor or a ceiling fills, from the lowest on: they hold points in far more cells than
/// the layers around them, and in more than `footprintFraction` of the footprint. `peakRatio` tells how many
/// standard deviations of the layers around they must stand out. `Failed` when no layer does.
ErrorCode FindLevelLayers(const Occupancy& occupancy, double peakRatio, double footprintFraction,
                          std::vector<int>& layers);

}  // namespace Norvane::Ko::detail
