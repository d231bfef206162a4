#pragma once

#include <cmath>
#include <cstddef>
#include <cstdlib>
#include <vector>

namespace Norvane::Ko::detail {

struct RasterCell {
    int row = 0, column = 0;
};

/// Cells in rows, which lie one after the other in memory.
template <class T>
class Raster {
public:
    Raster() = default;
    Raster(int rows, int columns, const T& value = {})
        : rows_(rows), columns_(columns), cells_(static_cast<std::size_t>(rows) * columns, value)
    {
    }

    int rows() const { return rows_; }
    int columns() const { return columns_; }
    bool contains(const RasterCell& cell) const
    {
        return cell.row >= 0 && cell.row < rows_ && cell.column >= 0 && cell.column < columns_;
    }

    T* operator[](int row) { return cells_.data() + static_cast<std::size_t>(row) * columns_; }
    const T* operator[](int row) const { return cells_.data() + static_cast<std::size_t>(row) * columns_; }
    T& operator[](const RasterCell& cell) { return (*this)[cell.row][cell.column]; }
    const T& operator[](const RasterCell& cell) const { return (*this)[cell.row][cell.column]; }

private:
    int rows_ = 0, columns_ = 0;
    std::vector<T> cells_;
};

/// Index `k` of a row of `size` cells that goes on beyond its ends as if these were mirrors.
inline long MirroredIndex(long k, long size)
{
    if (k >= 0 && k < size) return k;
    if (size == 1) return 0;
    const long period = 2 * (size - 1);
    k = std::labs(k) % period;
    return k < size ? k : period - k;
}

/// The cell in which a position lies, mirrored into a raster of the given size.
inline RasterCell MirroredCell(double row, double column, int rows, int columns)
{
    const auto nearest = [](double place, int size) {
        return static_cast<int>(MirroredIndex(static_cast<long>(std::floor(place + 0.5)), size));
    };
    return {nearest(row, rows), nearest(column, columns)};
}

}  // namespace Norvane::Ko::detail
