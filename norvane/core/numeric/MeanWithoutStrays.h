#pragma once

#include <vector>

namespace Norvane::Ko::detail {

/// The mean of samples that are not negative. Those so large that a single one would outweigh all usual ones
/// don't count: one point far outside a cloud must not spoil what the others tell. 0 without samples.
double MeanWithoutStrays(const std::vector<double>& samples);

}  // namespace Norvane::Ko::detail
