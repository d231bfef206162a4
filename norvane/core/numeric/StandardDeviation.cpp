/*
 * Two passes, first for the mean and then for the squares about it: 1 and 3 give 1. Without values
 * 0 / 0 makes the result NaN.
 */
#include "norvane/core/numeric/StandardDeviation.h"

#include <cmath>

namespace Norvane::Ko::detail {

double StandardDeviation(const std::vector<double>& values)
{
    const double count = static_cast<double>(values.size());
    double sum = 0.0;
    for (double x : values)
        sum += x;
    const double mean = sum / count;
    double squares = 0.0;
    for (double x : values)
        squares += (x - mean) * (x - mean);
    return std::sqrt(squares / count);
}

}  // namespace Norvane::Ko::detail
