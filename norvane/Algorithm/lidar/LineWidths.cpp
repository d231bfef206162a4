/*
 * Measures how wide lines are from the places beside them where the image is steepest.
 * SideFinder::widthAt walks from a point along the normal, over the cells that CellsAlong lists,
 * and steepestPlace tests each by fitting a FacetModel to the gradient. ComputeRoadSides collects
 * the widths of a whole line, has FillGaps fill in those not found, and only then lets sideAt turn
 * them into places, since a filled width depends on points further along.
 */
#include "norvane/Algorithm/lidar/LineWidths.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>

namespace Norvane::Ko::detail {

namespace {

struct Place {
    double row, column;
};

/// Looks for the sides of one line after the other.
class SideFinder {
public:
    SideFinder(const Raster<std::uint16_t>& gradient, double sigma) : gradient_(gradient), reach_(2.5 * sigma)
    {
    }

    double widthAt(const LinePoint& point);
    LineSide sideAt(const LinePoint& point, double width, int direction) const;

private:
    std::optional<Place> steepestPlace(const RasterCell& cell) const;

    const Raster<std::uint16_t>& gradient_;
    double reach_;
    std::vector<RasterCell> steps_;  // of the last point
};

/// Half the width of the line, 0 when neither side shows.
double SideFinder::widthAt(const LinePoint& point)
{
    const double normalRow = std::cos(point.angle), normalColumn = std::sin(point.angle);
    const int row = static_cast<int>(std::floor(point.row + 0.5));
    const int column = static_cast<int>(std::floor(point.column + 0.5));
    // The list starts from the middle of the cell, not from the point itself, so that it serves
    // both directions by a change of sign. Its first step is the point's own cell.
    CellsAlong(0.0, 0.0, normalRow, normalColumn, reach_, steps_);
    double width = 0.0;
    for (const int direction : {-1, 1}) {
        for (const RasterCell& step : steps_) {
            const RasterCell cell = {row + direction * step.row, column + direction * step.column};
            const std::optional<Place> side = steepestPlace(cell);
            if (!side) continue;
            // The distance is measured along the normal from the exact point. The larger one
            // counts for both sides: 1.8 and 2.3 give 2.3.
            width = std::max(width, std::abs((side->row - point.row) * normalRow +
                                             (side->column - point.column) * normalColumn));
            break;
        }
    }
    return width;
}

/// Where the gradient is largest within a cell, which may lie outside of the raster.
std::optional<Place> SideFinder::steepestPlace(const RasterCell& cell) const
{
    const int rows = gradient_.rows(), columns = gradient_.columns();
    // Beyond the edge, gradients are read from mirrored cells, so all nine values exist even for a
    // cell outside.
    const RasterCell middle = MirroredCell(cell.row, cell.column, rows, columns);
    double cells[9];
    for (int i = 0; i < 9; ++i) {
        const int row = middle.row + i / 3 - 1, column = middle.column + i % 3 - 1;
        cells[i] = gradient_[MirroredCell(row, column, rows, columns)] / 1000.0;
    }
    const FacetModel model(cells);
    const Eigen2x2 eigen = SymmetricEigen2x2(model.rr, model.rc, model.cc);
    if (!(eigen.values[0] < 0.0)) return {};

    const auto [u, v] = eigen.vectors[0];
    const double bend = 2.0 * (model.rr * u * u + model.rc * u * v + model.cc * v * v);
    if (bend == 0.0) return {};
    // Gradient rows of 1, 3 and 2 give r = 0.5 and rr = -1.5, so the bend is -3 and the steepest
    // place lies 1/6 of a cell towards the third row.
    const double offset = -(model.r * u + model.c * v) / bend;
    constexpr double farthest = 0.5;
    if (std::abs(offset * u) > farthest || std::abs(offset * v) > farthest) return {};
    return Place{cell.row + offset * u, cell.column + offset * v};
}

LineSide SideFinder::sideAt(const LinePoint& point, double width, int direction) const
{
    const RasterCell cell = MirroredCell(point.row + direction * width * std::cos(point.angle),
                                         point.column + direction * width * std::sin(point.angle),
                                         gradient_.rows(), gradient_.columns());
    return {static_cast<float>(cell.row), static_cast<float>(cell.column), static_cast<float>(width)};
}

double DistanceBetween(const LinePoint& a, const LinePoint& b)
{
    return std::hypot(static_cast<double>(a.row) - b.row, static_cast<double>(a.column) - b.column);
}

/// Fills the widths `first` to `last` of a line with values between `before`, that of the point before them,
/// and `after`.
void Interpolate(std::size_t first, std::size_t last, double before, double after,
                 const std::vector<LinePoint>& line, std::vector<double>& widths)
{
    double whole = 0.0, walked = 0.0;
    for (std::size_t i = first; i <= last + 1; ++i)
        whole += DistanceBetween(line[i - 1], line[i]);
    for (std::size_t i = first; i <= last; ++i) {
        walked += DistanceBetween(line[i - 1], line[i]);
        // Weighted by distance, not by count: two points equally spaced between the widths 2 and 5
        // get 3 and 4. The 0.5 avoids a division by 0 when all the points coincide.
        const double share = whole > 0.0 ? walked / whole : 0.5;
        widths[i] = (1.0 - share) * before + share * after;
    }
}

}  // namespace

void CellsAlong(double startRow, double startColumn, double row, double column, double length,
                std::vector<RasterCell>& cells)
{
    cells.clear();
    const int rowStep = (row > 0.0) - (row < 0.0), columnStep = (column > 0.0) - (column < 0.0);
    const bool isAlongColumns = std::abs(column) > std::abs(row);
    const double major = std::max(std::abs(row), std::abs(column));
    // Steps count along the longer axis: a length of 5 in the direction (0.6, 0.8) takes 4 steps
    // of one column.
    const double steps = std::ceil(length * major);
    if (!(major > 0.0 && steps >= 0.0)) return;

    const double slope = std::min(std::abs(row), std::abs(column)) / major;
    const double toNextRow = 0.5 - startRow * rowStep, toNextColumn = 0.5 - startColumn * columnStep;
    // How far the line is beyond the border to the next cell aside.
    double excess = isAlongColumns ? toNextColumn * slope - toNextRow : toNextRow * slope - toNextColumn;
    RasterCell cell;
    int& majorPlace = isAlongColumns ? cell.column : cell.row;
    int& minorPlace = isAlongColumns ? cell.row : cell.column;
    for (int i = 0; i <= steps; ++i) {
        cells.push_back(cell);
        // In the direction (0.6, 0.8) from (0, 0) the slope is 0.75 and the excess starts at
        // -0.125. In the next column it is 0.625, so the cell aside is crossed too: (0, 0), (0,
        // 1), (1, 1).
        while (excess >= -1e-8) {
            minorPlace += isAlongColumns ? rowStep : columnStep;
            excess -= 1.0;
            // At -1 the line passes through the corner itself, so the walk goes on diagonally
            // without the cell aside.
            if (excess > -1.0) cells.push_back(cell);
        }
        majorPlace += isAlongColumns ? columnStep : rowStep;
        excess += slope;
    }
}

// Least-squares fit of value + r x + c y + rr x x + rc x y + cc y y, where x counts rows and y
// columns from the middle cell. The nine values come row by row.
FacetModel::FacetModel(const double (&i)[9])
{
    const double row0 = i[0] + i[1] + i[2], row1 = i[3] + i[4] + i[5], row2 = i[6] + i[7] + i[8];
    const double column0 = i[0] + i[3] + i[6], column1 = i[1] + i[4] + i[7], column2 = i[2] + i[5] + i[8];
    value = (2.0 * (i[1] + i[3] + i[5] + i[7]) + 5.0 * i[4] - i[0] - i[2] - i[6] - i[8]) / 9.0;
    r = (row2 - row0) / 6.0;
    c = (column2 - column0) / 6.0;
    rr = (row0 - 2.0 * row1 + row2) / 6.0;
    cc = (column0 - 2.0 * column1 + column2) / 6.0;
    rc = (i[0] - i[2] - i[6] + i[8]) / 4.0;
}

ErrorCode ComputeRoadSides(const Raster<std::uint16_t>& gradient, double sigma,
                           std::vector<RasterLine>& lines, Progress& progress)
{
    std::size_t pointCount = 0, done = 0;
    for (const RasterLine& line : lines)
        pointCount += line.points.size();
    ProgressTicker ticker(progress, pointCount);
    SideFinder finder(gradient, sigma);
    std::vector<double> widths;
    for (RasterLine& line : lines) {
        widths.clear();
        for (const LinePoint& point : line.points) {
            // Cancelling leaves the sides on the lines already finished and adds none to the rest.
            if (ticker.tick(done++)) return ErrorCode::Cancelled;
            widths.push_back(finder.widthAt(point));
        }
        FillGaps(widths, line.points);
        for (std::size_t i = 0; i < widths.size(); ++i) {
            line.firstSide.push_back(finder.sideAt(line.points[i], widths[i], -1));
            line.secondSide.push_back(finder.sideAt(line.points[i], widths[i], 1));
        }
    }
    return ErrorCode::Success;
}

// A width of 0 marks a gap. With equally spaced points, 0 0 3 0 5 0 becomes 3 3 3 4 5 5. When no
// width was found at all, they stay 0. The line needs at least one point, or size() - 1 wraps
// round.
void FillGaps(std::vector<double>& widths, const std::vector<LinePoint>& line)
{
    const std::size_t last = widths.size() - 1;
    for (std::size_t i = 0; i <= last; ++i) {
        if (widths[i] != 0.0) continue;
        const std::size_t gap = i;
        while (i <= last && widths[i] == 0.0)
            ++i;
        const bool reachesEnd = i >= last;
        if (gap == 0 && i <= last) widths[0] = widths[i];
        if (gap > 0 && reachesEnd) widths[last] = widths[gap - 1];
        // Interpolate reads the point before its first one, so filling starts at index 1 at the
        // earliest.
        const std::size_t first = std::max<std::size_t>(gap, 1), end = reachesEnd ? last : i;
        if (first < end) Interpolate(first, end - 1, widths[first - 1], widths[end], line, widths);
    }
}

}  // namespace Norvane::Ko::detail
