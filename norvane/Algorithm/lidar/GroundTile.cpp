#include "norvane/Algorithm/lidar/GroundTile.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

#include "norvane/Algorithm/lidar/PlanCells.h"
#include "norvane/Algorithm/lidar/TerrainSurface.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

using Indices = std::span<const std::uint32_t>;

/// How far above its surface a point is still ground.
constexpr double groundThickness = 0.3;
/// In metres: on slopes, heights are off by what the ground rises over this distance.
constexpr double placeError = 1.0;

/// Marks the points far above those around them as objects, and answers all others, and which of these are on
/// walls.
ErrorCode RemoveHighPoints(std::span<PCPoint> records, Indices points, std::vector<std::uint32_t>& kept,
                           std::vector<std::uint32_t>& walls, Progress& progress)
{
    constexpr std::size_t neighbourCount = 30;
    constexpr double highest = 10.0;
    const std::vector<RyGePoint3d> plan = PlanPositions(records, points);
    KNNProducer index(&plan);
    index.SetK(neighbourCount);

    std::vector<bool> isKept(points.size()), isOnWall(points.size());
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
        isKept[i] = height < highest;
        isOnWall[i] = std::ranges::any_of(neighbours, [&](std::size_t j) {
            return IsWallBetween(records[points[j]].position, point.position);
        });
        if (!isKept[i]) MarkAsObject(point, height);
    }
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (isKept[i]) kept.push_back(points[i]);
        if (isOnWall[i]) walls.push_back(points[i]);
    }
    return ErrorCode::Success;
}

void TakeAllForGround(std::span<PCPoint> records, const FilledCells& cells,
                      std::vector<RyGePoint3d>& terrainPoints)
{
    for (const FilledCells::Cell& cell : cells.cells()) {
        double lowest = std::numeric_limits<double>::infinity();
        for (const std::uint32_t i : cell.points) {
            records[i].classCode = groundClass;
            lowest = std::min(lowest, records[i].position.z);
        }
        terrainPoints.push_back(cells.corner(cell.row, cell.column, lowest));
    }
}

/// The surface of the ground over a square block of cells, told by its heights at the corners.
struct Patch {
    double side = 0.0;
    /// Row by row.
    std::array<RyGePoint3d, 4> corners;

    template <class Point>
    double heightAt(const Point& p) const
    {
        const double alongX = std::clamp((p.x - corners[0].x) / side, 0.0, 1.0);
        const double alongY = std::clamp((p.y - corners[0].y) / side, 0.0, 1.0);
        return std::lerp(std::lerp(corners[0].z, corners[1].z, alongX),
                         std::lerp(corners[2].z, corners[3].z, alongX), alongY);
    }
    /// The rise a metre, from the diagonals.
    double slope() const
    {
        const double rising = corners[3].z - corners[0].z, falling = corners[2].z - corners[1].z;
        return std::hypot(rising, falling) / (std::numbers::sqrt2 * side);
    }
};

/// Finds the surface of the ground under the cells of a tile, level by level: what was found for large blocks
/// of cells tells which points of the smaller ones may be ground.
class SurfaceSearch {
public:
    SurfaceSearch(std::span<PCPoint> records, const FilledCells& cells)
        : records_(records), cells_(cells), patchOfCell_(cells.cells().size())
    {
    }

    /// Finds the surface for blocks of `blockSide` x `blockSide` cells.
    ErrorCode refine(double blockSide, const GroundFilterOption& option, Progress& progress)
    {
        // Later levels are more lenient, to find the rises that the outline cut off. A plane can't follow
        // these: it would only tilt.
        const bool isLenient = !patches_.empty() && option.predictResiduals;
        const double seedTolerance = (isLenient ? 2.0 : 1.0) * groundThickness;
        const double highestSeed = (isLenient ? 3.0 : 2.0) * blockSide * groundThickness;
        selectSeeds(blockSide, [=](PCPoint& point, const Patch* former) {
            const double height =
                former == nullptr ? 0.0 : point.position.z - former->heightAt(point.position);
            // At once: this remains if the tile is given up later.
            if (height > highestSeed) MarkAsObject(point, height);
            return height <= highestSeed;
        });
        isInterpolated_ = seeds_.size() > tooFewSeeds;
        if (!isInterpolated_) return ErrorCode::Success;
        return moveCornersToGround({option.cellSize, option.predictResiduals, seedTolerance}, progress);
    }

    /// Lays the surface through the points that are ground already. False when they are too few or too steep.
    bool followGround(const GroundFilterOption& option, Progress& progress)
    {
        selectSeeds(1.0, [](const PCPoint& point, const Patch*) { return point.classCode == groundClass; });
        isInterpolated_ = seeds_.size() > tooFewSeeds;
        TerrainSurfaceOption surface{option.cellSize, option.predictResiduals};
        surface.areSeedsGround = true;
        return isInterpolated_ && moveCornersToGround(surface, progress) == ErrorCode::Success;
    }

    void classifyPoints() const
    {
        forEachHeight([](PCPoint& point, double height, double) {
            point.classCode = height < groundThickness ? groundClass : nonGroundClass;
            point.heightAboveGround = static_cast<float>(height);
        });
    }

    /// What was ground before stays ground, and keeps its height where the surface is too smooth for it.
    void correctHeights() const
    {
        forEachHeight([](PCPoint& point, double height, double slope) {
            const bool wasGround = point.classCode == groundClass;
            if (height < groundThickness + placeError * slope) point.classCode = groundClass;
            if (!wasGround || std::abs(height) < std::abs(point.heightAboveGround))
                point.heightAboveGround = static_cast<float>(height);
        });
    }

    /// Appends the first corner of each patch of the last level. Without `all`, those over which only objects
    /// were seen are left out.
    void appendTerrain(bool all, std::vector<RyGePoint3d>& terrainPoints) const
    {
        for (std::size_t i = 0; i < patches_.size(); ++i) {
            if (all || !isInterpolated_ || hasSeed_[i]) terrainPoints.push_back(patches_[i].corners.front());
        }
    }

private:
    static constexpr std::size_t tooFewSeeds = 4;

    /// Calls `visit`(point, height above the surface, slope of the surface) for every point.
    template <class Visit>
    void forEachHeight(const Visit& visit) const
    {
        for (std::size_t i = 0; i < patchOfCell_.size(); ++i) {
            const Patch& ground = patches_[patchOfCell_[i]];
            const double slope = ground.slope();
            for (const std::uint32_t j : cells_.cells()[i].points) {
                PCPoint& point = records_[j];
                visit(point, point.position.z - ground.heightAt(point.position), slope);
            }
        }
    }

    /// Groups the cells to blocks. Each gets a patch, and a seed: the lowest of the points for which
    /// `mayBeSeed`(point, patch found before) is true.
    template <class MayBeSeed>
    void selectSeeds(double blockSide, const MayBeSeed& mayBeSeed)
    {
        const std::vector<Patch> formerPatches = std::exchange(patches_, {});
        seeds_.clear();
        hasSeed_.clear();
        cornerPlaces_.clear();
        std::vector<FilledCells::Place> places;
        for (std::uint32_t i = 0; i < patchOfCell_.size(); ++i) {
            const FilledCells::Cell& cell = cells_.cells()[i];
            places.push_back({std::floor(cell.row / blockSide), std::floor(cell.column / blockSide), i});
        }
        const FilledCells blocks(std::move(places));
        for (const FilledCells::Cell& block : blocks.cells()) {
            const Patch* former =
                formerPatches.empty() ? nullptr : &formerPatches[patchOfCell_[block.points.front()]];
            const PCPoint* seed = findSeed(block.points, former, mayBeSeed);
            hasSeed_.push_back(seed != nullptr);
            if (seed != nullptr) seeds_.push_back(ToRyGePoint3d(seed->position));
            for (const std::uint32_t cell : block.points)
                patchOfCell_[cell] = patches_.size();
            addPatch(block, blockSide, former);
        }
    }

    /// Null when no point of the cells may be a seed.
    template <class MayBeSeed>
    const PCPoint* findSeed(Indices cells, const Patch* former, const MayBeSeed& mayBeSeed) const
    {
        const PCPoint* seed = nullptr;
        for (const std::uint32_t cell : cells) {
            for (const std::uint32_t i : cells_.cells()[cell].points) {
                PCPoint& point = records_[i];
                if (!mayBeSeed(point, former)) continue;
                if (seed == nullptr || IsLower(point.position, seed->position)) seed = &point;
            }
        }
        return seed;
    }

    /// Adds a patch at the height found before, or at that of the last seed.
    void addPatch(const FilledCells::Cell& block, double blockSide, const Patch* former)
    {
        const double height = seeds_.empty() ? 0.0 : seeds_.back().z;
        Patch patch{blockSide * cells_.side(), {}};
        for (std::uint32_t i = 0; i < patch.corners.size(); ++i) {
            const double row = block.row + i / 2, column = block.column + i % 2;
            RyGePoint3d& corner = patch.corners[i];
            corner = cells_.corner(row * blockSide, column * blockSide, 0.0);
            corner.z = former == nullptr ? height : former->heightAt(corner);
            cornerPlaces_.push_back({row, column, static_cast<std::uint32_t>(4 * patches_.size() + i)});
        }
        patches_.push_back(patch);
    }

    /// Neighbouring patches share their corners, so that the surface has no steps.
    ErrorCode moveCornersToGround(const TerrainSurfaceOption& option, Progress& progress)
    {
        const auto corner = [&](std::uint32_t i) -> RyGePoint3d& { return patches_[i / 4].corners[i % 4]; };
        const FilledCells shared(std::move(cornerPlaces_));
        std::vector<RyGePoint3d> nodes;
        for (const FilledCells::Cell& place : shared.cells())
            nodes.push_back(corner(place.points.front()));
        const ErrorCode code = RobustInterpolate(nodes, seeds_, option, progress);
        for (std::size_t i = 0; i < nodes.size(); ++i) {
            for (const std::uint32_t j : shared.cells()[i].points)
                corner(j).z = nodes[i].z;
        }
        return code;
    }

    std::span<PCPoint> records_;
    const FilledCells& cells_;
    std::vector<std::size_t> patchOfCell_;

    // Of the current level.
    std::vector<Patch> patches_;
    /// Each with the number of the patch times 4, plus that of the corner.
    std::vector<FilledCells::Place> cornerPlaces_;
    std::vector<RyGePoint3d> seeds_;
    std::vector<bool> hasSeed_;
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
    std::vector<std::uint32_t> kept, walls;
    if (option.removeOutliers && points.size() >= fewestWithOutliers) {
        Progress removal(progress, 0.6);
        const ErrorCode code = RemoveHighPoints(records, points, kept, walls, removal);
        if (code != ErrorCode::Success) return code;
        points = kept;
    }

    const FilledCells cells = LayPlanCells(records, points, option.cellSize);
    if (!option.hierarchicalFiltering) {
        TakeAllForGround(records, cells, terrainPoints);
        return ErrorCode::Success;
    }
    SurfaceSearch search(records, cells);
    for (int level = CountLevels(option.tileSize, option.cellSize) - 1; level >= 0; --level) {
        const ErrorCode code = search.refine(std::exp2(level), option, progress);
        if (code == ErrorCode::Cancelled) return code;
        if (code != ErrorCode::Success) {
            for (const std::uint32_t i : points)
                records[i].classCode = nonGroundClass;
            return ErrorCode::Success;
        }
    }
    search.classifyPoints();
    for (const std::uint32_t i : walls)
        records[i].classCode = nonGroundClass;
    search.appendTerrain(option.keepAllTerrainNodes, terrainPoints);
    return ErrorCode::Success;
}

ErrorCode FollowGround(std::span<PCPoint> records, std::span<const std::uint32_t> points,
                       const GroundFilterOption& option, std::vector<RyGePoint3d>& terrainPoints,
                       Progress& progress)
{
    const ProgressTicker completion(progress, 1);
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    const FilledCells cells = LayPlanCells(records, points, option.cellSize);
    SurfaceSearch search(records, cells);
    if (!search.followGround(option, progress)) return ErrorCode::Success;
    search.correctHeights();
    terrainPoints.clear();
    search.appendTerrain(option.keepAllTerrainNodes, terrainPoints);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
