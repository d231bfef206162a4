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

/// Which lines of a raster are roads. Lengths count in cells.
struct RoadLineOption {
    /// The least length, and number of points.
    double minLength = 50.0;
    /// With which the lines were found.
    double sigma = 1.0;
};

// Lines that are no roads have no points: the ground must be a band along them, with little of it on both
// sides. After a cancel all that was found is empty.

/// Turns lines and their sides into points of the ground.
ErrorCode GridWiseRoadEdgeDetection(const CellPoints& cells, const std::vector<RasterLine>& lines,
                                    const RoadLineOption& option, RoadLines& found, Progress& progress);

/// Turns lines into points of the scan, and looks for the curbs on both sides of them, at most 5 `sigma`
/// away: steps in height of 4 to 25 cm.
ErrorCode GridWiseCurbDetection(const CellPoints& cells, const std::vector<RasterLine>& lines,
                                const RoadLineOption& option, RoadLines& found, Progress& progress);

}  // namespace Norvane::Ko::detail
