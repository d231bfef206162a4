/*
 * Finds lines in a grey image and hands them out as C-style arrays. LinesExtraction takes over the
 * caller's image, copies it into a raster and passes it to ExtractLines, which detects line
 * points, links them into contours and, on request, finds the sides. MakeContour then packs each
 * line into a Contour, which the caller gives back through releaseContours. The remaining methods
 * are stateless geometry helpers on rows and columns.
 */
#include "norvane/Algorithm/lidar/LineExtraction.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdlib>
#include <memory>

#include "norvane/Algorithm/lidar/LineWidths.h"

using namespace Norvane::Ko;
using detail::MirroredIndex;
using detail::Raster;
using detail::RasterLine;

namespace {

using Contour = LineExtraction::Contour;

/// Releases the image that a caller handed over.
class OwnedImage {
public:
    // Keeps a reference to the caller's own pointer, so that the destructor can set it to null and
    // the caller isn't left with a dangling one.
    OwnedImage(unsigned char**& rows, long height) : rows_(rows), height_(height) {}
    ~OwnedImage()
    {
        if (rows_ == nullptr) return;
        // The rows and the array of rows are separate blocks from malloc, hence free and not
        // delete.
        for (long row = 0; row < height_; ++row)
            std::free(rows_[row]);
        std::free(rows_);
        rows_ = nullptr;
    }
    OwnedImage(const OwnedImage&) = delete;
    OwnedImage& operator=(const OwnedImage&) = delete;

private:
    unsigned char**& rows_;
    long height_;
};

Raster<unsigned char> CopyOf(unsigned char** rows, long width, long height)
{
    // The empty raster makes ExtractLines answer InvalidInput, so a missing image needs no check
    // of its own in LinesExtraction.
    if (rows == nullptr || width <= 0 || height <= 0) return {};
    Raster<unsigned char> copy(static_cast<int>(height), static_cast<int>(width));
    for (int row = 0; row < copy.rows(); ++row)
        std::copy_n(rows[row], width, copy[row]);
    return copy;
}

/// All arrays of a contour lie in one block, which starts with its rows.
Contour* MakeContour(const RasterLine& line)
{
    const std::size_t n = line.points.size();
    auto contour = std::make_unique<Contour>();
    // Zeroed by make_unique, so the six side arrays hold zeros when no sides were computed.
    auto values = std::make_unique<float[]>(9 * n);
    contour->num = static_cast<std::int32_t>(n);
    contour->junctions = line.junctions;
    float* next = values.get();
    // row must stay first, because releaseContours frees the whole block through it. With 3
    // points, row starts at 0, col at 3, angle at 6, and secondSideWidth at 24 of the 27 values.
    for (float* Contour::* array : {&Contour::row, &Contour::col, &Contour::angle, &Contour::firstSideRow,
                                    &Contour::firstSideCol, &Contour::secondSideRow, &Contour::secondSideCol,
                                    &Contour::firstSideWidth, &Contour::secondSideWidth})
    {
        contour.get()->*array = next;
        next += n;
    }
    for (std::size_t i = 0; i < n; ++i) {
        contour->row[i] = line.points[i].row;
        contour->col[i] = line.points[i].column;
        contour->angle[i] = line.points[i].angle;
    }
    // Relies on both sides having the same number of entries, and no more than the line has
    // points.
    for (std::size_t i = 0; i < line.firstSide.size(); ++i) {
        contour->firstSideRow[i] = line.firstSide[i].row;
        contour->firstSideCol[i] = line.firstSide[i].column;
        contour->firstSideWidth[i] = line.firstSide[i].width;
        contour->secondSideRow[i] = line.secondSide[i].row;
        contour->secondSideCol[i] = line.secondSide[i].column;
        contour->secondSideWidth[i] = line.secondSide[i].width;
    }
    // Ownership passes to the contour only now that it is filled; until here an exception would
    // free both blocks.
    values.release();
    return contour.release();
}

}  // namespace

ErrorCode LineExtraction::LinesExtraction(unsigned char**& image, long width, long height, Contour*** lines,
                                          long& count, double sigma, LINE_MODE mode, bool computeWidths,
                                          double, Progress& progress)
{
    *lines = nullptr;
    count = 0;
    std::vector<RasterLine> found;
    {
        // The scope ends the image's life once the lines are found, before the results are
        // allocated. The image is released on failure and cancellation too.
        const OwnedImage owner(image, height);
        const ErrorCode code =
            detail::ExtractLines(CopyOf(image, width, height), sigma, mode, computeWidths, found, progress);
        if (code != ErrorCode::Success) return code;
    }
    *lines = new Contour*[found.size()]();
    count = static_cast<long>(found.size());
    std::ranges::transform(found, *lines, MakeContour);
    return ErrorCode::Success;
}

void LineExtraction::releaseContours(Contour**& lines, long count)
{
    // Since the pointer is set to null at the end, a second call does nothing.
    if (lines == nullptr) return;
    for (long i = 0; i < count; ++i) {
        if (lines[i] != nullptr) delete[] lines[i]->row;
        delete lines[i];
    }
    delete[] lines;
    lines = nullptr;
}

// `count` is only written, so `out` must have room for every cell that CellsAlong yields.
void LineExtraction::bresenham(double pr, double pc, double nr, double nc, double length, Offset* out,
                               long& count)
{
    std::vector<detail::RasterCell> cells;
    detail::CellsAlong(pr, pc, nr, nc, length, cells);
    count = static_cast<long>(cells.size());
    std::ranges::transform(cells, out, [](const auto& cell) { return Offset{cell.row, cell.column}; });
}

double LineExtraction::InterpolateResponseUsingFacetModel(float**& resp, long r, long c, double pr, double pc,
                                                          long width, long height)
{
    double cells[9];
    // Reads the 3 x 3 cells around (r, c) row by row: i = 5 is row r, column c + 1. Mirroring the
    // indices lets the centre lie on the border of the image.
    for (int i = 0; i < 9; ++i)
        cells[i] = resp[MirroredIndex(r + i / 3 - 1, height)][MirroredIndex(c + i % 3 - 1, width)];
    const detail::FacetModel model(cells);
    const double x = pr - static_cast<double>(r), y = pc - static_cast<double>(c);
    // A quadratic in the offset from the centre cell; at the centre itself only model.value
    // remains.
    return model.value + x * model.r + y * model.c + x * x * model.rr + x * y * model.rc + y * y * model.cc;
}

void LineExtraction::GetClosestPoint(double lr, double lc, double dr, double dc, double pr, double pc,
                                     double& cr, double& cc, double& t)
{
    const double squaredLength = dr * dr + dc * dc;
    // t counts in lengths of the direction and isn't limited to 0 to 1, so the foot may lie beyond
    // the segment. From (0, 0) along (0, 2), the point (3, 4) gives t = 8 / 4 = 2 and the foot (0,
    // 4). Without a direction the start itself is the answer.
    t = squaredLength == 0.0 ? 0.0 : ((pr - lr) * dr + (pc - lc) * dc) / squaredLength;
    cr = lr + t * dr;
    cc = lc + t * dc;
}

void LineExtraction::BilinearInterpolateGradient(float**& gr, float**& gc, double pr, double pc, int,
                                                 double& outR, double& outC)
{
    const auto i = static_cast<long>(std::floor(pr)), j = static_cast<long>(std::floor(pc));
    const double fr = pr - static_cast<double>(i), fc = pc - static_cast<double>(j);
    const auto between = [&](float** g) {
        // Reads row i + 1 and column j + 1 even where the fractions are 0, so the position must
        // lie before the last row and column. For the fractions fr = 0.25 and fc = 0.5, the
        // weights are 0.375 twice in row i and 0.125 twice in row i + 1.
        return (1.0 - fc) * ((1.0 - fr) * g[i][j] + fr * g[i + 1][j]) +
               fc * ((1.0 - fr) * g[i][j + 1] + fr * g[i + 1][j + 1]);
    };
    outR = between(gr);
    outC = between(gc);
}

double LineExtraction::GetContourLength(float* row, float* col, long n)
{
    // Remains 0 for fewer than two points.
    double length = 0.0;
    for (long i = 1; i < n; ++i)
        length += std::hypot(row[i] - row[i - 1], col[i] - col[i - 1]);
    return length;
}

namespace Norvane::Ko::detail {

ErrorCode ExtractLines(const Raster<unsigned char>& image, double sigma, LINE_MODE mode, bool computeWidths,
                       std::vector<RasterLine>& lines, Progress& progress)
{
    lines.clear();
    ProgressTicker ticker(progress, 1);
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    // The halves are whole numbers: with 5 columns the limit is 2, and a sigma of 2.5 is turned
    // down.
    if (image.rows() == 0 || sigma > image.columns() / 2 || sigma > image.rows() / 2)
        return ErrorCode::InvalidInput;
    // Written as a negation so that a sigma that is not a number ends here too, with success and
    // no lines.
    if (!(sigma > 0.0)) return ErrorCode::Success;

    Progress part(progress, 0.9);
    LinePointRasters found;
    const ErrorCode code = DetectLinePoints(image, sigma, mode, computeWidths, found, part);
    if (code != ErrorCode::Success) return code;

    progress.createSubProgress(0.05, part);
    std::vector<RasterLine> linked = LinkIntoContours(found.points, part);
    // LinkIntoContours returns no error code, so a cancellation during it has to be asked for.
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    if (computeWidths) {
        progress.createSubProgress(0.05, part);
        const ErrorCode sidesCode = ComputeRoadSides(found.gradient, sigma, linked, part);
        if (sidesCode != ErrorCode::Success) return sidesCode;
    }
    // Handed over only at the end, so `lines` stays empty after a failure or cancellation.
    lines = std::move(linked);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
