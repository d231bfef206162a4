#pragma once

#include <vector>

namespace Norvane::Ko::detail {

/// The deviation of the whole population: the squares are divided by their count.
double StandardDeviation(const std::vector<double>& values);

}  // namespace Norvane::Ko::detail
