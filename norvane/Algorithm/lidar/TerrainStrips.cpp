/*
 * Sorts the points into cells, picks in each strip the cell that looks most like ground, and
 * follows the terrain from there to both ends. `ClassifyTerrainStrips` hands each run of cells
 * with the same row to a `TerrainProfile`, which only views them, so the `FilledCells` must
 * outlive it. This counts on the cells of a row standing together in the order of their columns.
 * Strips share nothing but the output, so a poor start in one doesn't spread to the next.
 */
#include "norvane/Algorithm/lidar/TerrainStrips.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>
#include <numbers>
#include <ranges>
#include <span>

#include "norvane/core/grids/CellArray.h"
#include "norvane/core/grids/FilledCells.h"
#include "norvane/geometry/kernel/BBox.h"

namespace Norvane::Ko::detail {

namespace {

using Cell = FilledCells::Cell;

/// A strip is a row of cells.
FilledCells CutIntoStrips(const std::vector<RyGePoint3d>& points, const TerrainScale& scale)
{
    BBox box = BoxOfPoints(points, points.size());
    box.grow(gridMargin);
    std::vector<FilledCells::Place> places;
    places.reserve(points.size());
    for (const RyGePoint3d& p : points) {
        // With a cell length of 2, strips are 10 wide: a point 23 along x and 7 along y from the
        // corner of the box gets row 2 and column 3.
        places.push_back({std::floor((p.x - box.minimum.x) / scale.stripWidth()),
                          std::floor((p.y - box.minimum.y) / scale.cellLength),
                          static_cast<std::uint32_t>(places.size())});
    }
    return FilledCells(std::move(places));
}

/// The profile of the terrain along one strip.
class TerrainProfile {
public:
    TerrainProfile(const std::vector<RyGePoint3d>& points, std::span<const Cell> cells)
        : points_(points), cells_(cells)
    {
    }

    void selectTerrain(const TerrainScale& scale, std::vector<std::uint32_t>& terrain) const
    {
        const double mostRise = scale.mostRise();
        const std::size_t seed = findSeed(scale.gridCell());
        const double start = lowestIn(cells_[seed]);
        follow(cells_.subspan(seed), start, mostRise, terrain);
        // The seed cell belongs to the first walk alone, so its points are appended once. This
        // walk begins again at `start`, not at the height the first one reached.
        follow(cells_.first(seed) | std::views::reverse, start, mostRise, terrain);
    }

private:
    double heightOf(std::uint32_t point) const { return points_[point].z; }

    double lowestIn(const Cell& cell) const
    {
        double lowest = BBox::farthest;
        for (const std::uint32_t i : cell.points)
            lowest = std::min(lowest, heightOf(i));
        return lowest;
    }

    /// The cell whose points keep closest to the height where most points are low: no higher than `depth`
    /// above the lowest.
    std::size_t findSeed(double depth) const
    {
        const double height = heightOfFullestCell(depth);
        double least = std::numeric_limits<double>::infinity();
        std::size_t seed = 0;
        for (std::size_t c = 0; c < cells_.size(); ++c) {
            double sum = 0.0;
            for (const std::uint32_t i : cells_[c].points)
                sum += (heightOf(i) - height) * (heightOf(i) - height);
            // High points count against a cell: around a height of 100, points at 99.9 and 100.1
            // give 0.01, but points at 100 and 104 give 8, so the barer cell wins.
            const double meanSquare = sum / static_cast<double>(cells_[c].points.size());
            if (meanSquare < least) {
                least = meanSquare;
                seed = c;
            }
        }
        return seed;
    }

    double heightOfFullestCell(double depth) const
    {
        double lowest = BBox::farthest;
        for (const Cell& cell : cells_)
            lowest = std::min(lowest, lowestIn(cell));
        double mostPoints = 0.0, height = lowest;
        for (const Cell& cell : cells_) {
            double count = 0.0, sum = 0.0;
            for (const std::uint32_t i : cell.points) {
                const double above = heightOf(i) - lowest;
                if (above < depth) {
                    count += 1.0;
                    sum += above;
                }
            }
            // On a tie the earlier cell stays. Low points 0.2 and 0.4 above a lowest of 100 give a
            // height of 100.3.
            if (count > mostPoints) {
                mostPoints = count;
                height = lowest + sum / count;
            }
        }
        return height;
    }

    /// Takes the points of each cell that lie less than `mostRise` above the highest terrain before it. Over
    /// cells without points, as far from a tripod, the terrain may rise on, but not to the height of a roof.
    template <class Cells>
    void follow(const Cells& cells, double height, double mostRise, std::vector<std::uint32_t>& terrain) const
    {
        constexpr double mostUnseenRise = 1.0;
        if (std::ranges::empty(cells)) return;
        double highest = height, lastColumn = cells.front().column;
        for (const Cell& cell : cells) {
            const double emptyCells = std::max(0.0, std::abs(cell.column - lastColumn) - 1.0);
            // With a rise of 0.3, going from column 4 to 7 crosses 2 empty cells and gives 0.3 +
            // 0.6 = 0.9. Ten empty cells give 1.3, as the extra is capped.
            const double limit = mostRise + std::min(emptyCells * mostRise, mostUnseenRise);
            lastColumn = cell.column;
            for (const std::uint32_t i : cell.points) {
                if (heightOf(i) - height < limit) {
                    terrain.push_back(i);
                    highest = std::max(highest, heightOf(i));
                }
            }
            // Updated only after the whole cell, so the order of the points within it has no
            // effect. It never sinks, so behind a crest the limit is still measured from the top.
            height = highest;
        }
    }

    const std::vector<RyGePoint3d>& points_;
    std::span<const Cell> cells_;
};

}  // namespace

double TerrainScale::mostRise() const
{
    return std::tan(slopeAngle * std::numbers::pi / 180.0) * cellLength;
}

void ClassifyTerrainStrips(const std::vector<RyGePoint3d>& points, const TerrainScale& scale,
                           std::vector<std::uint32_t>& terrain)
{
    const FilledCells strips = CutIntoStrips(points, scale);
    std::span<const Cell> rest = strips.cells();
    while (!rest.empty()) {
        // As long as rows are numbers, the first cell matches its own row, so `length` is at least
        // 1 and the loop ends.
        const auto end = std::ranges::find_if(rest, [&](const Cell& c) { return c.row != rest.front().row; });
        const std::size_t length = end - rest.begin();
        TerrainProfile(points, rest.first(length)).selectTerrain(scale, terrain);
        rest = rest.subspan(length);
    }
}

}  // namespace Norvane::Ko::detail
