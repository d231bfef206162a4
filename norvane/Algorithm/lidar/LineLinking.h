#pragma once

#include <vector>

#include "norvane/Algorithm/lidar/LinePoints.h"

namespace Norvane::Ko::detail {

/// A place in a raster, between the middles of its cells, with the direction of the line's normal there:
/// radians from the direction of rising rows to that of rising columns.
struct LinePoint {
    float row = 0.0F, column = 0.0F, angle = 0.0F;
};

/// Where the edge of a line lies, in whole cells, and how far from the line.
struct LineSide {
    float row = 0.0F, column = 0.0F, width = 0.0F;
};

/// Where a line meets others.
namespace Junction {
inline constexpr int none = 0, atStart = 1, atEnd = 2, atBothEnds = 3;
/// The line ends where it starts.
inline constexpr int closed = 4;
}  // namespace Junction

struct RasterLine {
    std::vector<LinePoint> points;
    /// One for each point, against the normal and along it; empty when no widths were asked for.
    std::vector<LineSide> firstSide, secondSide;
    int junctions = Junction::none;
};

/// Joins line points to lines of at least two points, the clearest first. Lines end where they meet. The
/// normals of a line all point to its same side. Empty when cancelled.
std::vector<RasterLine> LinkIntoContours(const Raster<LinePointCodes>& points, Progress& progress);

}  // namespace Norvane::Ko::detail
