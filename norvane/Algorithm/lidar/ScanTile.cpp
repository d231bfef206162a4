/*
 * Sorts the points of a tile into cubic voxels and stores only the voxels that hold points. The
 * constructor first finds a voxel size that keeps the grid small enough, then fills the grid. A
 * dense table of numbers leads from each place to its voxel, so the grid limit bounds that table
 * and not the number of points.
 */
#include "norvane/Algorithm/lidar/ScanTile.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "norvane/core/grids/CellArray.h"

namespace Norvane::Ko::detail {

ScanTile::ScanTile(std::vector<RyGePoint3d> points, BBox box, double voxelSize)
    : points_(std::move(points)), voxelSize_(voxelSize)
{
    BBox filled = BoxOfPoints(points_, points_.size());
    filled.grow(gridMargin);
    box.grow(gridMargin);
    // Each failed try doubles the edge, and lay() works out everything again from the new size.
    while (!lay(box, filled))
        voxelSize_ *= 2.0;
    fill();
}

bool ScanTile::lay(const BBox& tile, const BBox& filled)
{
    constexpr double mostVoxels = 1e6;
    const auto numberOf = [&](double distance) { return std::floor(distance / voxelSize_); };
    // The sides of the tile are as long and high, wherever its points lie.
    const double along = numberOf(tile.sides().x) + 1.0, layers = numberOf(tile.sides().z) + 1.0;
    // Skips whole voxels only, so the corner stays on the grid of the tile. Points from 12.7 on
    // with voxels of 0.5 skip 25 and start at 12.5.
    const double firstI = std::max(numberOf(filled.minimum.x - tile.minimum.x), 0.0);
    const double firstJ = std::max(numberOf(filled.minimum.y - tile.minimum.y), 0.0);
    box_ = {tile.minimum + voxelSize_ * RyGeVector3d{firstI, firstJ, 0.0},
            {std::min(tile.maximum.x, filled.maximum.x), std::min(tile.maximum.y, filled.maximum.y),
             tile.maximum.z}};
    const double rows = numberOf(box_.sides().x) + 1.0, columns = numberOf(box_.sides().y) + 1.0;
    // Compared as doubles, before the casts to int could overflow.
    if (along * layers > mostVoxels || rows * columns * layers > mostVoxels) return false;

    voxelsAlong_ = static_cast<int>(along);
    first_ = {static_cast<int>(firstI), static_cast<int>(firstJ), 0};
    rows_ = static_cast<int>(rows);
    columns_ = static_cast<int>(columns);
    layers_ = static_cast<int>(layers);
    return true;
}

void ScanTile::fill()
{
    // Counts the points of each place before the voxels get their numbers.
    numbers_.resize(static_cast<std::size_t>(rows_) * columns_ * layers_);
    for (const RyGePoint3d& p : points_) {
        if (box_.surrounds(p)) ++numbers_[cellOf(placeOf(p))];
    }
    std::size_t cell = 0;
    for (Place place; place.i < rows_; ++place.i) {
        for (place.j = 0; place.j < columns_; ++place.j) {
            for (place.k = 0; place.k < layers_; ++place.k, ++cell) {
                if (numbers_[cell] == 0) continue;
                voxels_.push_back({place, {}});
                voxels_.back().points.reserve(numbers_[cell]);
                // The count has served for the reserve, and the cell now takes the voxel's number.
                // The first voxel gets 1, as 0 means none.
                numbers_[cell] = static_cast<std::uint32_t>(voxels_.size());
            }
        }
    }
    // Runs after voxels_ is complete, because around() needs the final numbers and gives pointers
    // into that vector.
    for (std::size_t i = 0; i < points_.size(); ++i) {
        if (Voxel* voxel = around(points_[i])) voxel->points.push_back(static_cast<int>(i));
    }
}

// Gives (2 * reach + 1)^3 - 1 steps: 26 for a reach of 1, 124 for 2 and none for 0.
std::vector<ScanTile::Place> StepsWithin(int reach)
{
    std::vector<ScanTile::Place> steps;
    for (int i = -reach; i <= reach; ++i) {
        for (int j = -reach; j <= reach; ++j) {
            for (int k = -reach; k <= reach; ++k) {
                if (i != 0 || j != 0 || k != 0) steps.push_back({i, j, k});
            }
        }
    }
    return steps;
}

}  // namespace Norvane::Ko::detail
