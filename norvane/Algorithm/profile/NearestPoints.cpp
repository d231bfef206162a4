/*
 * Stores the neighbours of all points in one flat table, `count_` entries for each point.
 */
#include "norvane/Algorithm/profile/NearestPoints.h"

#include <algorithm>

#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

// A point isn't its own neighbour: 5 points get 4 each. The spare entry keeps `of` within the
// table when `count_` is 0.
NearestPoints::NearestPoints(const std::vector<RyGePoint2d>& points)
    : count_(points.empty() ? 0 : std::min<std::size_t>(20, points.size() - 1)),
      indices_(points.size() * count_ + 1)
{
    KNNProducer index(&points);
    index.SetK(count_);
    std::vector<std::size_t> found;
    for (const std::size_t i : index.spatialOrder()) {
        index.ProduceKNN(i, found, false);
        std::ranges::copy(found, indices_.begin() + static_cast<std::ptrdiff_t>(i * count_));
    }
}

}  // namespace Norvane::Ko::detail
