#pragma once

#include <vector>

#include "norvane/Export.h"
#include "norvane/api/PointData.h"

namespace Norvane::Ko {

// Plans of a building have their own coordinates: the third one is the height along the up direction. The
// frame is left-handed. With +Z up, the first coordinate is the world's y and the second the world's x.
// `toWorld` is a 4 x 4 matrix, row by row, that takes (x, y, height, 1) of the plan to the point in the
// world.

struct LevelExtractOption {
    /// Has no effect.
    double reserved = 0.0;
    /// Which way is up in the data, of any length but zero.
    Vector3d upDirection = {0.0, 0.0, 1.0};
    /// How far a slice of the building must stand out from those around it, in standard deviations of how
    /// much they hold.
    double levelPeakThreshold = 1.0;
    /// The least part of the building's footprint that a level covers.
    double levelCountRatio = 0.05;
};

struct LevelExtractResult {
    /// For each floor and ceiling the point in the middle of the building at that height, from the lowest on.
    std::vector<Point3d> levelPoints;
    /// Left as it is.
    Vector3d reserved;
    /// The axes of the plan in the world.
    Vector3d xAxis, yAxis;
    /// Left as they are.
    double reservedValues[4] = {};
    /// How large the building is along these axes, with a margin of five times the point spacing on each
    /// side.
    double extentX = 0.0, extentY = 0.0;
    /// Always empty.
    std::vector<Point3d> secondaryPoints;
    double toWorld[16] = {};
};

/// Finds the heights of the floors and ceilings in the scan of a building. Failed when there is none,
/// InvalidInput for an up direction without length; `result` then stays as it was.
NORVANE_API ErrorCode ExtractLevelLocation(PCDataHandle& handle, const LevelExtractOption& option,
                                           LevelExtractResult& result, IProgressCallback* callback);

}  // namespace Norvane::Ko
