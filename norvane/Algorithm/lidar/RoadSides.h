#pragma once

#include <vector>

#include "norvane/Algorithm/lidar/CellPoints.h"
#include "norvane/Algorithm/lidar/LineLinking.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/RyArray.h"

namespace Norvane::Ko::detail {

using Polylines = std::vector<RyArray<RyGePoint3d>>;

/// What was found along each line of a raster; empty along lines that are too short.
struct RoadLines {
    RoadLines() = default;
    explicit RoadLines(std::size_t count) : centres(count), firstSides(count), secondSides(count) {}

    Polylines centres, firstSides, secondSides;
};

// Lines count from `minLength` cells and points on. After a cancel all that was found is empty.

/// Turns lines and their sides into points of the ground.
ErrorCode GridWiseRoadEdgeDetection(const CellPoints& cells, const std::vector<RasterLine>& lines,
                                    double minLength, RoadLines& found, Progress& progress);

/// Turns lines into points of the scan, and looks for the curbs on both sides of them, at most `reach` cells
/// away: steps in height of 4 to 25 cm.
ErrorCode GridWiseCurbDetection(const CellPoints& cells, const std::vector<RasterLine>& lines,
                                double minLength, double reach, RoadLines& found, Progress& progress);

}  // namespace Norvane::Ko::detail
