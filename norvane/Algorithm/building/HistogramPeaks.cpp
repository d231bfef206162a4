/*
 * Finds where values crowd together, in two independent ways: DensestWindowValue slides a window
 * over sorted raw values, while FindHistogramPeaks compares each count with the mean and spread of
 * its neighbours and then thins out peaks that lie close together.
 */
#include "norvane/Algorithm/building/HistogramPeaks.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>

#include "norvane/core/numeric/RandomDraws.h"

namespace Norvane::Ko::detail {

namespace {

std::vector<double> SampleOf(const std::vector<double>& values, std::size_t size)
{
    std::mt19937& random = SharedRandomEngine();
    // The fixed seed makes equal input give equal results, but it also restarts the shared engine
    // for whoever draws next.
    random.seed(1);
    std::vector<double> sample(size);
    for (double& value : sample)
        value = values[random() % static_cast<std::uint32_t>(values.size())];
    return sample;
}

/// Of peaks nearby only one stays: the one whose surroundings before it stand out more.
std::vector<std::size_t> MergeClosePeaks(const std::vector<float>& deviations,
                                         const std::vector<std::size_t>& peaks)
{
    constexpr std::size_t apart = 5;
    const auto deviationBefore = [&](std::size_t i) { return deviations[i - std::min(i, apart)]; };
    std::vector<std::size_t> kept;
    for (const std::size_t peak : peaks) {
        bool isMerged = false;
        for (std::size_t& other : kept) {
            // Peaks come in ascending order, so the unsigned difference can't wrap. If 14 has
            // replaced 10, a peak at 18 merges too; if 10 has stayed, 18 is kept.
            if (peak - other >= apart) continue;
            isMerged = true;
            if (deviationBefore(peak) > deviationBefore(other)) other = peak;
        }
        if (!isMerged) kept.push_back(peak);
    }
    return kept;
}

}  // namespace

// Returns the upper end of the fullest window, the lowest one on a tie, and nothing for no values.
// For 1, 2, 2.5, 3, 7 and a window of 1 that is 3. The window must not be negative, or `first`
// could run past the value.
std::optional<double> DensestWindowValue(std::vector<double> values, double window)
{
    constexpr std::size_t mostValues = 100'000;
    if (values.size() >= mostValues) values = SampleOf(values, mostValues);
    std::ranges::sort(values);

    std::optional<double> densest;
    std::size_t first = 0, last = 0, best = 0;
    for (const double value : values) {
        while (values[first] < value - window)
            ++first;
        while (last < values.size() && values[last] <= value)
            ++last;
        if (last - first <= best) continue;
        best = last - first;
        densest = value;
    }
    return densest;
}

std::vector<std::size_t> FindHistogramPeaks(const std::vector<int>& counts, double minCount, float minSigma,
                                            float ratio)
{
    constexpr std::size_t margin = 5, windowSize = 2 * margin;
    std::vector<float> padded(counts.size() + windowSize);
    std::ranges::copy(counts, padded.begin() + margin);

    std::vector<std::size_t> peaks;
    std::vector<float> deviations;
    // The window covers five bins before, the bin itself and four after, with zeros beyond the
    // ends. A lone count of 10 has mean 1, sigma 3 and deviation 9, so it passes for ratios below
    // 3.
    for (std::size_t i = 0; i < counts.size(); ++i) {
        const std::span<const float> window(&padded[i], windowSize);
        float sum = 0.0F, squares = 0.0F;
        for (const float count : window)
            sum += count;
        const float mean = sum / windowSize;
        for (const float count : window)
            squares += (mean - count) * (mean - count);
        const float sigma = std::sqrt(squares / windowSize);
        const float deviation = padded[i + margin] - mean;
        deviations.push_back(deviation);
        if (deviation > 0.0F && sigma > minSigma && deviation > sigma * ratio && counts[i] > minCount)
            peaks.push_back(i);
    }
    return MergeClosePeaks(deviations, peaks);
}

}  // namespace Norvane::Ko::detail
