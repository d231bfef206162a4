#include "norvane/Algorithm/building/OutlineGridPoints.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <numbers>
#include <optional>
#include <span>

#include "norvane/Algorithm/PrimitiveShape/ArcRange.h"
#include "norvane/core/grids/PCXYSpace.h"
#include "norvane/core/grids/ThinnedPoints.h"
#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

/// The flags of cells. Those inside the building have none.
constexpr int outside = 1, boundary = 2, collected = 4;

struct Place {
    int i, j;
};

int FlagAt(PCXYSpace& grid, int i, int j)
{
    const PCIndexGrid* cell = grid.GetGrid(i, j);
    return cell == nullptr ? outside : cell->GetFlag();
}

/// Visits the cells at most `reach` columns and rows away.
template <class Visit>
void ForEachCellAround(PCXYSpace& grid, const Place& place, int reach, const Visit& visit)
{
    for (int j = place.j - reach; j <= place.j + reach; ++j) {
        for (int i = place.i - reach; i <= place.i + reach; ++i) {
            if (PCIndexGrid* cell = grid.GetGrid(i, j)) visit(Place{i, j}, *cell);
        }
    }
}

/// Flags the empty cells around the building, and as boundary those with points that touch one of them, be it
/// in a corner.
void FloodFillOutsideCells(PCXYSpace& grid)
{
    // The first cell belongs to the margin.
    std::vector<Place> open = {{0, 0}};
    grid.GetGrid(0, 0)->SetFlag(outside);
    while (!open.empty()) {
        const Place place = open.back();
        open.pop_back();
        ForEachCellAround(grid, place, 1, [&](const Place& next, PCIndexGrid& cell) {
            if (cell.GetFlag() != 0) return;
            cell.SetFlag(cell.IsEmpty() ? outside : boundary);
            if (cell.IsEmpty()) open.push_back(next);
        });
    }
}

/// Row by row.
std::vector<Place> BoundaryCells(PCXYSpace& grid)
{
    std::vector<Place> cells;
    for (int j = 0; j < grid.GetSizeY(); ++j) {
        for (int i = 0; i < grid.GetSizeX(); ++i) {
            if (FlagAt(grid, i, j) == boundary) cells.push_back({i, j});
        }
    }
    return cells;
}

/// Where the boundary goes on across a corner, the cells beside that corner belong to it, too.
void CloseDiagonalSteps(PCXYSpace& grid)
{
    for (const auto& [i, j] : BoundaryCells(grid)) {
        for (const auto& [di, dj] : {Place{-1, -1}, {-1, 1}, {1, 1}, {1, -1}}) {
            if (FlagAt(grid, i + di, j + dj) != boundary) continue;
            for (PCIndexGrid* beside : {grid.GetGrid(i + di, j), grid.GetGrid(i, j + dj)}) {
                if (!beside->IsEmpty()) beside->SetFlag(boundary);
            }
        }
    }
}

/// The points in and around the boundary cells. Of points that all but coincide only one is left.
class BoundaryRegion {
public:
    BoundaryRegion(const LevelledCloud& cloud, double spacing)
        : points_(cloud.data->getPoints()), thinning_(0.1 * spacing)
    {
    }

    ErrorCode collect(PCXYSpace& grid, const std::vector<Place>& cells, Progress& progress)
    {
        constexpr int reach = 2;
        ProgressTicker ticker(progress, 2 * cells.size());
        std::size_t done = 0;
        for (const Place& place : cells) {
            if (ticker.tick(done++)) return ErrorCode::Cancelled;
            append(*grid.GetGrid(place.i, place.j));
            ends_.push_back(region_.size());
        }
        for (const Place& place : cells) {
            if (ticker.tick(done++)) return ErrorCode::Cancelled;
            ForEachCellAround(grid, place, reach, [&](const Place&, PCIndexGrid& cell) {
                if (cell.GetFlag() != 0) return;
                append(cell);
                cell.SetFlag(collected);
            });
        }
        return ErrorCode::Success;
    }

    const std::vector<RyGePoint3d>& points() const { return region_; }
    /// The points of the nth boundary cell.
    std::span<const RyGePoint3d> pointsOfCell(std::size_t n) const
    {
        return std::span(region_).subspan(ends_[n], ends_[n + 1] - ends_[n]);
    }

private:
    void append(const PCIndexGrid& cell)
    {
        ThinnedPoints thinned(thinning_);
        for (const int i : cell.GetPtIndices())
            thinned.add({points_[i].x, points_[i].y});
        for (const RyGePoint2d& p : thinned.points())
            region_.push_back({p.x, p.y, 0.0});
    }

    const std::vector<Point3d>& points_;
    double thinning_;
    std::vector<RyGePoint3d> region_;
    std::vector<std::size_t> ends_ = {0};
};

/// Finds points on the edge of a region.
class EdgeSearch {
public:
    /// `radius` is how far the neighbours of a point reach.
    EdgeSearch(const std::vector<RyGePoint3d>& region, double radius)
        : region_(region), index_(&region), radius_(radius)
    {
    }

    /// The outermost of `points` on the edge; none when all lie within the region.
    std::optional<RyGePoint2d> findOutermost(std::span<const RyGePoint3d> points, const Place& outwards)
    {
        const auto heightOf = [&](const RyGePoint3d& p) { return outwards.i * p.x + outwards.j * p.y; };
        sorted_.assign(points.begin(), points.end());
        std::ranges::stable_sort(sorted_, std::greater(), heightOf);
        const auto found = std::ranges::find_if(sorted_, [&](const RyGePoint3d& p) {
            return isOnEdge({p.x, p.y});
        });
        if (found == sorted_.end()) return std::nullopt;
        return RyGePoint2d{found->x, found->y};
    }

private:
    /// Whether the neighbours of `p` leave one side open.
    bool isOnEdge(const RyGePoint2d& p)
    {
        constexpr std::size_t mostNeighbours = 500;
        constexpr double narrowestGap = 0.388 * std::numbers::pi, fullTurn = 2.0 * std::numbers::pi;
        index_.findNearest({p.x, p.y, 0.0}, mostNeighbours + 1, neighbours_);
        around_.clear();
        for (const Neighbour& neighbour : neighbours_) {
            if (neighbour.squaredDistance > radius_ * radius_) break;
            around_.push_back({region_[neighbour.index].x, region_[neighbour.index].y});
        }
        const std::optional<ArcRange> covered = EstimateArcAngleRange(around_, p, radius_, false);
        if (!covered) return false;
        const double angle = covered->end - covered->start;
        return fullTurn - (angle < 0.0 ? angle + fullTurn : angle) > narrowestGap;
    }

    const std::vector<RyGePoint3d>& region_;
    KNNProducer index_;
    double radius_;
    std::vector<RyGePoint3d> sorted_;
    std::vector<Neighbour> neighbours_;
    std::vector<RyGePoint2d> around_;
};

/// The points of one cell nearest to those of its sides that face the outside.
std::vector<RyGePoint2d> OutermostPoints(PCXYSpace& grid, const Place& cell,
                                         std::span<const RyGePoint3d> points, EdgeSearch& edge)
{
    constexpr double samePlace = 1e-6;
    std::vector<RyGePoint2d> outermost;
    for (const Place& outwards : {Place{-1, 0}, {0, 1}, {1, 0}, {0, -1}}) {
        if (FlagAt(grid, cell.i + outwards.i, cell.j + outwards.j) != outside) continue;
        const std::optional<RyGePoint2d> found = edge.findOutermost(points, outwards);
        if (!found) break;
        const auto isFound = [&](const RyGePoint2d& p) { return p.distanceTo(*found) <= samePlace; };
        if (std::ranges::none_of(outermost, isFound)) outermost.push_back(*found);
    }
    return outermost;
}

}  // namespace

ErrorCode BuildingOutlineGridPoints(const LevelledCloud& cloud, double spacing, double cellSize,
                                    std::vector<RyGePoint2d>& outline, Progress& progress)
{
    constexpr double mostCells = 2e7, neighbourhood = 1.5;  // cells
    const RyGeVector3d sides = cloud.box.sides();
    if (!((sides.x / cellSize + 3.0) * (sides.y / cellSize + 3.0) <= mostCells)) return ErrorCode::Failed;
    PCXYSpace grid;
    cloud.buildGrid(cellSize, grid);
    FloodFillOutsideCells(grid);
    CloseDiagonalSteps(grid);

    const std::vector<Place> cells = BoundaryCells(grid);
    BoundaryRegion region(cloud, spacing);
    Progress stage;
    progress.createSubProgress(0.5, stage);
    if (region.collect(grid, cells, stage) != ErrorCode::Success) return ErrorCode::Cancelled;

    progress.createSubProgress(0.5, stage);
    ProgressTicker ticker(stage, cells.size());
    EdgeSearch edge(region.points(), neighbourhood * cellSize);
    for (std::size_t n = 0; n < cells.size(); ++n) {
        if (ticker.tick(n)) return ErrorCode::Cancelled;
        std::ranges::move(OutermostPoints(grid, cells[n], region.pointsOfCell(n), edge),
                          std::back_inserter(outline));
    }
    return outline.empty() ? ErrorCode::Failed : ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
