/*
 * Groups the voxels of one tile by flooding from each one not yet visited, and records which group
 * touches which side. `ClusterTileObjects` resets the visited flags and sides, then lets
 * `CollectVoxelCluster` gather one object per start. The numbers noted on the sides are places in
 * `objects`, by which `MergeTileObjects` later joins groups across tiles, so `objects` must not be
 * reordered in between.
 */
#include "norvane/Algorithm/lidar/TileObjects.h"

namespace Norvane::Ko::detail {

namespace {

using Place = ScanTile::Place;

/// Notes an object on the sides that are at most two voxels away.
void NoteOnSides(const ScanTile& tile, const Place& place, int object, TileSides& sides)
{
    const auto [i, j, k] = tile.placeInTile(place);
    // With 10 voxels along a side, 0 and 1 count as the low end, 8 and 9 as the high end. Both
    // share one entry per layer and column, and the later note replaces the earlier.
    const int nearEnd = tile.voxelsAlong() - 2;
    if (i <= 1) sides.lowX.note(k, j, object);
    if (i >= nearEnd) sides.highX.note(k, j, object);
    if (j >= nearEnd) sides.highY.note(k, i, object);
    if (j <= 1) sides.lowY.note(k, i, object);
}

/// Appends the points of all voxels that can be reached from `start`, and its own when there are others.
/// False after a cancel.
bool CollectVoxelCluster(ScanTile& tile, const Place& start, int number, std::vector<int>& object,
                         TileSides& sides, const Progress& progress)
{
    static const std::vector<Place> nearGround = StepsWithin(1), above = StepsWithin(2);
    // The start is not marked as visited, so its points are taken when a reached voxel steps back
    // onto it.
    std::vector<Place> reached = {start};
    for (std::size_t next = 0; next < reached.size(); ++next) {
        if (next % 64 == 0 && progress.isCancelled()) return false;
        const Place from = reached[next];
        // The reach depends on the voxel stepped from, not on the one reached.
        for (const Place& step : tile.heightOf(from.k) <= groundZone ? nearGround : above) {
            const Place place = from + step;
            ScanTile::Voxel* voxel = tile.unvisitedAt(place);
            if (voxel == nullptr) continue;
            voxel->isVisited = true;
            object.insert(object.end(), voxel->points.begin(), voxel->points.end());
            NoteOnSides(tile, place, number, sides);
            reached.push_back(place);
        }
    }
    return true;
}

}  // namespace

ErrorCode ClusterTileObjects(ScanTile& tile, std::vector<std::vector<int>>& objects, TileSides& sides,
                             Progress& progress)
{
    sides.lowX = sides.highX = sides.lowY = sides.highY =
        TileSide(tile.layers(), tile.voxelsAlong(), tile.voxelSize());
    for (ScanTile::Voxel& voxel : tile.voxels())
        voxel.isVisited = false;

    ProgressTicker ticker(progress, tile.voxels().size());
    std::size_t done = 0;
    for (const ScanTile::Voxel& voxel : tile.voxels()) {
        if (ticker.tick(done++)) return ErrorCode::Cancelled;
        if (voxel.isVisited || voxel.points.empty()) continue;
        // Taken before `emplace_back` lengthens the list, so it is the new object's own index.
        const int number = static_cast<int>(objects.size());
        if (!CollectVoxelCluster(tile, voxel.place, number, objects.emplace_back(), sides, progress))
            return ErrorCode::Cancelled;
    }
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
