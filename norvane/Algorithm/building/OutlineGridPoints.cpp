#include "norvane/Algorithm/building/OutlineGridPoints.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <numbers>
#include <optional>
#include <span>
#include <utility>

#include "norvane/Algorithm/building/PlanarCells.h"
#include "norvane/core/fitting/ArcRange.h"
#include "norvane/core/grids/ThinnedPoints.h"
#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

/// What is outside has room for a square that reaches so many cells from its middle to each side.
constexpr int longestReach = 2;

/// How many empty cells lie around the points, so that every cell that is looked at exists, and the square
/// can go all around.
constexpr int margin = longestReach + 2;

/// Where a cell lies. Those on the boundary hold points.
enum class Place : char { inside, outside, boundary };

/// Seen from inside, a wall is a gap between two rooms, which doesn't lead outside: the square is wider.
int ReachOfOutside(const PlanarCells& cells)
{
    constexpr double thickestWall = 0.06;  // as a share of the building's width
    const RyGeVector2d sides = cells.high() - cells.low();
    const double width = thickestWall * std::min(sides.x, sides.y) / cells.cellSize();
    return static_cast<int>(std::clamp(0.5 * (width - 1.0), 0.0, 1.0 * longestReach));
}

/// All cells lie inside but the outermost ones, which hold the flood back.
std::vector<Place> PlacesBeforeFlood(const PlanarCells& cells)
{
    std::vector<Place> places(cells.cellCount(), Place::inside);
    for (int column = 0; column < cells.columns(); ++column)
        places[cells.numberOf(column, 0)] = places[cells.numberOf(column, cells.rows() - 1)] = Place::outside;
    for (int row = 0; row < cells.rows(); ++row)
        places[cells.numberOf(0, row)] = places[cells.numberOf(cells.columns() - 1, row)] = Place::outside;
    return places;
}

/// The cells with a point at most `reach` cells away.
std::vector<bool> CellsNearPoints(const PlanarCells& cells, int reach)
{
    std::vector<bool> isNear(cells.cellCount());
    for (int cell = 0; cell < cells.cellCount(); ++cell) {
        if (cells.isEmpty(cell)) continue;
        for (int row = -reach; row <= reach; ++row) {
            for (int column = -reach; column <= reach; ++column)
                isNear[cell + row * cells.columns() + column] = true;
        }
    }
    return isNear;
}

/// Cells with points are on the boundary when they touch an empty one outside, be it in a corner.
std::vector<Place> FloodFillOutsideCells(const PlanarCells& cells)
{
    std::vector<Place> places = PlacesBeforeFlood(cells);
    const int up = cells.columns();
    const auto forEachInsideAround = [&](int cell, const auto& visit) {
        for (const int step : {-up - 1, -up, -up + 1, -1, 1, up - 1, up, up + 1}) {
            if (places[cell + step] == Place::inside) visit(cell + step);
        }
    };
    std::vector<int> outside = {cells.numberOf(1, 1)};
    places[outside.front()] = Place::outside;
    const auto add = [&](int cell) {
        places[cell] = Place::outside;
        outside.push_back(cell);
    };

    const int reach = ReachOfOutside(cells);
    const std::vector<bool> isNear = CellsNearPoints(cells, reach);
    for (std::size_t i = 0; i < outside.size(); ++i) {
        forEachInsideAround(outside[i], [&](int cell) {
            if (!isNear[cell]) add(cell);
        });
    }
    // So far these are the middles of the square.
    for (int step = 0; step < reach; ++step) {
        for (std::size_t i = 0, count = outside.size(); i < count; ++i)
            forEachInsideAround(outside[i], add);
    }
    for (const int cell : outside) {
        forEachInsideAround(cell, [&](int next) {
            if (!cells.isEmpty(next)) places[next] = Place::boundary;
        });
    }
    return places;
}

std::vector<int> BoundaryCells(const std::vector<Place>& places)
{
    std::vector<int> boundary;
    for (std::size_t cell = 0; cell < places.size(); ++cell) {
        if (places[cell] == Place::boundary) boundary.push_back(static_cast<int>(cell));
    }
    return boundary;
}

/// Where the boundary goes on across a corner, the cells beside that corner belong to it, too.
void CloseDiagonalSteps(const PlanarCells& cells, std::vector<Place>& places)
{
    const int up = cells.columns();
    for (const int cell : BoundaryCells(places)) {
        for (const auto& [across, along] : {std::pair(-1, -up), {-1, up}, {1, up}, {1, -up}}) {
            if (places[cell + across + along] != Place::boundary) continue;
            for (const int beside : {cell + across, cell + along}) {
                if (!cells.isEmpty(beside)) places[beside] = Place::boundary;
            }
        }
    }
}

/// The points in and around the boundary cells. Of points that all but coincide only one is left.
class BoundaryRegion {
public:
    BoundaryRegion(const PlanarCells& cells, double spacing) : cells_(cells), thinning_(0.1 * spacing) {}

    ErrorCode collect(const std::vector<Place>& places, const std::vector<int>& boundary, Progress& progress)
    {
        constexpr int reach = 2;
        ProgressTicker ticker(progress, 2 * boundary.size());
        std::size_t done = 0;
        for (const int cell : boundary) {
            if (ticker.tick(done++)) return ErrorCode::Cancelled;
            append(cell);
            ends_.push_back(points_.size());
        }
        std::vector<bool> isCollected(places.size());
        for (const int cell : boundary) {
            if (ticker.tick(done++)) return ErrorCode::Cancelled;
            for (int row = -reach; row <= reach; ++row) {
                for (int column = -reach; column <= reach; ++column) {
                    const int beside = cell + row * cells_.columns() + column;
                    if (places[beside] != Place::inside || isCollected[beside]) continue;
                    isCollected[beside] = true;
                    append(beside);
                }
            }
        }
        return ErrorCode::Success;
    }

    const std::vector<RyGePoint2d>& points() const { return points_; }
    /// The points of the nth boundary cell.
    std::span<const RyGePoint2d> pointsOfCell(std::size_t n) const
    {
        return std::span(points_).subspan(ends_[n], ends_[n + 1] - ends_[n]);
    }

private:
    void append(int cell)
    {
        ThinnedPoints thinned(thinning_);
        for (const RyGePoint2d& p : cells_.pointsIn(cell))
            thinned.add(p);
        points_.insert(points_.end(), thinned.points().begin(), thinned.points().end());
    }

    const PlanarCells& cells_;
    double thinning_;
    std::vector<RyGePoint2d> points_;
    std::vector<std::size_t> ends_ = {0};
};

/// Finds points on the edge of a region.
class EdgeSearch {
public:
    /// `radius` is how far the neighbours of a point reach.
    EdgeSearch(const std::vector<RyGePoint2d>& region, double radius)
        : region_(region), index_(&region), radius_(radius)
    {
    }

    /// The outermost of `points` on the edge; none when all lie within the region.
    std::optional<RyGePoint2d> findOutermost(std::span<const RyGePoint2d> points,
                                             const RyGeVector2d& outwards)
    {
        const auto heightOf = [&](const RyGePoint2d& p) { return p.asVector().dotProduct(outwards); };
        sorted_.assign(points.begin(), points.end());
        std::ranges::stable_sort(sorted_, std::greater(), heightOf);
        const auto found = std::ranges::find_if(sorted_, [&](const RyGePoint2d& p) { return isOnEdge(p); });
        if (found == sorted_.end()) return std::nullopt;
        return *found;
    }

private:
    /// Whether the neighbours of `p` leave one side open.
    bool isOnEdge(const RyGePoint2d& p)
    {
        constexpr double narrowestGap = 0.388 * std::numbers::pi, fullTurn = 2.0 * std::numbers::pi;
        findNeighbours(p);
        const std::optional<ArcRange> covered = EstimateArcAngleRange(around_, p, radius_, false);
        if (!covered) return false;
        const double angle = covered->end - covered->start;
        return fullTurn - (angle < 0.0 ? angle + fullTurn : angle) > narrowestGap;
    }

    /// At most 500 of them. Where the points aren't crowded, a search for fewer finds all.
    void findNeighbours(const RyGePoint2d& p)
    {
        around_.clear();
        const auto isFar = [&](const Neighbour& n) { return n.squaredDistance > radius_ * radius_; };
        for (const std::size_t count : {100, 501}) {
            index_.findNearest({p.x, p.y, 0.0}, count, found_);
            if (isFar(found_.back())) break;
        }
        for (const Neighbour& neighbour : found_) {
            if (isFar(neighbour)) break;
            around_.push_back(region_[neighbour.index]);
        }
    }

    const std::vector<RyGePoint2d>& region_;
    KNNProducer index_;
    double radius_;
    std::vector<RyGePoint2d> sorted_;
    std::vector<Neighbour> found_;
    std::vector<RyGePoint2d> around_;
};

/// The directions in which the outside lies right beside a cell.
std::vector<RyGeVector2d> OpenSides(const std::vector<Place>& places, int cell, int up)
{
    struct Side {
        int step;
        RyGeVector2d outwards;
    };
    std::vector<RyGeVector2d> open;
    for (const auto& [step, outwards] : {Side{-1, {-1, 0}}, {up, {0, 1}}, {1, {1, 0}}, {-up, {0, -1}}}) {
        if (places[cell + step] == Place::outside) open.push_back(outwards);
    }
    return open;
}

/// The points of a cell nearest to its open sides.
std::vector<RyGePoint2d> OutermostPoints(std::span<const RyGePoint2d> points,
                                         const std::vector<RyGeVector2d>& openSides, EdgeSearch& edge)
{
    constexpr double samePlace = 1e-6;
    std::vector<RyGePoint2d> outermost;
    for (const RyGeVector2d& outwards : openSides) {
        const std::optional<RyGePoint2d> found = edge.findOutermost(points, outwards);
        if (!found) break;
        const auto isFound = [&](const RyGePoint2d& p) { return p.distanceTo(*found) <= samePlace; };
        if (std::ranges::none_of(outermost, isFound)) outermost.push_back(*found);
    }
    return outermost;
}

}  // namespace

ErrorCode BuildingOutlineGridPoints(const std::vector<RyGePoint2d>& points, double spacing, double cellSize,
                                    std::vector<RyGePoint2d>& outline, Progress& progress)
{
    constexpr double neighbourhood = 1.5;  // cells
    PlanarCells cells;
    Progress stage(progress, 0.2);
    ErrorCode code = cells.build(points, cellSize, margin, stage);
    if (code != ErrorCode::Success) return code;
    std::vector<Place> places = FloodFillOutsideCells(cells);
    CloseDiagonalSteps(cells, places);

    const std::vector<int> boundary = BoundaryCells(places);
    BoundaryRegion region(cells, spacing);
    progress.createSubProgress(0.4, stage);
    code = region.collect(places, boundary, stage);
    if (code != ErrorCode::Success) return code;

    progress.createSubProgress(0.4, stage);
    ProgressTicker ticker(stage, boundary.size());
    EdgeSearch edge(region.points(), neighbourhood * cellSize);
    for (std::size_t n = 0; n < boundary.size(); ++n) {
        if (ticker.tick(n)) return ErrorCode::Cancelled;
        const std::vector<RyGeVector2d> openSides = OpenSides(places, boundary[n], cells.columns());
        std::ranges::move(OutermostPoints(region.pointsOfCell(n), openSides, edge),
                          std::back_inserter(outline));
    }
    return outline.empty() ? ErrorCode::Failed : ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
