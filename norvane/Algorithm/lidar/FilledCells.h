#pragma once

#include <compare>
#include <cstdint>
#include <span>
#include <vector>

namespace Norvane::Ko::detail {

/// The cells of a raster that hold points, row by row. However far a point lies outside, it costs no more
/// than its own cell.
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

    explicit FilledCells(std::vector<Place> places);
    FilledCells(const FilledCells&) = delete;
    FilledCells& operator=(const FilledCells&) = delete;

    const std::vector<Cell>& cells() const { return cells_; }
    /// All points, cell by cell.
    std::span<const std::uint32_t> points() const { return points_; }

private:
    std::vector<std::uint32_t> points_;
    std::vector<Cell> cells_;
};

}  // namespace Norvane::Ko::detail
