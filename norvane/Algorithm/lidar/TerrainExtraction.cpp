/*
 * Runs the extraction of terrain in order: read the scan, filter its points, then answer either
 * their indices or one point for each grid square that holds terrain. An error from any step ends
 * it at once.
 */
#include "norvane/Algorithm/lidar/TerrainFilter.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

ErrorCode ExtractTerrainPoints(PCDataHandle& handle, const TerrainExtractOption& option,
                               TerrainExtractResult& result, IProgressCallback* callback)
{
    constexpr std::size_t fewestGridPoints = 3;
    RequestFrame frame(callback, "Extracting Terrain Points");
    TerrainScan scan;
    ErrorCode code = ReadTerrainScan(handle, option, scan, frame.progress());
    if (code != ErrorCode::Success) return code;

    std::vector<int> terrain;
    code = FilterTerrainPoints(scan, terrain, frame.progress());
    if (code != ErrorCode::Success) return code;
    if (!option.gridOutput) {
        result.terrainIndices = std::move(terrain);
        return ErrorCode::Success;
    }
    std::vector<Point3d> gridPoints = ExtractTerrainGridPoints(scan, terrain, option.cellCentreXY);
    // Checked before the result is touched, so a caller finds its old grid points unchanged after
    // this failure.
    if (gridPoints.size() < fewestGridPoints) return ErrorCode::Failed;
    result.gridPoints = std::move(gridPoints);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
