#include "norvane/core/grids/FilledCells.h"

#include <algorithm>
#include <cstddef>

namespace Norvane::Ko::detail {

FilledCells::FilledCells(std::vector<Place> places)
{
    std::sort(places.begin(), places.end());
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
