/*
 * Small hand-made inputs fix the exact limits of two searches: FindHistogramPeaks, which returns
 * the indices of outstanding counts, and DensestWindowValue, which returns the upper end of the
 * fullest window of a given width. The two tests share nothing, and only the last check uses a
 * large random set.
 */
#include "norvane/Algorithm/building/HistogramPeaks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace Norvane::Ko::detail {
namespace {

/// A histogram of 40 counts that are all 0 but some.
std::vector<int> CountsWith(const std::vector<std::pair<int, int>>& placesAndCounts)
{
    // A place must be below 40, as the index is not checked.
    std::vector<int> counts(40);
    for (const auto& [place, count] : placesAndCounts)
        counts[place] = count;
    return counts;
}

TEST(HistogramPeaks, StandOutFromTheirSurroundings)
{
    struct Case {
        const char* what;
        std::vector<int> counts;
        double minCount;
        std::vector<std::size_t> peaks;
    };
    // Pairs of cases enclose a limit: 33 is too little and 34 enough, and of equal peaks 3 apart
    // only the first stays, while 5 apart both do. A count equal to the least count is not enough.
    const Case cases[] = {
        {"no histogram", {}, 0, {}},
        {"level", std::vector<int>(40, 500), 0, {}},
        {"hardly any spread", CountsWith({{20, 33}}), 0, {}},
        {"just enough", CountsWith({{20, 34}}), 0, {20}},
        {"not more than the least count", CountsWith({{20, 50}}), 50, {}},
        {"the only entry", {100}, 0, {0}},
        {"three apart", CountsWith({{13, 100}, {16, 100}}), 0, {13}},
        {"five apart", CountsWith({{13, 100}, {18, 100}}), 0, {13, 18}},
        {"at both ends", CountsWith({{0, 100}, {39, 100}}), 0, {0, 39}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(FindHistogramPeaks(c.counts, c.minCount, 10.0F, 1.1F), c.peaks);
    }
}

TEST(HistogramPeaks, DensestWindow)
{
    EXPECT_FALSE(DensestWindowValue({}, 1.0));
    EXPECT_EQ(DensestWindowValue({7.0}, 1.0), 7.0);
    // The windows from 1 to 2 and from 8.5 to 9 hold two values each. The lower one wins, and both
    // of its ends count.
    EXPECT_EQ(DensestWindowValue({9.0, 1.0, 8.5, 2.0, 20.0}, 1.0), 2.0) << "the lowest of two";
    EXPECT_EQ(DensestWindowValue({3.0, 3.0, 3.0, 1.0, 2.0}, 1.0), 3.0) << "equal values all count";

    std::vector<double> heights(150'000);
    std::mt19937 random;
    std::ranges::generate(heights, [&] { return static_cast<double>(random()) / 4294967296.0; });
    std::fill_n(heights.begin(), heights.size() / 10, 0.25);
    // A tenth of the values are exactly 0.25, so the fullest window contains it and ends between
    // 0.25 and 0.251.
    EXPECT_NEAR(DensestWindowValue(heights, 0.001).value(), 0.2505, 0.0005) << "a sample will do";
}

}  // namespace
}  // namespace Norvane::Ko::detail
