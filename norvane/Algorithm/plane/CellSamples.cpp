#include "norvane/Algorithm/plane/CellSamples.h"

#include <algorithm>
#include <utility>

namespace Norvane::Ko::detail {

std::vector<std::size_t> NearestTo(std::size_t start, const std::vector<RyGePoint3d>& points,
                                   std::size_t count)
{
    std::vector<std::pair<double, std::size_t>> distances;
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (i != start) distances.emplace_back((points[i] - points[start]).lengthSquared(), i);
    }
    count = std::min(count, distances.size());
    std::partial_sort(distances.begin(), distances.begin() + static_cast<std::ptrdiff_t>(count),
                      distances.end());
    std::vector<std::size_t> nearest(count);
    std::transform(distances.begin(), distances.begin() + static_cast<std::ptrdiff_t>(count), nearest.begin(),
                   [](const auto& neighbour) { return neighbour.second; });
    return nearest;
}

}  // namespace Norvane::Ko::detail
