#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Algorithm/lidar/ScanTile.h"
#include "norvane/api/Records.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

/// Which objects reach a side of a tile, voxel by voxel: layers upwards, columns along the side.
class TileSide {
public:
    static constexpr int none = -1;

    TileSide() = default;
    TileSide(int layers, int columns, double voxelSize)
        : layers_(layers), columns_(columns), voxelSize_(voxelSize)
    {
    }

    int layers() const { return layers_; }
    int columns() const { return columns_; }
    double voxelSize() const { return voxelSize_; }

    /// Whether no object reaches this side. Such sides take no memory.
    bool isEmpty() const { return objects_.empty(); }
    void note(int layer, int column, int object)
    {
        if (isEmpty()) objects_.assign(static_cast<std::size_t>(layers_) * columns_, none);
        objects_[placeOf(layer, column)] = object;
    }
    /// The number of an object, or none. The side isn't empty.
    int at(int layer, int column) const { return objects_[placeOf(layer, column)]; }

private:
    std::size_t placeOf(int layer, int column) const
    {
        return static_cast<std::size_t>(layer) * columns_ + column;
    }

    int layers_ = 0, columns_ = 0;
    double voxelSize_ = 1.0;
    std::vector<int> objects_;
};

/// The sides of the tile in a row, which runs along y, and a column of a scan.
struct TileSides {
    double row = 0.0, column = 0.0;
    TileSide lowX, highX, lowY, highY;
};

/// Appends the groups of points whose voxels lie close together, and notes in `sides` where they reach the
/// border of the tile. A voxel far from all others makes an object without points.
ErrorCode ClusterTileObjects(ScanTile& tile, std::vector<std::vector<int>>& objects, TileSides& sides,
                             Progress& progress);

/// Joins the objects that meet where tiles do. `tiles` are sorted by row and column. Of the joined objects,
/// the first gets all points, and the others become empty.
void MergeTileObjects(const std::vector<TileSides>& tiles, std::vector<std::vector<int>>& objects);

}  // namespace Norvane::Ko::detail
