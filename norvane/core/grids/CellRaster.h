#pragma once

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "norvane/core/numeric/PlaneFrame.h"

namespace Norvane::Ko::detail {

/// The columns or the rows of a raster.
class CellAxis {
public:
    CellAxis() = default;
    /// One stretch from the smallest to the largest of the places, which must not be empty.
    explicit CellAxis(const std::vector<double>& places);

    /// Makes a stretch of each cell with places. `divide` puts those together that lie close to one another.
    void leaveOutGaps(const std::vector<double>& places, double cellSize);

    /// Numbers cells of the given size, with `margin` empty ones before and behind each stretch of places.
    /// Answers how many there are, which may be more than an int can count.
    double divide(double cellSize, int margin);
    /// The cell of one of the places, and which part of it lies before the place.
    std::pair<int, double> cellOf(double place) const
    {
        const auto next = std::ranges::upper_bound(stretches_, place, {}, &Stretch::first);
        const Stretch& stretch = *std::prev(next);
        const double cells = (place - stretch.first) / cellSize_;
        const int before = static_cast<int>(cells);
        return {static_cast<int>(stretch.number) + before, cells - before};
    }

private:
    struct Stretch {
        double first, last;
        double number = 0.0;  // of its first cell
    };

    std::vector<Stretch> stretches_;
    double cellSize_ = 1.0;
};

/// Which square cells of a plane hold points. Empty cells surround the points on all sides.
class CellRaster {
public:
    /// With `margin` rows and columns of empty cells on every side. Wide gaps between the points shrink to
    /// that, too, so that a stray point far away costs nothing. The cells become larger than asked for where
    /// there would be more than 20 million.
    CellRaster(const std::vector<RyGePoint2d>& points, double cellSize, int margin);

    /// Cells are numbered row by row from the lower left corner.
    int columns() const { return columns_; }
    double cellSize() const { return cellSize_; }
    int cellCount() const { return static_cast<int>(occupied_.size()); }
    bool isOccupied(int cell) const { return occupied_[cell] != 0; }
    /// The cell of a point, which must be one of those that the raster was made of.
    int cellOf(const RyGePoint2d& p) const { return y_.cellOf(p.y).first * columns_ + x_.cellOf(p.x).first; }

    /// For every cell whether it holds points and has a side in common with the empty region around them.
    std::vector<char> outerCells() const;
    /// Whether such a point lies in one of `cells` or at most `reach` cell sizes, up to one, beside one.
    bool isNear(const std::vector<char>& cells, const RyGePoint2d& p, double reach) const;

private:
    CellAxis x_, y_;
    int columns_ = 0;
    double cellSize_ = 0.0;
    std::vector<char> occupied_;
};

/// How much the cells on opposite sides of one differ, from 0 to 4: all three on one side are set and none on
/// the other. `isSet` tells of each cell by its number, row by row.
template <class IsSet>
int EdgeStrength(const IsSet& isSet, int cell, int columns)
{
    const auto lineOfThree = [&](int middle, int step) {
        return isSet(middle - step) + 2 * isSet(middle) + isSet(middle + step);
    };
    return std::max(std::abs(lineOfThree(cell - columns, 1) - lineOfThree(cell + columns, 1)),
                    std::abs(lineOfThree(cell - 1, columns) - lineOfThree(cell + 1, columns)));
}

/// The rim that `find` sees among points in the coordinates of a plane. A side at 45 degrees to the cells of
/// a raster leaves no trace in them; cells turned by as much see it best. So both are tried, and the longer
/// rim counts.
template <class Find>
std::vector<RyGePoint3d> RimInBetterGrid(const std::vector<RyGePoint3d>& points, const PlaneFrame& frame,
                                         const Find& find)
{
    const PlaneFrame turned = frame.diagonal();
    const std::vector<RyGePoint2d> rim = find(frame.project(points)),
                                   rimInTurned = find(turned.project(points));
    return rim.size() >= rimInTurned.size() ? frame.lift(rim) : turned.lift(rimInTurned);
}

}  // namespace Norvane::Ko::detail
