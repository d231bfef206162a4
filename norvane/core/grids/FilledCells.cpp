#include "norvane/core/grids/FilledCells.h"

#include <algorithm>
#include <cstddef>
#include <numeric>

namespace Norvane::Ko::detail {

namespace {

using Place = FilledCells::Place;

/// Sorts the numbers of places by a row or column, and leaves those with the same one in their order.
/// Counting takes a fraction of the time that comparing takes. False when the rows or columns lie too far
/// apart for it.
bool SortByCounting(std::vector<std::uint32_t>& order, const std::vector<Place>& places, double Place::* line)
{
    const auto [first, last] = std::ranges::minmax(places, {}, line);
    const double lowest = first.*line, range = last.*line - lowest;
    if (!(range <= static_cast<double>(places.size()))) return false;
    const auto bin = [&](const Place& place) { return static_cast<std::size_t>(place.*line - lowest); };

    std::vector<std::uint32_t> starts(static_cast<std::size_t>(range) + 2), sorted(order.size());
    for (const Place& place : places)
        ++starts[bin(place) + 1];
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    for (const std::uint32_t i : order)
        sorted[starts[bin(places[i])]++] = i;
    order.swap(sorted);
    return true;
}

/// The numbers of the places, cell by cell.
std::vector<std::uint32_t> Sort(const std::vector<Place>& places)
{
    std::vector<std::uint32_t> order(places.size());
    std::iota(order.begin(), order.end(), 0);
    if (places.empty()) return order;
    const bool isSorted = std::ranges::is_sorted(places, {}, &Place::point) &&
                          SortByCounting(order, places, &Place::column) &&
                          SortByCounting(order, places, &Place::row);
    if (!isSorted) std::ranges::sort(order, {}, [&](std::uint32_t i) { return places[i]; });
    return order;
}

}  // namespace

FilledCells::FilledCells(std::vector<Place> places) : points_(Sort(places))
{
    const std::span<const std::uint32_t> all = points_;
    const Place* former = nullptr;
    std::size_t first = 0;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const Place& place = places[points_[i]];
        if (former == nullptr || !place.isInCellOf(*former)) {
            cells_.push_back({place.row, place.column, {}});
            first = i;
        }
        cells_.back().points = all.subspan(first, i + 1 - first);
        points_[i] = place.point;
        former = &place;
    }
}

}  // namespace Norvane::Ko::detail
