#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// How far a grid reaches beyond the outermost points, so that these lie inside.
inline constexpr double gridMargin = 1e-6;

/// The same for a box with sides of these lengths. It follows the longest one, so that points fall into the
/// same cells in every unit.
inline double GridMarginFor(const RyGeVector3d& sides)
{
    constexpr double share = 1e-7;
    const double longest = std::max({sides.x, sides.y, sides.z});
    return longest > 0.0 ? share * longest : gridMargin;
}

/// The cells of a grid, one at first. They lie in one array: first along z, then along y.
template <class Cell>
class CellArray {
public:
    CellArray(const CellArray&) = delete;
    CellArray& operator=(const CellArray&) = delete;

    /// Empties the cells with fewer than `m` points.
    void EmptyNoiseGrid(int m)
    {
        for (Cell& cell : cells_) {
            if (m > 0 && !cell.IsSolid(m - 1)) cell.ClearPoints();
        }
    }

    /// Empties the cells with at most 10 points.
    void EmptyInvalidGrid()
    {
        for (Cell& cell : cells_)
            cell.EmptyIfInvalid();
    }

    void ClearGridFlag()
    {
        for (Cell& cell : cells_)
            cell.SetFlag(0);
    }

    template <class Visit>
    void ForEachCell(const Visit& visit) const
    {
        for (const Cell& cell : cells_)
            visit(cell);
    }

    /// Replaces the cells by new ones.
    void ConstructGrid(int nx, int ny, int nz = 1)
    {
        Clear();
        cells_ = std::vector<Cell>(static_cast<std::size_t>(nx) * ny * nz);
        nx_ = nx;
        ny_ = ny;
        nz_ = nz;
    }

    /// Frees all cells.
    void Clear()
    {
        nx_ = ny_ = nz_ = 0;
        cells_ = {};
    }

protected:
    CellArray() : cells_(1) {}
    ~CellArray() = default;

    int sizeX() const { return nx_; }
    int sizeY() const { return ny_; }
    int sizeZ() const { return nz_; }

    /// Null outside of the grid.
    Cell* cellAt(int i, int j, int k)
    {
        if (i < 0 || i >= nx_ || j < 0 || j >= ny_ || k < 0 || k >= nz_) return nullptr;
        return &cells_[(static_cast<std::size_t>(i) * ny_ + j) * nz_ + k];
    }

    /// The same, and tells the place of the cell when there is one.
    Cell* cellAt(int x, int y, int z, int& i, int& j, int& k)
    {
        Cell* cell = cellAt(x, y, z);
        if (cell != nullptr) {
            i = x;
            j = y;
            k = z;
        }
        return cell;
    }

    /// Adds `count` entries in order: `entryOf` answers each of them and `cellOf` its cell, or null to leave
    /// it out. Every cell first gets the room it needs, which takes a fraction of the time that growing
    /// takes.
    template <class CellOf, class EntryOf>
    void fill(std::size_t count, const CellOf& cellOf, const EntryOf& entryOf)
    {
        constexpr int outside = -1;
        std::vector<int> places(count, outside), sizes(cells_.size());
        for (std::size_t i = 0; i < count; ++i) {
            const Cell* cell = cellOf(i);
            if (cell != nullptr) ++sizes[places[i] = static_cast<int>(cell - cells_.data())];
        }
        for (std::size_t c = 0; c < cells_.size(); ++c)
            cells_[c].Reserve(sizes[c]);
        for (std::size_t i = 0; i < count; ++i) {
            if (places[i] != outside) cells_[places[i]].PushBack(entryOf(i));
        }
    }

private:
    int nx_ = 1, ny_ = 1, nz_ = 1;
    std::vector<Cell> cells_;
};

}  // namespace Norvane::Ko::detail
