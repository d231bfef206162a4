#pragma once

#include <vector>

#include "norvane/geometry/lines/Lines.h"

namespace Norvane::Ko::detail {

/// Which points near a line count as its own.
enum class PointsOfLine {
    all,
    /// Those whose neighbours lie along the line.
    alongLine,
    /// Those that are linked to one another by their neighbours.
    connected,
};

struct BoundarySegmentOption {
    /// Mean distance between neighbouring points.
    double spacing = 0.0;
    PointsOfLine pointsOfLine = PointsOfLine::all;
    /// How many spacings a point of a line may lie away from it.
    double widthFactor = 4.0;
    /// The search ends with the first line of fewer points.
    int minInliers = 5;
    /// How many neighbours of a point tell the direction of the boundary there.
    int neighbourCount = 5;
    /// A line is cut where it has no points for so many spacings.
    double widestGap = 30.0;
};

/// The straight pieces in points along a boundary: those of the line with the most points first, then those
/// of the best line through the remaining points, and so on. A line is cut where its points leave a wide gap;
/// pieces up to 5 spacings long are dropped. Pieces of one line point the same way.
std::vector<RyGeSegment2d> ExtractBoundarySegments(std::vector<RyGePoint2d> points,
                                                   const BoundarySegmentOption& option);

}  // namespace Norvane::Ko::detail
