#pragma once

#include <cstdint>
#include <vector>

#include "norvane/Algorithm/lidar/LineLinking.h"

namespace Norvane::Ko::detail {

/// The cells that a line of the given length crosses in the unit direction (row, column), from cell (0, 0)
/// on, in which it starts at most half a cell from the middle.
void CellsAlong(double startRow, double startColumn, double row, double column, double length,
                std::vector<RasterCell>& cells);

/// The surface of second order that fits 3 x 3 cells best: its value in the middle and its derivatives there.
/// `cells` holds them row by row.
struct FacetModel {
    explicit FacetModel(const double (&cells)[9]);

    double value, r, c, rr, rc, cc;
};

/// Finds both sides of the lines: where the image changes most, going from the line along its normal and
/// against it, at most 2.5 `sigma` far. Both sides are equally far from the line. Where there is no such
/// place, the width comes from the neighbouring points. `Cancelled` leaves lines without sides.
ErrorCode ComputeRoadSides(const Raster<std::uint16_t>& gradient, double sigma,
                           std::vector<RasterLine>& lines, Progress& progress);

/// Replaces widths of 0 by such that lie between those of the nearest points of the line that have one.
void FillGaps(std::vector<double>& widths, const std::vector<LinePoint>& line);

}  // namespace Norvane::Ko::detail
