/*
 * Sorts the points of a scan into ground and objects and writes the result into its records.
 * `Filter` checks the option, sets strays aside if asked to, and lays the other points into square
 * tiles. Each tile then goes through `FilterTile`, which fills that tile's own list of terrain
 * points. `Refine` works on these lists and on the classes already written, so it has to come
 * after all tiles. The two free functions turn the classes into lists of point indices.
 */
#include "norvane/Algorithm/lidar/LinearPredictGroundFilter.h"

#include <algorithm>
#include <cstdint>
#include <span>

#include "norvane/Algorithm/lidar/GroundRefinement.h"
#include "norvane/Algorithm/lidar/GroundTile.h"
#include "norvane/Algorithm/lidar/PlanCells.h"
#include "norvane/Algorithm/lidar/StraysBelow.h"
#include "norvane/core/data/PointRecords.h"
#include "norvane/core/grids/BoxWithoutStrays.h"
#include "norvane/core/numeric/IsSize.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// Smaller cells for a scan that would have only a few, such as a cut-out: at least three along it. The
/// surface over fewer is level, and slopes would count as objects.
GroundFilterOption FitToScan(GroundFilterOption option, PCDataBase& data)
{
    constexpr double fewestCells = 3.0;
    // Taken without strays, so that a single far point can't make a cut-out look large.
    const RyGeVector3d sides = BoxWithoutStrays(data).sides();
    const double extent = std::max(sides.x, sides.y);
    // Written as a negation so that an extent that is not a number also leaves the option as it
    // is.
    if (!option.hierarchicalFiltering || !(extent > 0.0)) return option;
    option.tileSize = std::min(option.tileSize, extent);
    // Sizes only ever shrink here. With an extent of 12, a tile size of 100 and a cell size of 10
    // become 12 and 4.
    option.cellSize = std::min(option.cellSize, extent / fewestCells);
    return option;
}

/// One list of terrain points a tile.
using TileTerrain = std::vector<std::vector<RyGePoint3d>>;

/// Runs `work`, which is `FilterTile` or `FollowGround`, on all tiles.
template <class Work>
ErrorCode ForEachTile(std::span<PCPoint> records, const FilledCells& tiles, const GroundFilterOption& option,
                      TileTerrain& terrain, Progress& progress, const Work& work)
{
    const double pointCount = static_cast<double>(tiles.points().size());
    for (std::size_t i = 0; i < tiles.cells().size(); ++i) {
        const FilledCells::Cell& tile = tiles.cells()[i];
        // Progress goes by points, not tiles: a tile with 2000 of 10000 points takes a fifth of
        // it.
        Progress part(progress, static_cast<double>(tile.points.size()) / pointCount);
        if (part.isCancelled()) return ErrorCode::Cancelled;
        // Relies on `terrain` having one list for each tile, in the order of the tiles.
        const ErrorCode code = work(records, tile.points, option, terrain[i], part);
        if (code != ErrorCode::Success) return code;
    }
    return ErrorCode::Success;
}

std::vector<RyGePoint3d> Joined(const TileTerrain& terrain)
{
    std::vector<RyGePoint3d> all;
    for (const std::vector<RyGePoint3d>& points : terrain)
        all.insert(all.end(), points.begin(), points.end());
    return all;
}

/// Finds the ground that single tiles were too strict with, and corrects the terrain points.
ErrorCode Refine(std::span<PCPoint> records, const FilledCells& tiles, const GroundFilterOption& option,
                 TileTerrain& terrain, Progress& progress)
{
    Progress growth(progress, 0.2);
    std::vector<std::uint32_t> walls;
    ErrorCode code = GrowGround(records, tiles.points(), walls, growth);
    if (code != ErrorCode::Success) return code;
    Progress correction(progress, 0.1);
    // A plane can't follow the ground: it runs above valleys.
    if (option.hierarchicalFiltering && option.predictResiduals) {
        code = ForEachTile(records, tiles, option, terrain, correction, FollowGround);
        // Comes after `FollowGround` and so has the last word on the walls, even when that was
        // cancelled or failed.
        for (const std::uint32_t i : walls)
            records[i].classCode = nonGroundClass;
        return code;
    }
    // From here on there is a single list, no longer one a tile, so `ForEachTile` must not be
    // given this terrain again.
    terrain = {Joined(terrain)};
    return SmoothTerrainPoints(terrain.front(), option.cellSize, correction);
}

/// Marks the strays below as objects, and answers all others.
std::vector<std::uint32_t> TakeOutStrays(std::span<PCPoint> records, const Progress& progress)
{
    const std::vector<StrayBelow> strays = FindStraysBelow(records, progress);
    // The depth below the ground becomes a negative height: 1.5 deep is passed on as -1.5.
    for (const auto& [point, depth] : strays)
        MarkAsObject(records[point], -depth);
    return PointsWithout(strays, records.size());
}

}  // namespace

ErrorCode LinearPredictGroundFilter::Filter(PCDataBase& data, Progress& progress)
{
    constexpr std::size_t fewestTerrainPoints = 3;
    const ProgressTicker completion(progress, 1);
    if (!IsSize(option_.tileSize) || !IsSize(option_.cellSize)) return ErrorCode::InvalidInput;
    // Tests the sizes as the caller gave them, before `FitToScan` makes them smaller.
    if (option_.hierarchicalFiltering && CountLevels(option_.tileSize, option_.cellSize) == 0)
        return ErrorCode::Failed;
    if (progress.isCancelled()) return ErrorCode::Cancelled;

    const std::span<PCPoint> records = RecordsOf(data);
    const std::vector<std::uint32_t> points =
        leavesOutStrays_ ? TakeOutStrays(records, progress) : PointsWithout({}, records.size());
    // Strays are missing from `points`, so no later step over the tiles sees them. The tiles keep
    // the size the caller gave; the fitted one matters only for the work inside them.
    const FilledCells tiles = LayPlanCells(records, points, option_.tileSize);
    if (tiles.cells().empty()) return ErrorCode::Failed;

    const GroundFilterOption option = FitToScan(option_, data);
    // Below trees or a house, too few of the smaller cells may hold ground.
    const auto filterTile = [&](std::span<PCPoint> all, std::span<const std::uint32_t> tile,
                                const GroundFilterOption& fitted, std::vector<RyGePoint3d>& found,
                                Progress& part) {
        const ErrorCode result = FilterTile(all, tile, fitted, found, part);
        const bool isGivenUp = result == ErrorCode::Success && found.empty();
        // A second try is worth it only if the cells were made smaller; otherwise it would repeat
        // the first. With cells of 10 fitted to 4, a tile that yields no terrain points is
        // filtered again with 10.
        return isGivenUp && fitted.cellSize < option_.cellSize ? FilterTile(all, tile, option_, found, part)
                                                               : result;
    };
    TileTerrain terrain(tiles.cells().size());
    // The remaining 0.3 are the 0.2 and 0.1 that `Refine` takes.
    Progress filtering(progress, option_.refineGround ? 0.7 : 1.0);
    ErrorCode code = ForEachTile(records, tiles, option, terrain, filtering, filterTile);
    if (code != ErrorCode::Success) return code;
    if (option.refineGround) code = Refine(records, tiles, option, terrain, progress);
    if (code != ErrorCode::Success || !option_.collectTerrain) return code;
    terrainPoints_ = Joined(terrain);
    // The classes are already in the records by now, even if this fails.
    return terrainPoints_.size() < fewestTerrainPoints ? ErrorCode::Failed : ErrorCode::Success;
}

ErrorCode RunLinearPredictGroundFilter(PCDataBase& data, const GroundFilterOption& option,
                                       std::vector<int>& nonGroundIndices, Progress& progress)
{
    // The filter is a temporary, and its terrain points go with it. What remains are the classes
    // in the records, which the loop below reads.
    const ErrorCode code = LinearPredictGroundFilter(option).Filter(data, progress);
    if (code != ErrorCode::Success) return code;
    const std::span<const PCPoint> records = RecordsOf(data);
    for (std::size_t i = 0; i < records.size(); ++i) {
        if (records[i].classCode == nonGroundClass) nonGroundIndices.push_back(static_cast<int>(i));
    }
    return ErrorCode::Success;
}

ErrorCode SelectObjectPoints(PCDataBase& data, const GroundFilterOption& option, bool filterGround,
                             std::vector<int>& indices, Progress& progress)
{
    if (filterGround) return RunLinearPredictGroundFilter(data, option, indices, progress);
    // Classes play no part here, so points marked as ground earlier are included too.
    for (std::size_t i = 0; i < data.size(); ++i)
        indices.push_back(static_cast<int>(i));
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
