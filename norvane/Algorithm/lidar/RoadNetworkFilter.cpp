/*
 * Finds roads as bright lines in an image of the ground. `Extraction` first classifies the points;
 * `RoughExtraction` then lays a grid over the scan, marks the cells with ground, traces lines
 * through them and looks for the sides of the road along each line. The second stage reads the
 * classes that the first one writes, so their order is fixed. An error or a cancellation in one
 * stage ends the whole search with its code.
 */
#include "norvane/Algorithm/lidar/RoadNetworkFilter.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "norvane/Algorithm/lidar/LineExtraction.h"
#include "norvane/Algorithm/lidar/LinearPredictGroundFilter.h"
#include "norvane/Algorithm/lidar/RoadSides.h"
#include "norvane/core/data/DataBounds.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/PointRecords.h"
#include "norvane/core/grids/BoxWithoutStrays.h"

using namespace Norvane::Ko;
using namespace Norvane::Ko::detail;

namespace {

/// Mean distance between neighbours, from samples; 0 for too few points.
double MeanDistance(std::span<const Point3d> points)
{
    constexpr std::size_t samples = 1000, neighbours = 10;
    if (points.size() < 2) return 0.0;
    return PCDataDefault(std::vector(points.begin(), points.end()))
        .getDensity(samples, std::min(points.size(), neighbours));
}

/// The mean distance within the quarters of the scan, one after the other. Points in another order than that
/// of the scanner are thinner there than all together, which then count.
double GetMeanDistance(std::span<const PCPoint> records)
{
    constexpr std::size_t quarters = 4;
    constexpr double muchThinner = 1.5;
    std::vector<Point3d> points;
    points.reserve(records.size());
    for (const PCPoint& record : records) {
        if (IsFinite(record.position)) points.push_back(record.position);
    }
    // The added 1 keeps the size above 0 and the parts to four at most: 10 points give parts of 3,
    // 3, 3 and 1.
    const std::size_t size = points.size() / quarters + 1;
    double sum = 0.0, counted = 0.0;
    for (std::size_t start = 0; start < points.size(); start += size) {
        const double distance =
            MeanDistance(std::span(points).subspan(start, std::min(size, points.size() - start)));
        sum += distance;
        // A part with a single point has distance 0 and must not pull the mean down.
        counted += distance > 0.0 ? 1.0 : 0.0;
    }
    const double all = MeanDistance(points);
    // With 0.10 for all points, a mean of 0.12 over the parts is taken, as it is below 0.15; with
    // 0.16 the 0.10 counts.
    return counted > 0.0 && sum / counted < muchThinner * all ? sum / counted : all;
}

/// Tells the ground from what stands on it, in small tiles: pavements and gardens may lie at other heights
/// than the road.
ErrorCode ApplyDTMHeightRule(PCDataBase& data, Progress& progress)
{
    GroundFilterOption option;
    option.method = GroundFilterMethod::LinearPrediction;
    option.tileSize = 5.0;
    option.cellSize = 0.5;
    option.removeOutliers = false;
    option.refineGround = false;
    option.predictResiduals = false;
    option.collectTerrain = false;
    // One stray point would take the ground from the whole tile above it.
    constexpr bool leavesOutStrays = true;
    return LinearPredictGroundFilter(option, leavesOutStrays).Filter(data, progress);
}

/// 255 in the cells with ground, else 0.
Raster<unsigned char> ImageOfGround(std::span<const PCPoint> points, const PlanGrid& grid)
{
    Raster<unsigned char> image(grid.rows(), grid.columns());
    for (const PCPoint& point : points) {
        const Point3d& p = point.position;
        // The grid needn't cover strays, so `contains` has to come first: the raster doesn't check
        // its indices. A single ground point is enough to fill a cell.
        if (point.classCode == groundClass && grid.contains(p)) image[grid.cellOf(p.x, p.y)] = 255;
    }
    return image;
}

}  // namespace

ErrorCode RoadNetworkFilter::Extraction(PCDataBase& data, Polylines& centerLines, Polylines& firstSideLines,
                                        Polylines& secondSideLines, Progress& progress)
{
    ProgressTicker ticker(progress, 1);
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    if (data.size() == 0) return ErrorCode::InvalidInput;

    Progress part(progress, 0.3);
    const ErrorCode code = ApplyDTMHeightRule(data, part);
    if (code != ErrorCode::Success) return code;
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    // The points have their classes by now, while the lists of lines stay as the caller passed
    // them.
    if (option_.skipRasterStage) return ErrorCode::Success;
    progress.createSubProgress(0.7, part);
    return RoughExtraction(data, centerLines, firstSideLines, secondSideLines, part);
}

ErrorCode RoadNetworkFilter::RoughExtraction(PCDataBase& data, Polylines& centerLines,
                                             Polylines& firstSideLines, Polylines& secondSideLines,
                                             Progress& progress)
{
    const BBox box = BoxWithoutStrays(data);
    if (box.isEmpty()) return ErrorCode::InvalidInput;
    const std::span<const PCPoint> points = RecordsOf(data);
    constexpr double smallestCell = 0.2;
    // The lower limit also covers a mean distance of 0, which comes from fewer than two finite
    // points.
    const PlanGrid grid(box, std::max(smallestCell, option_.cellSizeFactor * GetMeanDistance(points)));
    constexpr double largestSigma = 15.0;
    // From here on sigma counts cells, not lengths: 4.0 with cells of 0.2 would be 20 and is cut
    // to 15.
    const double sigma = std::min(option_.sigma / grid.cellSize(), largestSigma);

    Progress part(progress, 0.89);
    std::vector<RasterLine> lines;
    // The flag is set just when edges are sought: `GridWiseRoadEdgeDetection` reads the sides
    // stored with each line, `GridWiseCurbDetection` only its points.
    ErrorCode code = ExtractLines(ImageOfGround(points, grid), sigma, LINE_MODE::Bright, !option_.detectCurbs,
                                  lines, part);
    if (code != ErrorCode::Success) return code;
    // Counts the lines traced in the image, including those later dropped as too short or not a
    // band. The three values stay set even if the search for sides is cancelled.
    lineCount_ = static_cast<int>(lines.size());
    rasterRows_ = grid.rows();
    rasterColumns_ = grid.columns();

    progress.createSubProgress(0.11, part);
    const RoadLineOption option{option_.minLineLength, sigma};
    RoadLines found;
    if (option_.detectCurbs) {
        // A curb shows in the heights of points that needn't be classified as ground, so all go in
        // here; road edges are placed on ground points alone.
        const CellPoints cells(points, grid, CellPoints::Kind::All);
        code = GridWiseCurbDetection(cells, lines, option, found, part);
    } else {
        const CellPoints cells(points, grid, CellPoints::Kind::Ground);
        code = GridWiseRoadEdgeDetection(cells, lines, option, found, part);
    }
    // After a cancellation these hold one empty polyline for each line, so no half-followed road
    // gets out.
    centerLines = std::move(found.centres);
    firstSideLines = std::move(found.firstSides);
    secondSideLines = std::move(found.secondSides);
    return code;
}
