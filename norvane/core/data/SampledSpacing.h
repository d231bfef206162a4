#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

#include "norvane/core/numeric/MeanWithoutStrays.h"
#include "norvane/core/numeric/RandomDraws.h"

namespace Norvane::Ko::detail {

/// Mean distance of points to their `k` nearest neighbours, from `samples` random points, which are the same
/// at every call. `sumOfDistances`(i) adds up the distances of point i to its neighbours.
template <class SumOfDistances>
double SampledSpacing(std::size_t pointCount, std::size_t samples, std::size_t k,
                      const SumOfDistances& sumOfDistances)
{
    // More samples than the most would only take time.
    constexpr std::size_t fewest = 100, most = 1'000'000;
    std::mt19937& random = SharedRandomEngine();
    random.seed(1);
    std::vector<double> sums(std::clamp(samples, fewest, most));
    for (double& sum : sums)
        sum = sumOfDistances(random() % pointCount);
    return MeanWithoutStrays(sums) / static_cast<double>(k);
}

}  // namespace Norvane::Ko::detail
