#include "norvane/Algorithm/lidar/LinearPredictGroundFilter.h"

#include <cstdint>
#include <span>

#include "norvane/Algorithm/lidar/GroundRefinement.h"
#include "norvane/Algorithm/lidar/GroundTile.h"
#include "norvane/Algorithm/lidar/PlanCells.h"
#include "norvane/Algorithm/lidar/StraysBelow.h"
#include "norvane/core/data/PointRecords.h"
#include "norvane/core/numeric/IsSize.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

ErrorCode FilterTiles(std::span<PCPoint> records, const FilledCells& tiles, const GroundFilterOption& option,
                      std::vector<RyGePoint3d>& terrainPoints, Progress& progress)
{
    const double pointCount = static_cast<double>(tiles.points().size());
    for (const FilledCells::Cell& tile : tiles.cells()) {
        Progress part(progress, static_cast<double>(tile.points.size()) / pointCount);
        if (part.isCancelled()) return ErrorCode::Cancelled;
        const ErrorCode code = FilterTile(records, tile.points, option, terrainPoints, part);
        if (code != ErrorCode::Success) return code;
    }
    return ErrorCode::Success;
}

/// Marks the strays below as objects, and answers all others.
std::vector<std::uint32_t> TakeOutStrays(std::span<PCPoint> records, const Progress& progress)
{
    const std::vector<StrayBelow> strays = FindStraysBelow(records, progress);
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
    if (option_.hierarchicalFiltering && CountLevels(option_.tileSize, option_.cellSize) == 0)
        return ErrorCode::Failed;
    if (progress.isCancelled()) return ErrorCode::Cancelled;

    const std::span<PCPoint> records = RecordsOf(data);
    const std::vector<std::uint32_t> points =
        leavesOutStrays_ ? TakeOutStrays(records, progress) : PointsWithout({}, records.size());
    const FilledCells tiles = LayPlanCells(records, points, option_.tileSize);
    if (tiles.cells().empty()) return ErrorCode::Failed;

    Progress filtering(progress, option_.refineGround ? 0.7 : 1.0);
    ErrorCode code = FilterTiles(records, tiles, option_, terrainPoints_, filtering);
    if (!option_.collectTerrain) terrainPoints_.clear();
    if (code != ErrorCode::Success) return code;
    if (option_.collectTerrain && terrainPoints_.size() < fewestTerrainPoints) return ErrorCode::Failed;
    if (!option_.refineGround) return ErrorCode::Success;

    Progress smoothing, growth;
    progress.createSubProgress(0.1, smoothing);
    code = SmoothTerrainPoints(terrainPoints_, option_.cellSize, smoothing);
    if (code != ErrorCode::Success) return code;
    progress.createSubProgress(0.2, growth);
    return GrowGround(records, tiles.points(), growth);
}

ErrorCode RunLinearPredictGroundFilter(PCDataBase& data, const GroundFilterOption& option,
                                       std::vector<int>& nonGroundIndices, Progress& progress)
{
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
    for (std::size_t i = 0; i < data.size(); ++i)
        indices.push_back(static_cast<int>(i));
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
