#pragma once

#include <algorithm>
#include <cmath>
#include <compare>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The cells of a raster over the ground plan that hold points, row by row. However far a point lies outside,
/// it costs no more than its own cell.
class FilledCells {
public:
    /// Where a point lies. Rows and columns are whole numbers, maybe beyond the range of integers.
    struct Place {
        double row = 0.0, column = 0.0;
        std::uint32_t point = 0;

        bool isInCellOf(const Place& other) const { return row == other.row && column == other.column; }
        friend auto operator<=>(const Place&, const Place&) = default;
    };
    struct Cell {
        double row = 0.0, column = 0.0;
        /// In increasing order.
        std::span<const std::uint32_t> points;
    };

    /// Of a raster that the caller has laid.
    explicit FilledCells(std::vector<Place> places);
    /// Lays squares of the size `side` from `corner` on. Rows run along y, columns along x; `positionOf`(i)
    /// tells where each of the `points` lies.
    template <class Points, class PositionOf>
    FilledCells(const Points& points, const PositionOf& positionOf, const RyGePoint2d& corner, double side)
        : FilledCells(placesOf(points, positionOf, corner, side))
    {
        corner_ = corner;
        side_ = side;
    }
    FilledCells(const FilledCells&) = delete;
    FilledCells& operator=(const FilledCells&) = delete;

    const std::vector<Cell>& cells() const { return cells_; }
    /// Visits the cells in `count` rows and columns from a place on.
    template <class Visit>
    void forEachFrom(double row, double column, int count, const Visit& visit) const
    {
        const auto placeOf = [](const Cell& cell) { return std::pair(cell.row, cell.column); };
        for (int i = 0; i < count; ++i) {
            auto cell = std::ranges::lower_bound(cells_, std::pair(row + i, column), {}, placeOf);
            for (; cell != cells_.end() && placeOf(*cell) < std::pair(row + i, column + count); ++cell)
                visit(*cell);
        }
    }
    /// All points, cell by cell.
    std::span<const std::uint32_t> points() const { return points_; }

    double side() const { return side_; }
    /// Where a row and a column of squares start, at the height `z`.
    RyGePoint3d corner(double row, double column, double z) const
    {
        return {column * side_ + corner_.x, row * side_ + corner_.y, z};
    }

private:
    template <class Points, class PositionOf>
    static std::vector<Place> placesOf(const Points& points, const PositionOf& positionOf,
                                       const RyGePoint2d& corner, double side)
    {
        std::vector<Place> places;
        places.reserve(points.size());
        for (const auto i : points) {
            const auto& p = positionOf(i);
            places.push_back({std::floor((p.y - corner.y) / side), std::floor((p.x - corner.x) / side),
                              static_cast<std::uint32_t>(i)});
        }
        return places;
    }

    RyGePoint2d corner_;
    double side_ = 1.0;
    std::vector<std::uint32_t> points_;
    std::vector<Cell> cells_;
};

}  // namespace Norvane::Ko::detail
