#include "norvane/Algorithm/building/Views.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "norvane/Algorithm/building/HistogramPeaks.h"
#include "norvane/Algorithm/building/StoreyLevels.h"
#include "norvane/Algorithm/plane/BoundaryPolygons.h"
#include "norvane/core/grids/BoxWithoutStrays.h"
#include "norvane/core/numeric/Quantile.h"

namespace Norvane::Ko::detail {

namespace {

/// A cube with points.
struct Voxel {
    std::int32_t i, j, k;

    friend auto operator<=>(const Voxel&, const Voxel&) = default;
};

/// The voxels above one place of the plan, upwards.
using Column = std::span<const Voxel>;

/// Column by column.
std::vector<Voxel> VoxelsOf(const LevelledCloud& cloud, double cellSize)
{
    constexpr double mostCells = 1e8;  // strays may lie out in space
    const auto cellOf = [&](double offset) {
        return static_cast<std::int32_t>(std::min(offset / cellSize, mostCells));
    };
    std::vector<Voxel> voxels;
    for (const Point3d& point : cloud.data->getPoints()) {
        const RyGePoint3d p = ToRyGePoint3d(point);
        if (!cloud.box.contains(p)) continue;
        const RyGeVector3d offset = p - cloud.box.minimum;
        const Voxel voxel = {cellOf(offset.x), cellOf(offset.y), cellOf(offset.z)};
        // Scanners take neighbours one after the other.
        if (voxels.empty() || voxels.back() != voxel) voxels.push_back(voxel);
    }
    std::ranges::sort(voxels);
    const auto repeated = std::ranges::unique(voxels);
    voxels.erase(repeated.begin(), repeated.end());
    return voxels;
}

std::vector<Column> ColumnsOf(const std::vector<Voxel>& voxels)
{
    std::vector<Column> columns;
    for (auto first = voxels.begin(); first != voxels.end();) {
        const auto isElsewhere = [&](const Voxel& v) { return v.i != first->i || v.j != first->j; };
        const auto last = std::find_if(first, voxels.end(), isElsewhere);
        columns.emplace_back(first, last);
        first = last;
    }
    return columns;
}

/// The layers of floors, ceilings and level ground.
std::vector<int> LevelsOf(const std::vector<Column>& columns)
{
    constexpr double peakRatio = 1.1, footprint = 0.05;
    Occupancy occupancy;
    occupancy.footprint = static_cast<int>(columns.size());
    for (const Column& column : columns) {
        const auto height = static_cast<std::size_t>(column.back().k) + 1;
        if (occupancy.cellsInLayer.size() < height) occupancy.cellsInLayer.resize(height);
        for (const Voxel& voxel : column)
            ++occupancy.cellsInLayer[voxel.k];
    }
    std::vector<int> levels;
    FindLevelLayers(occupancy, peakRatio, footprint, levels);
    return levels;
}

/// How many voxels lie from a floor to what else is in a room, at least.
constexpr int apart = 3;

/// Whether all of a column lies at one height, like a lawn.
bool IsLow(const Column& column)
{
    return column.back().k - column.front().k < apart;
}

/// Whether a column has a floor or a ceiling, and something else above or below it.
bool IsIndoors(const Column& column, const std::vector<int>& levels)
{
    // A level may lie on the border between two layers.
    constexpr int nearby = 1;
    return std::ranges::any_of(levels, [&](int level) {
        return (level - column.front().k >= apart || column.back().k - level >= apart) &&
               std::ranges::any_of(column, [&](const Voxel& v) { return std::abs(v.k - level) <= nearby; });
    });
}

/// A square of the plan.
using Square = std::pair<int, int>;

/// Those that are connected with the one nearest to a place, be it over corners.
std::vector<Square> ConnectedWith(const RyGePoint2d& place, std::set<Square> squares)
{
    const auto distance = [&](const Square& s) { return place.distanceTo({s.first + 0.5, s.second + 0.5}); };
    std::vector<Square> open = {*std::ranges::min_element(squares, {}, distance)}, connected;
    while (!open.empty()) {
        const Square square = open.back();
        open.pop_back();
        if (squares.erase(square) == 0) continue;
        connected.push_back(square);
        for (const int i : {-1, 0, 1}) {
            for (const int j : {-1, 0, 1})
                open.emplace_back(square.first + i, square.second + j);
        }
    }
    return connected;
}

/// Around which half of the points lie to either side.
RyGePoint2d MiddleOf(const std::vector<Point3d>& points)
{
    constexpr std::size_t enough = 10'000;
    std::vector<double> x, y;
    for (std::size_t i = 0; i < points.size(); i += 1 + points.size() / enough) {
        x.push_back(points[i].x);
        y.push_back(points[i].y);
    }
    return {MedianOf(std::move(x)), MedianOf(std::move(y))};
}

/// A convex region of the plan.
struct Region {
    /// Counterclockwise.
    std::vector<RyGePoint2d> corners;
    /// How far beyond them it reaches.
    double margin = 0.0;

    bool contains(const RyGePoint2d& p) const
    {
        for (std::size_t i = 0; i < corners.size(); ++i) {
            const RyGeVector2d side = corners[(i + 1) % corners.size()] - corners[i], offset = p - corners[i];
            if (side.x * offset.y - side.y * offset.x < -margin * side.length()) return false;
        }
        return !corners.empty();
    }
};

/// Whether anything lies away from most points, as it does beyond a window. A closer look takes longer.
bool MayHaveViews(const LevelledCloud& cloud)
{
    constexpr StrayPoints views = {.oneIn = 50, .distance = 0.05};
    const RyGeVector3d most = BoxWithoutStrays(*cloud.data, views).sides(), all = cloud.box.sides();
    return most.x < all.x || most.y < all.y;
}

/// The region around all rooms that lie closer together than a quarter of their height.
Region FindBuilding(const LevelledCloud& cloud, double cellSize)
{
    constexpr double quarter = 0.25;
    const std::vector<Voxel> voxels = VoxelsOf(cloud, cellSize);
    std::vector<Column> columns = ColumnsOf(voxels);
    // A wide lawn would outweigh the floors and ceilings.
    std::erase_if(columns, IsLow);
    const std::vector<int> levels = LevelsOf(columns);
    std::erase_if(columns, [&](const Column& column) { return !IsIndoors(column, levels); });
    if (columns.empty()) return {};

    std::vector<int> heights;
    for (const Column& column : columns)
        heights.push_back(column.back().k - column.front().k);
    const double storeys = std::max(1.0, static_cast<double>(levels.size()) - 1.0);
    const double roomHeight = MedianOf(std::move(heights)) / storeys;
    const double cells = std::max(1.0, quarter * roomHeight), side = cells * cellSize;
    std::set<Square> squares;
    for (const Column& column : columns)
        squares.emplace(column.front().i / cells, column.front().j / cells);
    const RyGePoint2d corner = {cloud.box.minimum.x, cloud.box.minimum.y};
    const RyGeVector2d middle = 1.0 / side * (MiddleOf(cloud.data->getPoints()) - corner);
    std::vector<RyGePoint2d> centres;
    for (const auto& [i, j] : ConnectedWith({middle.x, middle.y}, std::move(squares)))
        centres.push_back(corner + side * RyGeVector2d{i + 0.5, j + 0.5});
    return {ConvexHull(std::move(centres)), side};
}

/// The points inside a building, and which part of all points they are.
struct PointsInside {
    std::vector<Point3d> points;
    double share = 0.0;
};

PointsInside FindPointsInside(const LevelledCloud& cloud, double cellSize)
{
    const Region building = FindBuilding(cloud, cellSize);
    PointsInside inside;
    std::size_t outside = 0;
    for (const Point3d& p : cloud.data->getPoints()) {
        if (building.contains({p.x, p.y})) {
            inside.points.push_back(p);
        } else {
            outside += cloud.box.contains(ToRyGePoint3d(p));
        }
    }
    const std::size_t count = inside.points.size();
    inside.share = static_cast<double>(count) / static_cast<double>(count + outside);
    return inside;
}

}  // namespace

double LeaveOutViews(LevelledCloud& cloud, PCDataBase& data, double spacing)
{
    constexpr double mostPoints = 0.7;
    if (!MayHaveViews(cloud)) return 1.0;
    // Cubes that leave no gaps in a floor, where the densest `share` of the points lies inside.
    const auto cellSizeFor = [&](double share) {
        constexpr double cellInSpacings = 5.0, cellInLargestSpacings = 2.0;
        return std::max(cellInSpacings * spacing,
                        cellInLargestSpacings * LargestSpacingInBuilding(data, spacing, share));
    };
    const double cellSize = cellSizeFor(mostPoints);
    PointsInside inside = FindPointsInside(cloud, cellSize);
    if (!(inside.share >= mostPoints && inside.share < 1.0)) return 1.0;
    // How sparse the far ends of rooms are shows only now, unless the sparsest of these points is a stray.
    constexpr double widestInCells = 1.5;
    const double widerCellSize = std::min(cellSizeFor(inside.share), widestInCells * cellSize);
    if (widerCellSize > cellSize) {
        PointsInside more = FindPointsInside(cloud, widerCellSize);
        if (more.share == 1.0) return 1.0;
        if (more.share > inside.share) inside = std::move(more);
    }
    cloud.data = std::make_unique<PCDataDefault>(std::move(inside.points));
    cloud.box = BoxWithoutStrays(*cloud.data);
    return inside.share;
}

}  // namespace Norvane::Ko::detail
