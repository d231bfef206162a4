#include <algorithm>
#include <cmath>
#include <numeric>
#include <tuple>

#include "norvane/Algorithm/lidar/TileObjects.h"

namespace Norvane::Ko::detail {

namespace {

/// Which objects are one. Each knows an earlier one that it belongs to, or itself.
class ObjectForest {
public:
    explicit ObjectForest(std::size_t count) : parents_(count)
    {
        std::iota(parents_.begin(), parents_.end(), 0);
    }

    int parentOf(std::size_t object) const { return parents_[object]; }

    void unite(int a, int b)
    {
        // Climbs from the later object, and hooks the earlier one into its way where it belongs by number.
        int later = std::max(a, b), earlier = std::min(a, b);
        while (later != earlier && parents_[later] != earlier) {
            const int parent = parents_[later];
            if (parent == later) {
                parents_[later] = earlier;
            } else if (parent > earlier) {
                later = parent;
            } else {
                parents_[later] = earlier;
                later = earlier;
                earlier = parent;
            }
        }
    }

private:
    std::vector<int> parents_;
};

struct Range {
    int first, last;
};

/// The voxels that touch voxel `i` of another row, which starts at the same place. Voxels of different tiles
/// may differ in size, by a power of two.
Range Touching(int i, double size, double otherSize, int otherCount)
{
    const double ratio = size / otherSize, reach = std::max(ratio, 1.0);
    const double first = std::floor(i * ratio - reach), last = std::ceil((i + 1) * ratio + reach) - 1.0;
    return {static_cast<int>(std::clamp(first, 0.0, 1.0 * otherCount)),
            static_cast<int>(std::clamp(last, -1.0, otherCount - 1.0))};
}

/// How many layers of `side` lie no higher than `other` reaches.
int SharedLayers(const TileSide& side, const TileSide& other)
{
    const double layers = std::ceil(other.layers() * (other.voxelSize() / side.voxelSize()));
    return static_cast<int>(std::min(layers, 1.0 * side.layers()));
}

/// Two sides that face each other, or meet in a corner.
class Border {
public:
    Border(const TileSide& a, const TileSide& b, ObjectForest& forest)
        : a_(a), b_(b), layersOfA_(SharedLayers(a, b)), layersOfB_(SharedLayers(b, a)), forest_(forest)
    {
    }

    void joinFaces()
    {
        if (a_.isEmpty() || b_.isEmpty()) return;
        for (int layer = 0; layer < layersOfA_; ++layer) {
            for (int column = 0; column < a_.columns(); ++column)
                join(layer, column, Touching(column, a_.voxelSize(), b_.voxelSize(), b_.columns()));
        }
    }

    /// Where the end of `a` meets the start of `b`.
    void joinCorners()
    {
        if (a_.isEmpty() || b_.isEmpty()) return;
        for (int layer = 0; layer < layersOfA_; ++layer)
            join(layer, a_.columns() - 1, {0, 0});
    }

private:
    void join(int layer, int column, const Range& columnsOfB)
    {
        const int object = a_.at(layer, column);
        if (object == TileSide::none) return;
        const Range layers = Touching(layer, a_.voxelSize(), b_.voxelSize(), layersOfB_);
        for (int c = columnsOfB.first; c <= columnsOfB.last; ++c) {
            for (int l = layers.first; l <= layers.last; ++l) {
                if (b_.at(l, c) != TileSide::none) forest_.unite(object, b_.at(l, c));
            }
        }
    }

    const TileSide &a_, &b_;
    int layersOfA_, layersOfB_;
    ObjectForest& forest_;
};

/// Null where the scan has no points.
const TileSides* FindTile(const std::vector<TileSides>& tiles, double row, double column)
{
    const auto placeOf = [](const TileSides& tile) { return std::tuple(tile.row, tile.column); };
    const auto found = std::ranges::lower_bound(tiles, std::tuple(row, column), {}, placeOf);
    return found != tiles.end() && placeOf(*found) == std::tuple(row, column) ? &*found : nullptr;
}

}  // namespace

void MergeTileObjects(const std::vector<TileSides>& tiles, std::vector<std::vector<int>>& objects)
{
    ObjectForest forest(objects.size());
    for (const TileSides& tile : tiles) {
        if (const TileSides* right = FindTile(tiles, tile.row, tile.column + 1.0))
            Border(tile.highX, right->lowX, forest).joinFaces();
        if (const TileSides* above = FindTile(tiles, tile.row + 1.0, tile.column))
            Border(tile.highY, above->lowY, forest).joinFaces();
        if (const TileSides* aboveRight = FindTile(tiles, tile.row + 1.0, tile.column + 1.0))
            Border(tile.highY, aboveRight->lowY, forest).joinCorners();
        if (const TileSides* aboveLeft = FindTile(tiles, tile.row + 1.0, tile.column - 1.0))
            Border(aboveLeft->lowY, tile.highY, forest).joinCorners();
    }
    // From the last on, every object passes on what it got from later ones.
    for (std::size_t i = objects.size(); i-- > 0;) {
        if (forest.parentOf(i) == static_cast<int>(i)) continue;
        std::vector<int>& parent = objects[forest.parentOf(i)];
        parent.insert(parent.end(), objects[i].begin(), objects[i].end());
        objects[i] = {};
    }
}

}  // namespace Norvane::Ko::detail
