/*
 * Plays 10,000 random steps on FibHeap and on a sorted multiset of weights side by side. After
 * each step both must agree on the lightest weight and on being empty.
 */
#include "norvane/core/orientation/FibHeap.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

namespace Norvane::Ko::detail {
namespace {

TEST(FibHeap, TakesOutTheLightestEdge)
{
    std::mt19937 random(1);
    FibHeap heap;
    std::multiset<float> weights;
    for (int round = 0; round < 10000; ++round) {
        // Grows at first and shrinks later, with many equal weights.
        if (weights.empty() || random() % 10000 > static_cast<unsigned>(round)) {
            const float weight = static_cast<float>(random() % 1000);
            // `to` repeats the weight, which shows that an edge comes out whole. Among equal
            // weights any edge may come first, so `from` is not compared.
            heap.insert({round, static_cast<int>(weight), weight});
            weights.insert(weight);
        } else {
            const GraphEdge edge = heap.deleteMin();
            ASSERT_EQ(edge.weight, *weights.begin());
            ASSERT_EQ(edge.to, static_cast<int>(edge.weight));
            weights.erase(weights.begin());
        }
        ASSERT_EQ(heap.isEmpty(), weights.empty());
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
