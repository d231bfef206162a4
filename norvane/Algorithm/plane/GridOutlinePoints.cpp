#include "norvane/Algorithm/plane/GridOutlinePoints.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "norvane/core/grids/CellRaster.h"

namespace Norvane::Ko::detail {

namespace {

/// Whether the rim runs parallel to an axis here: a whole row or column of cells beside this one holds points
/// and the opposite one none.
bool IsOnStraightRim(const CellRaster& raster, int cell)
{
    constexpr int fullLine = 4;
    return EdgeStrength([&](int i) { return raster.isOccupied(i); }, cell, raster.columns()) == fullLine;
}

/// A point and its cell.
using PointInCell = std::pair<int, RyGePoint2d>;

/// The points of the cells that lie on straight stretches of the rim, cell by cell.
std::vector<PointInCell> PointsOfRimCells(const std::vector<RyGePoint2d>& points, const CellRaster& raster)
{
    std::vector<char> isRim = raster.outerCells();
    for (int cell = 0; cell < raster.cellCount(); ++cell)
        isRim[cell] = isRim[cell] != 0 && IsOnStraightRim(raster, cell) ? 1 : 0;
    std::vector<PointInCell> result;
    for (const RyGePoint2d& p : points) {
        const int cell = raster.cellOf(p);
        if (isRim[cell] != 0) result.emplace_back(cell, p);
    }
    std::ranges::stable_sort(result, {}, &PointInCell::first);
    return result;
}

/// Appends the points of one cell within `depth` of the one that lies farthest in the direction `outwards`,
/// and that one twice.
void AppendOutermost(std::span<const PointInCell> points, const RyGeVector2d& outwards, double depth,
                     std::vector<RyGePoint2d>& outline)
{
    const auto heightOf = [&](const PointInCell& p) { return p.second.asVector().dotProduct(outwards); };
    const PointInCell& outermost = *std::ranges::max_element(points, {}, heightOf);
    outline.push_back(outermost.second);
    for (const PointInCell& p : points) {
        if (heightOf(outermost) - heightOf(p) < depth) outline.push_back(p.second);
    }
}

}  // namespace

std::vector<RyGePoint2d> GridOutlinePoints(std::vector<RyGePoint2d> points, double spacing, double cellFactor)
{
    constexpr int margin = 2;
    if (!(spacing > 0.0) || !std::isfinite(spacing)) return {};
    std::erase_if(points, [](const RyGePoint2d& p) { return !std::isfinite(p.x) || !std::isfinite(p.y); });
    const CellRaster raster(points, cellFactor * spacing, margin);
    const std::vector<PointInCell> rim = PointsOfRimCells(points, raster);

    struct Side {
        int step;
        RyGeVector2d outwards;
    };
    const int row = raster.columns();
    const Side sides[] = {{-row, {0, -1}}, {row, {0, 1}}, {1, {1, 0}}, {-1, {-1, 0}}};
    std::vector<RyGePoint2d> outline;
    for (auto begin = rim.begin(); begin != rim.end();) {
        const int cell = begin->first;
        const auto end =
            std::find_if(begin, rim.end(), [&](const PointInCell& p) { return p.first != cell; });
        for (const auto& [step, outwards] : sides) {
            const bool isOpen = !raster.isOccupied(cell + step) && !raster.isOccupied(cell + 2 * step);
            if (isOpen) AppendOutermost({begin, end}, outwards, spacing, outline);
        }
        begin = end;
    }
    return outline;
}

}  // namespace Norvane::Ko::detail
