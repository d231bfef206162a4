#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "norvane/geometry/kernel/BBox.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// A square part of a scan, with its points in cubic cells, the voxels.
class ScanTile {
public:
    /// Counts voxels along each axis.
    struct Place {
        int i = 0, j = 0, k = 0;

        friend Place operator+(const Place& a, const Place& b) { return {a.i + b.i, a.j + b.j, a.k + b.k}; }
    };
    struct Voxel {
        Place place;
        /// Places among those of the tile. Whoever takes them empties the list.
        std::vector<int> points;
        bool isVisited = false;
    };

    /// `box` is square as seen from above; points outside of it are in no voxel. The voxels become larger
    /// than `voxelSize` where there would be room for more than a million.
    ScanTile(std::vector<RyGePoint3d> points, BBox box, double voxelSize);

    const std::vector<RyGePoint3d>& points() const { return points_; }
    double voxelSize() const { return voxelSize_; }
    /// Those that hold points, in the order of their places.
    std::vector<Voxel>& voxels() { return voxels_; }

    /// How many voxels fit along the tile, and on top of each other.
    int voxelsAlong() const { return voxelsAlong_; }
    int layers() const { return layers_; }
    /// Where a voxel lies in the whole tile: places count from the first points on.
    Place placeInTile(const Place& place) const { return first_ + place; }

    /// The voxel at a place or around a point; null when it never held any.
    Voxel* at(const Place& place)
    {
        if (place.i < 0 || place.i >= rows_ || place.j < 0 || place.j >= columns_ || place.k < 0 ||
            place.k >= layers_)
            return nullptr;
        const std::uint32_t number = numbers_[cellOf(place)];
        return number == 0 ? nullptr : &voxels_[number - 1];
    }
    Voxel* around(const RyGePoint3d& p) { return box_.surrounds(p) ? at(placeOf(p)) : nullptr; }
    /// Null also when it is empty or visited.
    Voxel* unvisitedAt(const Place& place)
    {
        Voxel* voxel = at(place);
        return voxel == nullptr || voxel->points.empty() || voxel->isVisited ? nullptr : voxel;
    }

    /// How far the middle of a layer of voxels lies above the lowest point of the scan.
    double heightOf(int layer) const { return (layer + 0.5) * voxelSize_; }

private:
    /// Lays voxels around the points. False when there would be too many.
    bool lay(const BBox& tile, const BBox& filled);
    void fill();

    Place placeOf(const RyGePoint3d& p) const
    {
        const auto numberOf = [&](double distance) { return static_cast<int>(distance / voxelSize_); };
        const RyGePoint3d& corner = box_.minimum;
        return {numberOf(p.x - corner.x), numberOf(p.y - corner.y), numberOf(p.z - corner.z)};
    }
    std::size_t cellOf(const Place& place) const
    {
        return (static_cast<std::size_t>(place.i) * columns_ + place.j) * layers_ + place.k;
    }

    std::vector<RyGePoint3d> points_;
    double voxelSize_;
    BBox box_;
    int rows_ = 0, columns_ = 0, layers_ = 0, voxelsAlong_ = 0;
    Place first_;
    std::vector<Voxel> voxels_;
    /// For each place the number of its voxel, from 1 on: most tiles are nearly empty.
    std::vector<std::uint32_t> numbers_;
};

/// Below this height above the lowest point, in metres, a scan is looked at as ground with things on it.
inline constexpr double groundZone = 5.0;

/// The steps from a voxel to all others at most `reach` voxels away along each axis.
std::vector<ScanTile::Place> StepsWithin(int reach);

}  // namespace Norvane::Ko::detail
