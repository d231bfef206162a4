#include "norvane/core/grids/FilledCells.h"

#include <algorithm>
#include <cstddef>
#include <numeric>

namespace Norvane::Ko::detail {

namespace {

using Place = FilledCells::Place;

/// Sorts by `number`, a row or column, and leaves places with the same one in their order. Counting takes a
/// fraction of the time that comparing takes. False when the numbers lie too far apart for it. `spare` is as
/// large as `places`.
bool SortByCounting(std::vector<Place>& places, std::vector<Place>& spare, double Place::*number)
{
    const auto [first, last] = std::ranges::minmax(places, {}, number);
    const double lowest = first.*number, range = last.*number - lowest;
    if (!(range <= static_cast<double>(places.size()))) return false;
    const auto bin = [&](const Place& place) { return static_cast<std::size_t>(place.*number - lowest); };

    std::vector<std::size_t> starts(static_cast<std::size_t>(range) + 2);
    for (const Place& place : places)
        ++starts[bin(place) + 1];
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    for (const Place& place : places)
        spare[starts[bin(place)]++] = place;
    places.swap(spare);
    return true;
}

void Sort(std::vector<Place>& places)
{
    if (places.empty()) return;
    std::vector<Place> spare(places.size());
    const bool isSorted = std::ranges::is_sorted(places, {}, &Place::point) &&
                          SortByCounting(places, spare, &Place::column) &&
                          SortByCounting(places, spare, &Place::row);
    if (!isSorted) std::ranges::sort(places);
}

}  // namespace

FilledCells::FilledCells(std::vector<Place> places)
{
    Sort(places);
    points_.reserve(places.size());
    for (const Place& place : places)
        points_.push_back(place.point);
    const std::span<const std::uint32_t> all = points_;
    for (std::size_t first = 0, last = 0; first < places.size(); first = last) {
        while (last < places.size() && places[last].isInCellOf(places[first]))
            ++last;
        cells_.push_back({places[first].row, places[first].column, all.subspan(first, last - first)});
    }
}

}  // namespace Norvane::Ko::detail
