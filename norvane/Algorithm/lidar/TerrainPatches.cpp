/*
 * Lays a square grid over the points, joins neighbouring cells whose lowest points differ by less
 * than the permitted rise into patches, and fills up those patches in which more than half of the
 * cells already hold terrain. A `Land` serves a single call and keeps its findings in arrays
 * parallel to the filled cells, so one index gives a cell's lowest height, terrain flag and
 * visited flag. The terrain flags are taken before anything is appended, so the vote on one patch
 * doesn't depend on patches completed earlier.
 */
#include "norvane/Algorithm/lidar/TerrainPatches.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <ranges>

#include "norvane/core/grids/FilledCells.h"
#include "norvane/geometry/kernel/BBox.h"

namespace Norvane::Ko::detail {

namespace {

/// The land in cells.
class Land {
public:
    Land(const std::vector<RyGePoint3d>& points, const TerrainScale& scale,
         const std::vector<std::uint32_t>& terrain)
        : points_(points), mostRise_(scale.mostRise()), filled_(layCells(points, scale.cellLength))
    {
        std::vector<bool> isTerrain(points.size());
        for (const std::uint32_t i : terrain)
            isTerrain[i] = true;
        for (const FilledCells::Cell& cell : filled_.cells()) {
            double& lowest = lowest_.emplace_back(BBox::farthest);
            for (const std::uint32_t i : cell.points)
                lowest = std::min(lowest, points[i].z);
            hasTerrain_.push_back(std::ranges::any_of(cell.points, [&](auto i) { return isTerrain[i]; }));
        }
        isVisited_.resize(lowest_.size());
    }

    void appendMissed(std::vector<std::uint32_t>& terrain)
    {
        std::vector<std::size_t> patch;
        for (std::size_t start = 0; start < lowest_.size(); ++start) {
            if (isVisited_[start]) continue;
            collectPatch(start, patch);
            const auto count = std::ranges::count_if(patch, [&](std::size_t c) { return hasTerrain_[c]; });
            // Half is not enough: 2 of 4 cells with terrain give 4 <= 4 and the patch is skipped,
            // while 3 of 4 give 6 and it is completed.
            if (2 * static_cast<std::size_t>(count) <= patch.size()) continue;
            for (const std::size_t cell : patch) {
                // Cells that hold terrain are passed over, so no point is appended a second time.
                if (!hasTerrain_[cell]) appendLowPoints(cell, terrain);
            }
        }
    }

private:
    static FilledCells layCells(const std::vector<RyGePoint3d>& points, double side)
    {
        const BBox box = BoxOfPoints(points, points.size());
        const auto positionOf = [&](std::size_t i) -> const RyGePoint3d& { return points[i]; };
        return {std::views::iota(std::size_t{0}, points.size()),
                positionOf,
                {box.minimum.x, box.minimum.y},
                side};
    }

    /// The cells that can be reached from one without a step between the lowest points of neighbours.
    void collectPatch(std::size_t start, std::vector<std::size_t>& patch)
    {
        patch = {start};
        isVisited_[start] = true;
        // The patch is its own queue and grows while it is walked, hence an index instead of
        // iterators, which `push_back` could invalidate.
        for (std::size_t next = 0; next < patch.size(); ++next) {
            const std::size_t from = patch[next];
            const FilledCells::Cell& cell = filled_.cells()[from];
            filled_.forEachFrom(cell.row - 1.0, cell.column - 1.0, 3, [&](const FilledCells::Cell& other) {
                const std::size_t to = &other - filled_.cells().data();
                // Compares neighbours, not the start: with a limit of 0.5 a patch can climb 0.4
                // per cell over any distance, but stops at a wall of 3.
                if (isVisited_[to] || !(std::abs(lowest_[to] - lowest_[from]) < mostRise_)) return;
                isVisited_[to] = true;
                patch.push_back(to);
            });
        }
    }

    void appendLowPoints(std::size_t cell, std::vector<std::uint32_t>& terrain) const
    {
        for (const std::uint32_t i : filled_.cells()[cell].points) {
            if (points_[i].z - lowest_[cell] < mostRise_) terrain.push_back(i);
        }
    }

    const std::vector<RyGePoint3d>& points_;
    double mostRise_;
    FilledCells filled_;
    std::vector<double> lowest_;
    std::vector<bool> hasTerrain_, isVisited_;
};

}  // namespace

void CompleteTerrainPatches(const std::vector<RyGePoint3d>& points, const TerrainScale& scale,
                            std::vector<std::uint32_t>& terrain)
{
    Land(points, scale, terrain).appendMissed(terrain);
}

}  // namespace Norvane::Ko::detail
