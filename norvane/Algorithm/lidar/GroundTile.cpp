#include "norvane/Algorithm/lidar/GroundTile.h"

#include <algorithm>
#include <cmath>
#include <compare>
#include <limits>

#include "norvane/Algorithm/lidar/PlanCells.h"
#include "norvane/Algorithm/lidar/TerrainSurface.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

using Indices = std::span<const std::uint32_t>;

/// How far above the surface of its cell a point is still ground.
constexpr double groundThickness = 0.3;

void MarkAsObject(PCPoint& point, double heightAboveGround)
{
    point.classCode = nonGroundClass;
    point.heightAboveGround = static_cast<float>(heightAboveGround);
}

/// Marks the points far above or below those around them as objects, and answers all others.
ErrorCode RemoveHeightOutliers(std::span<PCPoint> records, Indices points, std::vector<std::uint32_t>& kept,
                               Progress& progress)
{
    constexpr std::size_t neighbourCount = 30;
    constexpr double lowest = -20.0, highest = 10.0;
    const std::vector<RyGePoint3d> plan = PlanPositions(records, points);
    KNNProducer index(&plan);
    index.SetK(neighbourCount);

    std::vector<bool> isKept(points.size());
    std::vector<std::size_t> neighbours;
    ProgressTicker ticker(progress, points.size());
    std::size_t done = 0;
    for (const std::size_t i : index.spatialOrder()) {
        if (ticker.tick(done++)) return ErrorCode::Cancelled;
        index.ProduceKNN(i, neighbours, false);
        double sum = 0.0;
        for (const std::size_t j : neighbours)
            sum += records[points[j]].position.z;
        PCPoint& point = records[points[i]];
        const double height = point.position.z - sum / static_cast<double>(neighbours.size());
        isKept[i] = lowest < height && height < highest;
        if (!isKept[i]) MarkAsObject(point, height);
    }
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (isKept[i]) kept.push_back(points[i]);
    }
    return ErrorCode::Success;
}

void TakeAllForGround(std::span<PCPoint> records, const PlanCells& cells,
                      std::vector<RyGePoint3d>& terrainPoints)
{
    for (const PlanCells::Cell& cell : cells.cells()) {
        double lowest = std::numeric_limits<double>::infinity();
        for (const std::uint32_t i : cell.points) {
            records[i].classCode = groundClass;
            lowest = std::min(lowest, records[i].position.z);
        }
        terrainPoints.push_back(cells.corner(cell.row, cell.column, lowest));
    }
}

/// Finds the surface of the ground under the cells of a tile, level by level: what was found for large blocks
/// of cells tells which points of the smaller ones may be ground.
class SurfaceSearch {
public:
    SurfaceSearch(std::span<PCPoint> records, const PlanCells& cells)
        : records_(records),
          cells_(cells),
          surface_(cells.cells().size(), std::numeric_limits<double>::infinity())
    {
    }

    /// Finds the surface for blocks of `blockSide` x `blockSide` cells.
    ErrorCode refine(double blockSide, const TerrainSurfaceOption& option, Progress& progress)
    {
        constexpr std::size_t tooFewSeeds = 4;
        selectSeeds(blockSide);
        isInterpolated_ = seeds_.size() > tooFewSeeds;
        if (isInterpolated_) {
            const ErrorCode code = RobustInterpolate(nodes_, seeds_, option, progress);
            if (code != ErrorCode::Success) return code;
        }
        for (std::size_t i = 0; i < surface_.size(); ++i)
            surface_[i] = nodes_[nodeOfCell_[i]].z;
        return ErrorCode::Success;
    }

    void classifyPoints() const
    {
        for (std::size_t i = 0; i < surface_.size(); ++i) {
            for (const std::uint32_t j : cells_.cells()[i].points) {
                PCPoint& point = records_[j];
                const double height = point.position.z - surface_[i];
                point.classCode =
                    point.position.z < surface_[i] + groundThickness ? groundClass : nonGroundClass;
                point.heightAboveGround = static_cast<float>(height);
            }
        }
    }

    /// Appends the places of the last level. Without `all`, those over which only objects were seen are left
    /// out.
    void appendTerrain(bool all, std::vector<RyGePoint3d>& terrainPoints) const
    {
        for (std::size_t i = 0; i < nodes_.size(); ++i) {
            if (all || !isInterpolated_ || hasSeed_[i]) terrainPoints.push_back(nodes_[i]);
        }
    }

private:
    struct BlockCell {
        double row, column;
        std::size_t cell;

        bool isInBlockOf(const BlockCell& other) const { return row == other.row && column == other.column; }
        friend auto operator<=>(const BlockCell&, const BlockCell&) = default;
    };

    void selectSeeds(double blockSide)
    {
        nodes_.clear();
        seeds_.clear();
        hasSeed_.clear();
        nodeOfCell_.resize(surface_.size());
        std::vector<BlockCell> cells;
        for (std::size_t i = 0; i < surface_.size(); ++i) {
            const PlanCells::Cell& cell = cells_.cells()[i];
            cells.push_back({std::floor(cell.row / blockSide), std::floor(cell.column / blockSide), i});
        }
        std::sort(cells.begin(), cells.end());
        for (auto first = cells.begin(), last = first; first != cells.end(); first = last) {
            last =
                std::find_if(first, cells.end(), [&](const BlockCell& c) { return !c.isInBlockOf(*first); });
            addBlock({first, last}, blockSide);
        }
    }

    /// Makes a node of the block, and a seed of its lowest point unless that lies far above the surface found
    /// before. Points up there are marked at once: their heights remain if the tile is given up later.
    void addBlock(std::span<const BlockCell> cells, double blockSide)
    {
        const double formerHeight = surface_[cells.front().cell];
        const double highestSeed = formerHeight + 2.0 * blockSide * groundThickness;
        const PCPoint* seed = nullptr;
        for (const BlockCell& cell : cells) {
            nodeOfCell_[cell.cell] = nodes_.size();
            for (const std::uint32_t i : cells_.cells()[cell.cell].points) {
                PCPoint& point = records_[i];
                const double z = point.position.z;
                if (z > highestSeed) {
                    MarkAsObject(point, z - formerHeight);
                } else if (seed == nullptr || z < seed->position.z) {
                    seed = &point;
                }
            }
        }
        hasSeed_.push_back(seed != nullptr);
        if (seed != nullptr) seeds_.push_back(ToRyGePoint3d(seed->position));
        const BlockCell& block = cells.front();
        nodes_.push_back(std::isinf(formerHeight)
                             ? seeds_.back()
                             : cells_.corner(block.row * blockSide, block.column * blockSide, formerHeight));
    }

    std::span<PCPoint> records_;
    const PlanCells& cells_;
    /// Height of the ground under each cell; infinite before the first level.
    std::vector<double> surface_;

    // Of the current level.
    std::vector<RyGePoint3d> nodes_, seeds_;
    std::vector<bool> hasSeed_;
    std::vector<std::size_t> nodeOfCell_;
    bool isInterpolated_ = false;
};

}  // namespace

int CountLevels(double tileSize, double cellSize)
{
    constexpr int usual = 3, most = 4;
    const double cells = std::ceil(tileSize / cellSize);
    const auto blocks = [&](int levels) { return std::ceil(cells / std::exp2(levels - 1)); };
    int levels = usual;
    while (levels > 0 && blocks(levels) < 3.0)
        --levels;
    while (levels < most && blocks(levels) >= 8.0)
        ++levels;
    return levels;
}

ErrorCode FilterTile(std::span<PCPoint> records, std::span<const std::uint32_t> points,
                     const GroundFilterOption& option, std::vector<RyGePoint3d>& terrainPoints,
                     Progress& progress)
{
    constexpr std::size_t fewestWithOutliers = 1000;
    const ProgressTicker completion(progress, 1);
    std::vector<std::uint32_t> kept;
    if (option.removeOutliers && points.size() >= fewestWithOutliers) {
        Progress removal;
        progress.createSubProgress(0.6, removal);
        const ErrorCode code = RemoveHeightOutliers(records, points, kept, removal);
        if (code != ErrorCode::Success) return code;
        points = kept;
    }

    const PlanCells cells(records, points, option.cellSize);
    if (!option.hierarchicalFiltering) {
        TakeAllForGround(records, cells, terrainPoints);
        return ErrorCode::Success;
    }
    SurfaceSearch search(records, cells);
    for (int level = CountLevels(option.tileSize, option.cellSize) - 1; level >= 0; --level) {
        const ErrorCode code =
            search.refine(std::exp2(level), {option.cellSize, option.predictResiduals}, progress);
        if (code == ErrorCode::Cancelled) return code;
        if (code != ErrorCode::Success) {
            for (const std::uint32_t i : points)
                records[i].classCode = nonGroundClass;
            return ErrorCode::Success;
        }
    }
    search.classifyPoints();
    search.appendTerrain(option.keepAllTerrainNodes, terrainPoints);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
