#pragma once

#include <utility>
#include <vector>

#include "norvane/core/grids/PCXYZSpace.h"

namespace Norvane::Ko::detail {

/// A square part of a scan, with the places of its points in cubic cells, the voxels.
class ScanTile : public PCXYZSpace {
public:
    /// The voxels become larger than `voxelSize` where there would be more than a million.
    ScanTile(std::vector<RyGePoint3d> points, BBox box, double voxelSize) : points_(std::move(points))
    {
        box.grow(gridMargin);
        build(points_, points_.size(), box, voxelSize);
    }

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

    std::vector<RyGePoint3d> points_;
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
