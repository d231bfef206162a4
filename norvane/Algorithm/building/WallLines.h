#pragma once

#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/lines/Lines.h"

namespace Norvane::Ko::detail {

struct WallLineOption {
    /// The point spacing, and further lengths in the unit of the points.
    double spacing = 0.0;
    /// A wall has at least as many points and is longer than this.
    int minPoints = 0;
    double minLength = 0.0;
    /// Where the points of a line lie farther apart, the wall ends.
    double gap = 0.0;
};

struct WallLines {
    std::vector<RyGeSegment2d> walls;
    /// The stretches without points inside of walls.
    std::vector<RyGeSegment2d> openings;
};

/// Appends the straight walls among points of a plan, which lie at least a spacing apart. An opening is less
/// than twice `gap` wide. Where the plan is larger than 8000 spacings, walls may end at a border between
/// parts of that size.
ErrorCode ExtractWallLines(const std::vector<RyGePoint2d>& points, const WallLineOption& option,
                           WallLines& lines, Progress& progress);

}  // namespace Norvane::Ko::detail
