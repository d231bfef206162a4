#pragma once

#include <cstddef>
#include <optional>
#include <vector>

namespace Norvane::Ko::detail {

/// The upper end of the stretch of length `window` that holds most of the values, the lowest of several. A
/// sample of 100,000 stands for longer lists. Nothing without values.
std::optional<double> DensestWindowValue(std::vector<double> values, double window);

/// The places of counts that exceed `minCount`, and the mean of the ten counts around them by `ratio` times
/// the standard deviation of these, which itself must exceed `minSigma`. Peaks lie at least 5 places apart.
std::vector<std::size_t> FindHistogramPeaks(const std::vector<int>& counts, double minCount, float minSigma,
                                            float ratio);

}  // namespace Norvane::Ko::detail
