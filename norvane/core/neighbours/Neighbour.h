#pragma once

#include <compare>
#include <cstddef>
#include <vector>

namespace Norvane::Ko::detail {

/// A point that a search found. Neighbours order by distance, equally distant ones by index.
struct Neighbour {
    double squaredDistance = 0.0;
    std::size_t index = 0;

    friend auto operator<=>(const Neighbour&, const Neighbour&) = default;
};

void SortNeighbours(std::vector<Neighbour>& neighbours);

}  // namespace Norvane::Ko::detail
