/*
 * Finds the heights of floors and ceilings from a histogram of occupied grid cells. The cloud is
 * turned upright, rid of what was seen through windows and sorted into a grid. Cells with points
 * are then counted layer by layer, layers that stand out become candidates, and the points in each
 * of them give its height. The result is written at the very end, so a failed or cancelled request
 * leaves it as it was.
 */
#include "norvane/Algorithm/building/StoreyLevels.h"

#include <algorithm>
#include <optional>

#include "norvane/Algorithm/building/HistogramPeaks.h"
#include "norvane/Algorithm/building/LevelledCloud.h"
#include "norvane/Algorithm/building/Views.h"
#include "norvane/api/Buildings.h"
#include "norvane/core/numeric/Quantile.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace detail {

Occupancy OccupancyOf(PCXYZSpace& grid)
{
    Occupancy occupancy;
    occupancy.cellsInLayer.resize(grid.GetSizeZ());
    for (int i = 0; i < grid.GetSizeX(); ++i) {
        for (int j = 0; j < grid.GetSizeY(); ++j) {
            bool isOccupied = false;
            for (int k = 0; k < grid.GetSizeZ(); ++k) {
                if (grid.GetGrid(i, j, k)->IsEmpty()) continue;
                ++occupancy.cellsInLayer[k];
                isOccupied = true;
            }
            // Adds 0 or 1, so a column with points in several layers counts once.
            occupancy.footprint += isOccupied;
        }
    }
    return occupancy;
}

ErrorCode FindLevelLayers(const Occupancy& occupancy, double peakRatio, double footprintFraction,
                          std::vector<int>& layers)
{
    constexpr float minSigma = 10.0F;
    constexpr double leastShareOfFullest = 0.1;
    const std::vector<int>& counts = occupancy.cellsInLayer;
    // Walls and furniture fill a good part of every layer. What lies level must cover the fraction by itself.
    const double least = MedianOf(counts) + occupancy.footprint * footprintFraction;
    // With a median of 200 cells, a footprint of 1,000 and a fraction of 0.3, `least` is 500.
    const std::vector<std::size_t> peaks =
        FindHistogramPeaks(counts, least, minSigma, static_cast<float>(peakRatio));
    // Has to come before the maximum below, which needs at least one layer. `layers` keeps its old
    // content here.
    if (peaks.empty()) return ErrorCode::Failed;
    const double leastOfFullest = leastShareOfFullest * std::ranges::max(counts);
    layers.clear();
    for (const std::size_t peak : peaks) {
        // Where the fullest layer has 6,000 cells, a peak of 550 is dropped although it reached a
        // `least` of 500.
        if (counts[peak] > leastOfFullest) layers.push_back(static_cast<int>(peak));
    }
    return ErrorCode::Success;
}

}  // namespace detail

namespace {

/// The height in the middle of the `window` in which the points of a layer are densest.
std::optional<double> EstimateLevelHeight(const LevelledCloud& cloud, PCXYZSpace& grid, int layer,
                                          double window)
{
    std::vector<double> heights;
    for (int i = 0; i < grid.GetSizeX(); ++i) {
        for (int j = 0; j < grid.GetSizeY(); ++j) {
            for (const int point : grid.GetGrid(i, j, layer)->GetPtIndices())
                heights.push_back(cloud.heightOf(point));
        }
    }
    const std::optional<double> top = DensestWindowValue(heights, window);
    // Without a dense window the layer yields no height, and `FindLevels` passes over it.
    if (!top) return {};
    // The window may reach up along walls and furniture. Most of its points lie on the floor.
    std::erase_if(heights, [&](double height) { return height > *top || height < *top - window; });
    // With a window of 0.02 and a top of 1.00, this is the median of the heights from 0.98 to
    // 1.00, both ends included.
    return MedianOf(std::move(heights));
}

/// The points in the middle of the building at the height of each level.
ErrorCode FindLevels(const LevelledCloud& cloud, PCXYZSpace& grid, double spacing,
                     const LevelExtractOption& option, std::vector<Point3d>& levels, Progress& progress)
{
    std::vector<int> layers;
    const ErrorCode code =
        FindLevelLayers(OccupancyOf(grid), option.levelPeakThreshold, option.levelCountRatio, layers);
    if (code != ErrorCode::Success) return code;

    const BBox box = grid.GetBoundingBox();
    const RyGePoint3d centre = box.minimum + 0.5 * box.sides();
    ProgressTicker ticker(progress, layers.size());
    for (std::size_t i = 0; i < layers.size(); ++i) {
        if (ticker.tick(i)) return ErrorCode::Cancelled;
        // The centre and the height are coordinates in the turned frame. Lifting the plan position
        // and adding the height along `w` brings the point back to the cloud's own axes.
        if (const auto height = EstimateLevelHeight(cloud, grid, layers[i], spacing))
            levels.push_back(ToPoint3d(cloud.frame.lift({centre.x, centre.y}) + *height * cloud.frame.w));
    }
    // The ticker looks before each layer, so a cancellation during the last one shows only here.
    return progress.isCancelled() ? ErrorCode::Cancelled : ErrorCode::Success;
}

ErrorCode ExtractLevelLocationWorker(PCDataBase& data, double spacing, const LevelExtractOption& option,
                                     LevelExtractResult& result, Progress& progress)
{
    constexpr double cellSizeInSpacings = 5.0;
    LevelledCloud cloud;
    Progress stage(progress, 0.3);
    ErrorCode code = RotateCloudToUp(data, ToRyGeVector3d(option.upDirection), cloud, stage);
    if (code != ErrorCode::Success) return code;
    // Must come before the grid is built: it may replace the points and shrink the box, while the
    // grid hands out point indices and its box gives the centre and the extents.
    LeaveOutViews(cloud, data, spacing);
    PCXYZSpace grid;
    cloud.buildGrid(spacing, cellSizeInSpacings, grid);
    // Turning the cloud took 0.3 of the progress; leaving out views and building the grid fill it
    // up to half. The search for levels gets the rest.
    progress.setProgress(0.5);

    std::vector<Point3d> levels;
    progress.createSubProgress(0.5, stage);
    code = FindLevels(cloud, grid, spacing, option, levels, stage);
    if (code != ErrorCode::Success) return code;

    result.levelPoints = std::move(levels);
    result.xAxis = ToVector3d(cloud.frame.u);
    result.yAxis = ToVector3d(cloud.frame.v);
    // Measured along `xAxis` and `yAxis`, since the grid lies in the turned frame.
    result.extentX = grid.GetBoundingBox().sides().x;
    result.extentY = grid.GetBoundingBox().sides().y;
    result.secondaryPoints.clear();
    cloud.frame.writeTransform(result.toWorld);
    return ErrorCode::Success;
}

}  // namespace

ErrorCode ExtractLevelLocation(PCDataHandle& handle, const LevelExtractOption& option,
                               LevelExtractResult& result, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Extracting Elevation Information");
    PCDataBase* data = GetPCData(handle);
    const double spacing = SpacingInBuilding(data);
    // Refuses NaN too, as the cell size and the height window are both multiples of the spacing.
    if (!(spacing > 0.0)) return ErrorCode::Failed;
    return ExtractLevelLocationWorker(*data, spacing, option, result, frame.progress());
}

}  // namespace Norvane::Ko
