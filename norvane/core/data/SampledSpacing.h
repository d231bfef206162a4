#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

#include "norvane/core/numeric/MeanWithoutStrays.h"
#include "norvane/core/numeric/RandomDraws.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Mean distance of points to their `k` nearest points, themselves among them, from `samples` random points,
/// which are the same at every call. `pointAt`(i) answers point i, and `findNearest`(p, count, found)
/// replaces `found` by the points nearest to `p`.
template <class PointAt, class FindNearest>
double SampledSpacing(std::size_t pointCount, std::size_t samples, std::size_t k, const PointAt& pointAt,
                      const FindNearest& findNearest)
{
    // More samples than the most, or than there are points, would only take time.
    constexpr std::size_t fewest = 100, usual = 1000, most = 1'000'000;
    if (pointCount < 2 || k == 0) return 0.0;
    if (pointCount == 2) return pointAt(0).distanceTo(pointAt(1));
    std::mt19937& random = SharedRandomEngine();
    random.seed(1);
    std::vector<double> sums;
    std::vector<RyGePoint3d> nearest;
    for (std::size_t i = std::clamp(samples, fewest, std::clamp(pointCount, usual, most)); i > 0; --i) {
        const RyGePoint3d p = pointAt(random() % pointCount);
        findNearest(p, std::min(k, pointCount - 1), nearest);
        double sum = 0.0;
        for (const RyGePoint3d& neighbour : nearest)
            sum += p.distanceTo(neighbour);
        if (sum > 0.0) sums.push_back(sum);  // rays that hit nothing lie in one place
    }
    return MeanWithoutStrays(sums) / static_cast<double>(k);
}

}  // namespace Norvane::Ko::detail
