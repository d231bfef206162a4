#pragma once

#include <vector>

#include "norvane/core/grids/PCXYZSpace.h"

namespace Norvane::Ko::detail {

/// The layers of a grid that a floor or a ceiling fills, from the lowest on: they hold points in far more
/// cells than the layers around them, and in more than `footprintFraction` of the columns that hold any.
/// `peakRatio` tells how many standard deviations of the layers around they must stand out. `Failed` when no
/// layer does.
ErrorCode FindLevelLayers(PCXYZSpace& grid, double peakRatio, double footprintFraction,
                          std::vector<int>& layers);

}  // namespace Norvane::Ko::detail
