#pragma once

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "norvane/core/grids/PCXYZSpace.h"

namespace Norvane::Ko::detail {

/// A square part of a scan, with the places of its points in cubic cells, the voxels.
class ScanTile : public PCXYZSpace {
public:
    /// `box` is square as seen from above. There are voxels only around the points. They become larger than
    /// `voxelSize` where there would be more than a million.
    ScanTile(std::vector<RyGePoint3d> points, BBox box, double voxelSize) : points_(std::move(points))
    {
        box.grow(gridMargin);
        while (std::isfinite(voxelSize) && !build(box, voxelSize))
            voxelSize *= 2.0;
    }

    /// How many voxels fit along the tile.
    int voxelsAlong() const { return voxelsAlong_; }
    /// Where a voxel lies in the whole tile.
    Place placeInTile(const Place& place) const { return {place.i + firstI_, place.j + firstJ_, place.k}; }

    const std::vector<RyGePoint3d>& points() const { return points_; }

    /// The voxel at a place; null when it is empty, marked as visited or outside of the tile.
    PCIndexGrid* unvisitedAt(const Place& place)
    {
        PCIndexGrid* voxel = GetGrid(place.i, place.j, place.k);
        return voxel == nullptr || voxel->IsEmpty() || voxel->IsFlag(visited) ? nullptr : voxel;
    }
    static void markVisited(PCIndexGrid& voxel) { voxel.SetFlag(visited); }

    /// How far the middle of a layer of voxels lies above the lowest point of the scan.
    double heightOf(int layer) const { return (layer + 0.5) * GetCellDimension(); }

private:
    static constexpr int visited = 1;

    /// False when the voxels are too small.
    bool build(const BBox& box, double voxelSize)
    {
        constexpr double mostVoxels = 1e6;
        const auto numberOf = [&](double distance) { return std::floor(distance / voxelSize); };
        const double along = numberOf(box.sides().x) + 1.0, layers = numberOf(box.sides().z) + 1.0;
        // The sides of the tile are as long and high, wherever its points lie.
        if (!(along * layers <= mostVoxels)) return false;
        voxelsAlong_ = static_cast<int>(along);

        BBox filled = BoxOfPoints(points_, points_.size());
        filled.grow(gridMargin);
        firstI_ = static_cast<int>(std::max(numberOf(filled.minimum.x - box.minimum.x), 0.0));
        firstJ_ = static_cast<int>(std::max(numberOf(filled.minimum.y - box.minimum.y), 0.0));
        const BBox part = {box.minimum + voxelSize * RyGeVector3d{1.0 * firstI_, 1.0 * firstJ_, 0.0},
                           {std::min(box.maximum.x, filled.maximum.x),
                            std::min(box.maximum.y, filled.maximum.y), box.maximum.z}};
        IndexGrid::build(points_, points_.size(), part, voxelSize);
        return GetCellDimension() == voxelSize;
    }

    std::vector<RyGePoint3d> points_;
    int voxelsAlong_ = 0, firstI_ = 0, firstJ_ = 0;
};

/// Below this height above the lowest point, in metres, a scan is looked at as ground with things on it.
inline constexpr double groundZone = 5.0;

/// The steps from a voxel to all others at most `reach` voxels away along each axis.
inline std::vector<PCXYZSpace::Place> StepsWithin(int reach)
{
    std::vector<PCXYZSpace::Place> steps;
    for (int i = -reach; i <= reach; ++i) {
        for (int j = -reach; j <= reach; ++j) {
            for (int k = -reach; k <= reach; ++k) {
                if (i != 0 || j != 0 || k != 0) steps.push_back({i, j, k});
            }
        }
    }
    return steps;
}

inline PCXYZSpace::Place operator+(const PCXYZSpace::Place& place, const PCXYZSpace::Place& step)
{
    return {place.i + step.i, place.j + step.j, place.k + step.k};
}

}  // namespace Norvane::Ko::detail
