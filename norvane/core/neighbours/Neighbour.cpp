#include "norvane/core/neighbours/Neighbour.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Norvane::Ko::detail {

/// On a surface the squared distances around a point are spread evenly. Dealing them out into equal ranges
/// leaves little to sort, which takes a quarter of the time.
void SortNeighbours(std::vector<Neighbour>& neighbours)
{
    constexpr std::size_t rangeCount = 256, fewNeighbours = 64;
    double largest = 0.0;
    for (const Neighbour& n : neighbours)
        largest = std::max(largest, n.squaredDistance);
    const double rangesPerDistance = rangeCount / largest;
    if (neighbours.size() < fewNeighbours || !std::isnormal(rangesPerDistance)) {
        std::sort(neighbours.begin(), neighbours.end());
        return;
    }
    const auto rangeOf = [&](const Neighbour& n) {
        return std::min(static_cast<std::size_t>(n.squaredDistance * rangesPerDistance), rangeCount - 1);
    };

    // Where the next neighbour of each range goes; in the end, where the range ends.
    std::array<std::size_t, rangeCount + 1> next{};
    for (const Neighbour& n : neighbours)
        ++next[rangeOf(n) + 1];
    for (std::size_t range = 0; range < rangeCount; ++range)
        next[range + 1] += next[range];
    std::vector<Neighbour> sorted(neighbours.size());
    for (const Neighbour& n : neighbours)
        sorted[next[rangeOf(n)]++] = n;

    auto begin = sorted.begin();
    for (std::size_t range = 0; range < rangeCount; ++range) {
        const auto end = sorted.begin() + static_cast<std::ptrdiff_t>(next[range]);
        std::sort(begin, end);
        begin = end;
    }
    neighbours.swap(sorted);
}

}  // namespace Norvane::Ko::detail
