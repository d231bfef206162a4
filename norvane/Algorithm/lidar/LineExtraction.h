#pragma once

#include <cstdint>
#include <vector>

#include "norvane/Algorithm/lidar/LineLinking.h"
#include "norvane/Export.h"

/// Finds curved lines in byte rasters, such as roads in an image of the ground, more exactly than to a cell.
/// Rasters are arrays of pointers to their rows.
class NORVANE_API LineExtraction {
public:
    /// A line, as `num` points. The arrays hold one value a point and belong together: only
    /// `releaseContours` may release them.
    struct Contour {
        std::int32_t num;
        /// Position, counted in cells from the middle of cell (0, 0).
        float *row, *col;
        /// Direction of the line's normal, radians from that of rising rows to that of rising columns.
        float* angle;
        /// The cells where the line's sides lie, against the normal and along it, and how far from the line.
        /// All 0 when no widths were asked for.
        float *firstSideRow, *firstSideCol, *secondSideRow, *secondSideCol;
        float *firstSideWidth, *secondSideWidth;
        /// Whether the line ends at others: 0 not, 1 at its start, 2 at its end, 3 at both; 4 for a ring.
        std::int32_t junctions;
    };
    /// A cell of a raster, counted from another one: x rows and y columns on.
    struct Offset {
        std::int32_t x, y;
    };

    /// Finds all lines up to about 3.5 `sigma` wide, where `sigma` counts in cells; none when it isn't
    /// positive. `InvalidInput` when it is more than half the raster's width or height.
    ///
    /// Whatever comes back, `image` and its rows are released with `free` and `image` is null. The caller
    /// releases `lines` with `releaseContours`. The minimum length has no effect.
    static Norvane::Ko::ErrorCode LinesExtraction(unsigned char**& image, long width, long height,
                                                  Contour*** lines, long& count, double sigma, LINE_MODE mode,
                                                  bool computeWidths, double minimumLength,
                                                  Norvane::Ko::Progress& progress);
    static void releaseContours(Contour**& lines, long count);

    /// The cells that a line of the given length crosses from cell (0, 0) on, in which it starts at (pr, pc),
    /// in the unit direction (nr, nc). `out` has room for 2 `length` + 4 of them.
    static void bresenham(double pr, double pc, double nr, double nc, double length, Offset* out,
                          long& count);

protected:
    /// Value at (pr, pc) of the surface of second order that fits the 3 x 3 cells around (r, c) best.
    static double InterpolateResponseUsingFacetModel(float**& resp, long r, long c, double pr, double pc,
                                                     long width, long height);
    /// The point (cr, cc) nearest to (pr, pc) on the line through (lr, lc), and its place `t` in units of the
    /// direction (dr, dc).
    static void GetClosestPoint(double lr, double lc, double dr, double dc, double pr, double pc, double& cr,
                                double& cc, double& t);
    /// Both parts of a gradient between four cells. (pr, pc) is neither in the last row nor in the last
    /// column.
    static void BilinearInterpolateGradient(float**& gr, float**& gc, double pr, double pc, int width,
                                            double& outR, double& outC);
    static double GetContourLength(float* row, float* col, long n);
};

namespace Norvane::Ko::detail {

/// The work of `LineExtraction::LinesExtraction`. `lines` is empty unless it succeeds.
ErrorCode ExtractLines(const Raster<unsigned char>& image, double sigma, LINE_MODE mode, bool computeWidths,
                       std::vector<RasterLine>& lines, Progress& progress);

}  // namespace Norvane::Ko::detail
