#include "norvane/Algorithm/BSpline/OrderingPath.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

#include "norvane/Algorithm/BSpline/SubGridSearch.h"

namespace Norvane::Ko::detail {

namespace {

using Points = std::vector<RyGePoint2d>;

/// Whether no empty column or row lies between two sub-grids. They may overlap, or touch at a corner.
bool IsSubGridOverLap(const SubGrid& a, const SubGrid& b)
{
    return a.width() + b.width() >= std::max(a.right, b.right) - std::min(a.left, b.left) + 1 &&
           a.height() + b.height() >= std::max(a.top, b.top) - std::min(a.bottom, b.bottom) + 1;
}

template <class Visit>
void ForEachPoint(const SubGrid& cells, const Points& points, const OrderingGrid& grid, const Visit& visit)
{
    for (int row = cells.bottom; row <= cells.top; ++row) {
        for (int column = cells.left; column <= cells.right; ++column) {
            for (const std::size_t i : grid.sets[grid.cell(column, row)])
                visit(points[i]);
        }
    }
}

/// The mean of the points in a sub-grid.
RyGePoint2d ComputeQuasicenter(const SubGrid& cells, const Points& points, const OrderingGrid& grid)
{
    RyGeVector2d sum;
    std::size_t count = 0;
    ForEachPoint(cells, points, grid, [&](const RyGePoint2d& p) {
        sum += p.asVector();
        ++count;
    });
    return {sum.x / static_cast<double>(count), sum.y / static_cast<double>(count)};
}

RyGePoint2d PointNearestToMiddle(const SubGrid& cells, const Points& points, const OrderingGrid& grid)
{
    const RyGePoint2d centre = ComputeQuasicenter(cells, points, grid);
    RyGePoint2d nearest;
    double shortest = std::numeric_limits<double>::infinity();
    ForEachPoint(cells, points, grid, [&](const RyGePoint2d& p) {
        const double distance = (p - centre).lengthSquared();
        if (distance < shortest) {
            shortest = distance;
            nearest = p;
        }
    });
    return nearest;
}

/// Whether the segment from `a` to `b` meets the rectangle between two corners.
bool IsSegmentCrossRect(const RyGePoint2d& a, const RyGePoint2d& b, const RyGePoint2d& low,
                        const RyGePoint2d& high)
{
    const RyGeVector2d d = b - a;
    double enter = 0.0, leave = 1.0;
    // Each side of the rectangle: how fast the segment runs out through it, and how far inside it starts.
    const std::array<std::array<double, 2>, 4> borders = {
        {{-d.x, a.x - low.x}, {d.x, high.x - a.x}, {-d.y, a.y - low.y}, {d.y, high.y - a.y}}};
    for (const auto& [speed, inside] : borders) {
        if (speed == 0.0 && inside < 0.0) return false;
        if (speed < 0.0) enter = std::max(enter, inside / speed);
        if (speed > 0.0) leave = std::min(leave, inside / speed);
        if (enter > leave) return false;
    }
    return true;
}

/// Measures how far the points near `centre` spread along a direction.
class BandWidth {
public:
    BandWidth(const Points& points, const OrderingGrid& grid, const RyGePoint2d& centre,
              const RyGeVector2d& across)
        : points_(points),
          grid_(grid),
          centre_(centre),
          across_(across),
          column_(grid.columnOf(centre.x)),
          row_(grid.rowOf(centre.y))
    {
        across_.normalizeInPlace();
        if (across_.x < 0.0) across_ = -across_;
    }

    /// At least the side of a cell.
    double measure()
    {
        constexpr double verticalLimit = 1e-5;
        for (const int upOrDown : {1, -1}) {
            if (across_.x < verticalLimit) {
                scanColumn(upOrDown);
            } else {
                scanSlanted(across_.y >= 0.0 ? upOrDown : -upOrDown, upOrDown);
            }
        }
        return std::max(largest_ - smallest_, grid_.step);
    }

private:
    /// How many cells on each side of the centre are looked at, its own included.
    static constexpr int reach = 3;

    bool isOccupied(int column, int row) const
    {
        return grid_.contains(column, row) && grid_.status[grid_.cell(column, row)] == GridStatus::Boundary;
    }

    void addCell(int column, int row)
    {
        ForEachPoint({column, column, row, row}, points_, grid_, [this](const RyGePoint2d& p) {
            const double t = (p - centre_).dotProduct(across_);
            smallest_ = std::min(smallest_, t);
            largest_ = std::max(largest_, t);
        });
    }

    /// Adds the first occupied cell above or below the centre.
    void scanColumn(int rowStep)
    {
        for (int i = 0; i < reach + 1; ++i) {
            if (!isOccupied(column_, row_ + i * rowStep)) continue;
            addCell(column_, row_ + i * rowStep);
            return;
        }
    }

    /// Adds the occupied cells that the line across the band meets on one side of the centre.
    void scanSlanted(int columnStep, int rowStep)
    {
        const double length = columnStep * 4.0 * grid_.step;
        const RyGePoint2d end = centre_ + length * RyGeVector2d{1.0, across_.y / across_.x};
        for (int i = 0; i < reach; ++i) {
            for (int j = 0; j < reach; ++j) {
                const int column = column_ + j * columnStep, row = row_ + i * rowStep;
                if (!isOccupied(column, row)) continue;
                const RyGePoint2d low = grid_.minPoint + grid_.step * RyGeVector2d{column - 1.0, row - 1.0};
                const RyGePoint2d high = low + RyGeVector2d{grid_.step, grid_.step};
                if (IsSegmentCrossRect(centre_, end, low, high)) addCell(column, row);
            }
        }
    }

    const Points& points_;
    const OrderingGrid& grid_;
    RyGePoint2d centre_;
    RyGeVector2d across_;
    int column_, row_;
    double smallest_ = std::numeric_limits<double>::infinity();
    double largest_ = -std::numeric_limits<double>::infinity();
};

/// Width of the band at the second of two successive sub-grids.
double ComputeGlobalWidth(const SubGrid& first, const SubGrid& second, const Points& points,
                          const OrderingGrid& grid)
{
    const RyGePoint2d centre = ComputeQuasicenter(second, points, grid);
    const RyGeVector2d along = (centre - ComputeQuasicenter(first, points, grid)).normalizeInPlace();
    // The coordinates are exchanged, not turned by 90 degrees: a slanted band measures wider than it is, and
    // its sub-grids may grow larger.
    return BandWidth(points, grid, centre, {along.y, along.x}).measure();
}

/// The next sub-grid from which the band goes on. Stray cells beside the band end nowhere; only when there is
/// nothing else, the first of them is the end of the band.
std::optional<FoundSubGrid> NextAlongBand(SubGridSearch& search, const FoundSubGrid& previous,
                                          double bandWidth)
{
    std::optional<FoundSubGrid> deadEnd;
    while (std::optional<FoundSubGrid> next = search.FindNextSubGrid(previous, bandWidth)) {
        if (!next->isDeadEnd()) return next;
        if (!deadEnd) deadEnd = next;
    }
    return deadEnd;
}

/// The sides of the seed on which the search may go on from side `side`: no later one.
ClosedSides SidesUpTo(std::size_t side, ClosedSides closed)
{
    std::fill(closed.begin() + static_cast<std::ptrdiff_t>(side) + 1, closed.end(), true);
    return closed;
}

/// The two ways along the band from the leftmost sub-grid, which starts the first of them.
struct Chains {
    std::vector<SubGrid> first, second;
    /// Whether one of them came back to where it started.
    bool closed = false;
};

Chains FindChains(const Points& points, const OrderingGrid& grid)
{
    SubGridSearch search(grid);
    const FoundSubGrid seed = search.FindFirstSeedGrid();
    Chains chains;
    chains.first.push_back(seed.cells);

    std::vector<SubGrid>* chain = &chains.first;
    for (std::size_t side = 0; side < seed.closed.size(); ++side) {
        if (seed.closed[side]) continue;
        std::optional<FoundSubGrid> next = search.FindSecondSubGrid(seed.cells, SidesUpTo(side, seed.closed));
        if (!next) continue;
        if (next->isDeadEnd()) break;

        const double bandWidth = ComputeGlobalWidth(seed.cells, next->cells, points, grid);
        while (next) {
            chain->push_back(next->cells);
            next = next->isDeadEnd() ? std::nullopt : NextAlongBand(search, *next, bandWidth);
        }
        chains.closed = chain->size() > 2 && IsSubGridOverLap(chain->front(), chain->back());
        if (chains.closed || chain == &chains.second) break;
        chain = &chains.second;
    }
    return chains;
}

}  // namespace

OrderingPath GridOrdering(const Points& points, const OrderingGrid& grid)
{
    OrderingPath path;
    if (grid.sets.empty()) return path;
    const auto [first, second, returned] = FindChains(points, grid);
    path.subGrids.assign(first.rbegin(), first.rend());
    path.subGrids.insert(path.subGrids.end(), second.begin(), second.end());
    path.closed = returned || IsSubGridOverLap(path.subGrids.front(), path.subGrids.back());
    path.points.reserve(path.subGrids.size());
    for (const SubGrid& cells : path.subGrids)
        path.points.push_back(PointNearestToMiddle(cells, points, grid));
    return path;
}

double ShareNearPath(const std::vector<SubGrid>& subGrids, const OrderingGrid& grid)
{
    constexpr int reach = 2;
    std::vector<bool> isCounted(grid.sets.size());
    std::size_t near = 0, all = 0;
    for (const SubGrid& cells : subGrids) {
        for (int row = cells.bottom - reach; row <= cells.top + reach; ++row) {
            for (int column = cells.left - reach; column <= cells.right + reach; ++column) {
                if (!grid.contains(column, row) || isCounted[grid.cell(column, row)]) continue;
                isCounted[grid.cell(column, row)] = true;
                near += grid.sets[grid.cell(column, row)].size();
            }
        }
    }
    for (const std::vector<std::size_t>& set : grid.sets)
        all += set.size();
    return all > 0 ? static_cast<double>(near) / static_cast<double>(all) : 0.0;
}

}  // namespace Norvane::Ko::detail
