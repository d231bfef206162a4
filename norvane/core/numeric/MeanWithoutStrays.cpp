/*
 * Takes the value nine tenths up the sorted samples as a typical large one, and averages whatever
 * isn't larger than that value times the number of samples.
 */
#include "norvane/core/numeric/MeanWithoutStrays.h"

#include <algorithm>
#include <cstddef>
#include <limits>

namespace Norvane::Ko::detail {

double MeanWithoutStrays(const std::vector<double>& samples)
{
    if (samples.empty()) return 0.0;
    std::vector<double> sorted = samples;
    // For 19 samples of 1 and one of 100 this is place 18, a 1. The limit is 20, and the mean 1.
    const auto largeOne = sorted.begin() + static_cast<std::ptrdiff_t>(sorted.size() * 9 / 10);
    std::nth_element(sorted.begin(), largeOne, sorted.end());
    // When nearly all are 0, the few others are all that there is to tell.
    const double limit = *largeOne > 0.0 ? *largeOne * static_cast<double>(samples.size())
                                         : std::numeric_limits<double>::infinity();
    double sum = 0.0;
    std::size_t count = 0;
    for (const double sample : samples) {
        if (sample > limit) continue;
        sum += sample;
        ++count;
    }
    return sum / static_cast<double>(count);
}

}  // namespace Norvane::Ko::detail
