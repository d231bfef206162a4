#pragma once

#include <cstddef>
#include <cstdint>
#include <numeric>
#include <span>
#include <vector>

namespace Norvane::Ko::detail {

/// What lies in each of some numbered cells, in one array.
template <class Entry>
class CellLists {
public:
    /// The cell of an entry that is left out.
    static constexpr std::uint32_t nowhere = ~std::uint32_t{0};

    CellLists() = default;
    /// Sorts entries into their cells: `cells` tells where each one lies, and `entryOf`(i) answers entry i.
    template <class EntryOf>
    CellLists(std::size_t cellCount, std::span<const std::uint32_t> cells, const EntryOf& entryOf)
        : ends_(cellCount + 2)
    {
        // Counted two places on, the numbers add up to where each cell starts, one place on. Filling the
        // cells moves these to where they end.
        for (const std::uint32_t cell : cells) {
            if (cell != nowhere) ++ends_[cell + 2];
        }
        std::partial_sum(ends_.begin(), ends_.end(), ends_.begin());
        entries_.resize(ends_.back());
        for (std::size_t i = 0; i < cells.size(); ++i) {
            if (cells[i] != nowhere) entries_[ends_[cells[i] + 1]++] = entryOf(i);
        }
    }

    /// The entries of a cell, in the order in which they came.
    std::span<const Entry> of(std::size_t cell) const
    {
        return std::span(entries_).subspan(ends_[cell], ends_[cell + 1] - ends_[cell]);
    }

private:
    std::vector<Entry> entries_;
    /// Where those of each cell end, after a leading 0.
    std::vector<std::uint32_t> ends_;
};

}  // namespace Norvane::Ko::detail
