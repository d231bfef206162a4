#include "norvane/Algorithm/building/WallPoints.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

#include "norvane/Algorithm/building/StoreyLevels.h"
#include "norvane/core/fitting/PlaneSums.h"
#include "norvane/core/grids/ThinnedPoints.h"
#include "norvane/core/numeric/Quantile.h"

namespace Norvane::Ko::detail {

namespace {

/// The flag of a cell that can't belong to a wall.
constexpr int horizontal = 1;

/// For each layer how far the normal of a wall may point up or down. Where the most cells hold points, floors
/// and furniture are about, and only what is exactly upright counts. Nothing for a grid of too few layers.
std::vector<double> SteepestNormals(const std::vector<int>& cellsInLayer)
{
    constexpr std::size_t denseLayers = 12, fewestSparseLayers = 3;
    constexpr double amongDense = 0.087, amongSparse = 0.8;
    const std::size_t count = cellsInLayer.size();
    if (count < denseLayers + fewestSparseLayers) return {};

    std::vector<int> layers(count);
    std::iota(layers.begin(), layers.end(), 0);
    std::ranges::stable_sort(layers, std::greater(), [&](int layer) { return cellsInLayer[layer]; });
    std::vector<double> steepest(count, amongSparse);
    for (std::size_t i = 0; i < denseLayers; ++i)
        steepest[layers[i]] = amongDense;
    return steepest;
}

/// The surfaces in and around the cells of a grid.
class CellPlanes {
public:
    CellPlanes(const LevelledCloud& cloud, PCXYZSpace& grid)
        : grid_(grid), sums_(static_cast<std::size_t>(grid.GetSizeX()) * grid.GetSizeY() * grid.GetSizeZ())
    {
        const std::vector<Point3d>& points = cloud.data->getPoints();
        std::size_t i = 0;
        grid.ForEachCell([&](const PCIndexGrid& cell) {
            for (const int point : cell.GetPtIndices())
                sums_[i].add(ToRyGePoint3d(points[point]));
            ++i;
        });
    }

    /// The normal of the plane through the points of a cell and the 26 around it.
    RyGeVector3d normalAround(const PCXYZSpace::Place& place) const
    {
        PlaneSums sums = sumsOf(place);
        grid_.ForEachNeighbour(place, [&](const PCXYZSpace::Place& neighbour, const PCIndexGrid&) {
            sums.add(sumsOf(neighbour));
        });
        RyGePoint3d centre;
        RyGeVector3d normal;
        sums.fit(centre, normal);
        return normal;
    }

private:
    const PlaneSums& sumsOf(const PCXYZSpace::Place& place) const
    {
        const std::size_t column = static_cast<std::size_t>(place.i) * grid_.GetSizeY() + place.j;
        return sums_[column * grid_.GetSizeZ() + place.k];
    }

    PCXYZSpace& grid_;
    std::vector<PlaneSums> sums_;  // in the order of the grid's cells
};

/// The cells of a grid above one place.
class Column {
public:
    Column(PCXYZSpace& grid, int i, int j) : grid_(grid), i_(i), j_(j) {}

    int height() const { return grid_.GetSizeZ(); }
    PCIndexGrid& cell(int k) const { return *grid_.GetGrid(i_, j_, k); }
    bool mayBeWall(int k) const { return !cell(k).IsEmpty() && cell(k).GetFlag() != horizontal; }

    int wallCells() const
    {
        int count = 0;
        for (int k = 0; k < height(); ++k)
            count += mayBeWall(k);
        return count;
    }

    /// Whether the column has a wall both at its foot and at its top, or hanging down from the ceiling.
    bool isWallFromFloorOrCeiling() const
    {
        const Run lower = lowerRun(), upper = upperRun();
        const int highest = height() - 1 - upper.first;
        const bool standsAndHangs = lower.length() >= 2 && upper.length() >= 2;
        // The ceiling takes the topmost cells.
        const double nearCeiling = std::min(0.8 * height(), height() - 4.0);
        return highest >= nearCeiling && (standsAndHangs || upper.length() >= 3);
    }

    int lowestCell() const
    {
        int k = 0;
        while (k + 1 < height() && cell(k).IsEmpty())
            ++k;
        return k;
    }

    /// Whether the wall ends high above what is below, like a beam or what is above a window.
    bool endsHigh(int floor) const
    {
        const Run run = upperRun();
        const int end = run.last + underside, farBelow = end + run.length() + 1;
        if (height() - 1 - farBelow < floor) return false;
        for (int k = end + 1; k <= farBelow; ++k) {
            if (!cell(height() - 1 - k).IsEmpty()) return false;
        }
        return true;
    }
    /// Whether there is a parapet or another storey below the topmost wall.
    bool goesOnBelow() const
    {
        const int end = height() - 1 - upperRun().last;
        for (int k = 0; k < end; ++k) {
            if (mayBeWall(k)) return true;
        }
        return false;
    }

private:
    /// So many cells more may the lower side of a beam take.
    static constexpr int underside = 2;

    /// Whether the cell or one around it may be wall. Far from the scanner cells between its rays are empty,
    /// and a wall that leans or runs aslant changes columns.
    bool isNearWall(int k) const
    {
        bool isNear = mayBeWall(k);
        if (!isNear) {
            grid_.ForEachNeighbour({i_, j_, k}, [&](const PCXYZSpace::Place&, const PCIndexGrid& neighbour) {
                isNear = isNear || neighbour.GetFlag() != horizontal;
            });
        }
        return isNear;
    }

    /// Cells one after the other at which there may be a wall. The outermost cell of a column doesn't start
    /// one.
    struct Run {
        int first = 0, last = 0;
        int length() const { return last - first; }
    };

    /// The first run when the cells are looked at in the order `cellAt`(0), `cellAt`(1) ...
    template <class CellAt>
    Run firstRun(const CellAt& cellAt) const
    {
        Run run;
        for (int k = 0; k < height(); ++k) {
            if (isNearWall(cellAt(k))) {
                if (run.first == 0) run.first = k;
                run.last = k;
            } else if (run.first != 0) {
                break;
            }
        }
        return run;
    }

    Run lowerRun() const
    {
        return firstRun([](int k) { return k; });
    }
    Run upperRun() const
    {
        return firstRun([this](int k) { return height() - 1 - k; });
    }

    PCXYZSpace& grid_;
    int i_, j_;
};

/// Of the fullest column; 0 where no wall is higher than a few cells.
int MostWallCells(PCXYZSpace& grid)
{
    constexpr int fewestCells = 3;
    int most = 0;
    for (int i = 0; i < grid.GetSizeX(); ++i) {
        for (int j = 0; j < grid.GetSizeY(); ++j)
            most = std::max(most, Column(grid, i, j).wallCells());
    }
    return most < fewestCells ? 0 : most;
}

/// The highest layer in which many walls stand. Beams have nothing below them far from the scanner.
int FloorOf(PCXYZSpace& grid, int mostWallCells)
{
    constexpr double lowestWall = 0.25, many = 0.25;
    std::vector<int> feet;
    for (int i = 0; i < grid.GetSizeX(); ++i) {
        for (int j = 0; j < grid.GetSizeY(); ++j) {
            const Column column(grid, i, j);
            if (column.wallCells() > lowestWall * mostWallCells) feet.push_back(column.lowestCell());
        }
    }
    return QuantileOf(std::move(feet), 1.0 - many);
}

template <class Visit>
ErrorCode ForEachColumn(PCXYZSpace& grid, Progress& progress, const Visit& visit)
{
    ProgressTicker ticker(progress, static_cast<std::uint64_t>(grid.GetSizeX()) * grid.GetSizeY());
    std::uint64_t done = 0;
    for (int j = 0; j < grid.GetSizeY(); ++j) {
        for (int i = 0; i < grid.GetSizeX(); ++i) {
            if (ticker.tick(done++)) return ErrorCode::Cancelled;
            visit(i, j);
        }
    }
    return ErrorCode::Success;
}

}  // namespace

ErrorCode FlagHorizontalCells(const LevelledCloud& cloud, PCXYZSpace& grid, Progress& progress)
{
    constexpr double levelPeakRatio = 1.1, levelFootprint = 0.05;
    const Occupancy occupancy = OccupancyOf(grid);
    std::vector<int> levels;
    const ErrorCode code = FindLevelLayers(occupancy, levelPeakRatio, levelFootprint, levels);
    if (code != ErrorCode::Success) return code;
    std::vector<double> steepest = SteepestNormals(occupancy.cellsInLayer);
    if (steepest.empty()) return ErrorCode::Failed;
    // Whatever lies within a floor or a ceiling isn't wall.
    for (const int layer : levels)
        steepest[layer] = -1.0;

    const CellPlanes planes(cloud, grid);
    return ForEachColumn(grid, progress, [&](int i, int j) {
        for (int k = 0; k < grid.GetSizeZ(); ++k) {
            PCIndexGrid& cell = *grid.GetGrid(i, j, k);
            if (!cell.IsEmpty() && std::abs(planes.normalAround({i, j, k}).z) > steepest[k])
                cell.SetFlag(horizontal);
        }
    });
}

ErrorCode ExtractWallPoints(const LevelledCloud& cloud, PCXYZSpace& grid, double spacing,
                            double wallColumnRatio, WallPoints& walls, Progress& progress)
{
    const int mostCells = MostWallCells(grid), floor = FloorOf(grid, mostCells);

    const std::vector<Point3d>& points = cloud.data->getPoints();
    PlaneFrame ground = cloud.frame;
    ground.origin += grid.GetBoundingBox().orOrigin().minimum.z * ground.w;
    ThinnedPoints thinned(spacing), standing(spacing), hanging(spacing);
    const ErrorCode code = ForEachColumn(grid, progress, [&](int i, int j) {
        const Column column(grid, i, j);
        if (!column.isWallFromFloorOrCeiling() && !(column.wallCells() > mostCells * wallColumnRatio)) return;
        const bool stands = !column.endsHigh(floor), hangs = !stands && !column.goesOnBelow();
        for (int k = 0; k < column.height(); ++k) {
            if (!column.mayBeWall(k)) continue;
            for (const int point : column.cell(k).GetPtIndices()) {
                const RyGePoint2d p = {points[point].x, points[point].y};
                walls.onGround.push_back(ToPoint3d(ground.lift(p)));
                thinned.add(p);
                if (stands) standing.add(p);
                if (hangs) hanging.add(p);
            }
        }
    });
    if (code != ErrorCode::Success) return code;
    walls.plan = thinned.points();
    walls.standing = standing.points();
    walls.hanging = hanging.points();
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
