/*
 * Checks random yes-or-no draws and random indices by counting many draws from a fixed seed, so
 * the counts repeat as long as the generator does.
 */
#include "norvane/core/numeric/RandomDraws.h"

#include <gtest/gtest.h>

#include <vector>

#include "norvane/platform/RuntimeRandom.h"

namespace Norvane::Ko::detail {
namespace {

TEST(RandomDraws, BernoulliKeepsItsProbability)
{
    EXPECT_FALSE(RandomBernoulli(0.0));
    EXPECT_TRUE(RandomBernoulli(1.0));
    SeedRuntimeRandom(1);
    constexpr int draws = 200000;
    int hits = 0;
    for (int i = 0; i < draws; ++i)
        hits += RandomBernoulli(0.3);
    // The standard deviation of the count is about 205, so 1000 leaves nearly five of them.
    EXPECT_NEAR(hits, 0.3 * draws, 1000);
}

TEST(RandomDraws, IndexFillsTheWholeRangeEvenly)
{
    // The last two need several draws for each index.
    for (int n : {1, 7, 20000, 40000, 100000000}) {
        SCOPED_TRACE(n);
        SeedRuntimeRandom(1);
        constexpr int draws = 100000, parts = 5;
        std::vector<int> hits(parts);
        for (int i = 0; i < draws; ++i) {
            const int index = RandomIndex(n);
            ASSERT_GE(index, 0);
            ASSERT_LT(index, n);
            // Sorts the index into one of five equal parts of the range: for n = 7, index 6 falls
            // into part 4.
            ++hits[static_cast<std::size_t>(parts * static_cast<double>(index) / n)];
        }
        // A few indices cannot fill five parts evenly; for 7 the parts hold 2, 1, 2, 1 and 1 of
        // them.
        if (n < 1000) continue;
        for (int count : hits)
            EXPECT_NEAR(count, draws / parts, 700);
    }
    // An empty range gives 0, which is no valid index there.
    EXPECT_EQ(RandomIndex(0), 0);
}

}  // namespace
}  // namespace Norvane::Ko::detail
