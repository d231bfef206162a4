#pragma once

#include <cstdint>

#include "norvane/Algorithm/lidar/Raster.h"
#include "norvane/api/Records.h"
#include "norvane/core/progress/Progress.h"

/// What counts as a line.
enum class LINE_MODE { Bright = 0, Dark = 1 };

namespace Norvane::Ko::detail {

/// How clearly a cell lies on a line, and where in the cell the line runs, in one byte each: a raster has
/// millions of cells.
struct LinePointCodes {
    /// 0 for a cell that isn't on a line.
    std::uint8_t response = 0;
    /// Direction of the line's normal, and how far along it the line passes the middle of the cell. Both 0
    /// where the line doesn't pass through the cell.
    std::int8_t angle = 0, offset = 0;
};

/// Scale of the angle and offset codes: this much is an angle of `decodingPi`, or an offset of one cell.
inline constexpr double codeScale = 126.0;
/// Not quite pi, so that no direction falls on the border between two steps of its neighbours.
inline constexpr double decodingPi = 3.14159;

struct LinePointRasters {
    Raster<LinePointCodes> points;
    /// How steeply the smoothed image rises, in thousandths a cell and at least 1. Empty unless asked for.
    Raster<std::uint16_t> gradient;
};

/// Finds the points of all lines that are about as wide as 3.5 `sigma` or narrower. `sigma` is positive and
/// counts in cells.
ErrorCode DetectLinePoints(const Raster<unsigned char>& image, double sigma, LINE_MODE mode,
                           bool wantGradient, LinePointRasters& found, Progress& progress);

/// Eigenvalues of the symmetric matrix (rr rc; rc cc), that of larger magnitude first, with their unit
/// eigenvectors (r, c).
struct Eigen2x2 {
    double values[2];
    double vectors[2][2];
};
Eigen2x2 SymmetricEigen2x2(double rr, double rc, double cc);

}  // namespace Norvane::Ko::detail
