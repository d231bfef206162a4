#include "norvane/Algorithm/building/HolePoints.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <utility>

#include "norvane/Algorithm/building/ClosedGaps.h"
#include "norvane/core/grids/CellRaster.h"

namespace Norvane::Ko::detail {

namespace {

/// An image of the surface in which only holes are open. Nothing needs to know where a row ends: the cells at
/// both ends belong to the margin, which is solid.
class SolidImage {
public:
    explicit SolidImage(const CellRaster& raster) : rowLength_(raster.columns()), isSolid_(raster.cellCount())
    {
        isSolid_ = reachableCells([&](int cell) { return !raster.isOccupied(cell); });
        for (int cell = 0; cell < cellCount(); ++cell) {
            if (raster.isOccupied(cell)) isSolid_[cell] = 1;
        }
        removeThreads();
        fillPinholes();
    }

    /// The solid cells that can be reached from outside and have a hole beside them, or a cell that is too
    /// thin to pass. A single open cell beside them doesn't count.
    std::vector<char> rimCells() const
    {
        const auto isFirm = [&](int cell) { return isSolid(cell) && solidNeighbours(cell) >= 3; };
        const std::vector<char> isReached = reachableCells(isFirm);
        std::vector<char> isRim(isSolid_.size());
        forEachInnerCell([&](int cell) {
            isRim[cell] =
                isReached[cell] != 0 && !std::ranges::all_of(neighboursOf(cell), isFirm) && isEdge(cell);
        });
        return isRim;
    }

private:
    int cellCount() const { return static_cast<int>(isSolid_.size()); }
    bool isSolid(int cell) const { return cell < 0 || cell >= cellCount() || isSolid_[cell] != 0; }
    std::array<int, 4> neighboursOf(int cell) const
    {
        return {cell - 1, cell + 1, cell - rowLength_, cell + rowLength_};
    }
    std::ptrdiff_t solidNeighbours(int cell) const
    {
        return std::ranges::count_if(neighboursOf(cell), [&](int other) { return isSolid(other); });
    }

    template <class Visit>
    void forEachInnerCell(const Visit& visit) const
    {
        for (int first = rowLength_; first < cellCount() - rowLength_; first += rowLength_) {
            for (int cell = first + 1; cell < first + rowLength_ - 1; ++cell)
                visit(cell);
        }
    }

    /// Marks the cells to which a way over the sides of open cells leads from the first one.
    template <class IsOpen>
    std::vector<char> reachableCells(const IsOpen& isOpen) const
    {
        std::vector<char> isReached(isSolid_.size());
        std::vector<int> ends = {0};
        isReached[0] = 1;
        while (!ends.empty()) {
            const int cell = ends.back();
            ends.pop_back();
            for (const int next : neighboursOf(cell)) {
                if (next < 0 || next >= cellCount() || isReached[next] != 0 || !isOpen(next)) continue;
                isReached[next] = 1;
                ends.push_back(next);
            }
        }
        return isReached;
    }

    /// Opens cells between two open ones: stray points within a hole.
    void removeThreads()
    {
        forEachInnerCell([&](int cell) {
            const auto [left, right, below, above] = neighboursOf(cell);
            if ((!isSolid(below) && !isSolid(above)) || (!isSolid(left) && !isSolid(right)))
                isSolid_[cell] = 0;
        });
    }

    /// Closes single cells that happen to hold no point.
    void fillPinholes()
    {
        forEachInnerCell([&](int cell) {
            if (solidNeighbours(cell) == 4) isSolid_[cell] = 1;
        });
    }

    /// Whether the cells on opposite sides differ enough.
    bool isEdge(int cell) const
    {
        constexpr int leastResponse = 3;
        return EdgeStrength([this](int i) { return isSolid(i); }, cell, rowLength_) >= leastResponse;
    }

    int rowLength_;
    std::vector<char> isSolid_;
};

/// A point and its cell.
using PointInCell = std::pair<int, RyGePoint2d>;

std::vector<PointInCell> PointsOfRim(const std::vector<RyGePoint2d>& points, double cellSize,
                                     double widestGap)
{
    constexpr int margin = 1;
    // With the cell in which a gap ends: holes are larger.
    const double widestInCells = std::ceil(widestGap / cellSize);
    const CellRaster raster = widestGap > 0.0
                                  ? CellRaster(CloseGaps(points, cellSize, widestInCells), cellSize, margin)
                                  : CellRaster(points, cellSize, margin);
    const std::vector<char> isRim = SolidImage(raster).rimCells();
    std::vector<PointInCell> rim;
    for (const RyGePoint2d& p : points) {
        const int cell = raster.cellOf(p);
        if (isRim[cell] != 0) rim.emplace_back(cell, p);
    }
    return rim;
}

}  // namespace

std::vector<RyGePoint2d> FindHolePoints(const std::vector<RyGePoint2d>& points, double cellSize,
                                        double widestGap)
{
    std::vector<PointInCell> rim = PointsOfRim(points, cellSize, widestGap);
    if (rim.empty()) return {};
    RyGeVector2d sum;
    for (const auto& [cell, p] : rim)
        sum += p - points.front();
    const RyGePoint2d middle = points.front() + 1.0 / static_cast<double>(rim.size()) * sum;

    std::ranges::stable_sort(
        rim, {}, [&](const PointInCell& p) { return std::pair(p.first, p.second.distanceTo(middle)); });
    const auto others = std::ranges::unique(rim, {}, &PointInCell::first);
    rim.erase(others.begin(), others.end());
    std::vector<RyGePoint2d> holePoints(rim.size());
    std::ranges::transform(rim, holePoints.begin(), &PointInCell::second);
    return holePoints;
}

}  // namespace Norvane::Ko::detail
