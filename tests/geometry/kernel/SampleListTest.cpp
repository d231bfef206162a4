/*
 * Checks a list of samples whose nodes keep their index while links give their order. Inserting
 * puts a node behind the current one and makes it current, so repeated insertion appends until the
 * current node is set back.
 */
#include "norvane/geometry/kernel/SampleList.h"

#include <gtest/gtest.h>

#include <array>

namespace {

std::vector<double> FirstValues(const SampleList& list)
{
    std::vector<double> values;
    // An empty list has no tail to walk to.
    if (list.count() > 0)
        list.forEachNode(0, list.tail(), [&](std::span<const double> node) { values.push_back(node[0]); });
    return values;
}

TEST(SampleList, NewNodesComeBetweenOldOnes)
{
    SampleList list;
    for (const double value : {0.0, 1.0, 2.0})
        list.insertAfterCurrent(std::array{value, -value});
    list.setCurrent(0);
    // The new node gets index 3, the next free one, but comes second in order. The tail is still
    // node 2.
    list.insertAfterCurrent(std::array{0.5, -0.5});
    EXPECT_EQ(FirstValues(list), (std::vector{0.0, 0.5, 1.0, 2.0}));
    EXPECT_EQ(list.current(), 3);
    EXPECT_EQ(list.tail(), 2);
    EXPECT_EQ(list.node(3)[1], -0.5);

    list.setCurrent(list.tail());
    for (int i = 3; i < 1000; ++i)
        list.insertAfterCurrent(std::array{double(i), 0.0});
    // The 4 nodes so far and 997 new ones.
    EXPECT_EQ(list.countNodes(0, list.tail()), 1001);
    EXPECT_EQ(list.node(list.tail())[0], 999.0);

    // Besides emptying the list, this lets nodes of four numbers follow nodes of two.
    list.reset(4);
    EXPECT_EQ(list.count(), 0);
    list.insertAfterCurrent(std::array{1.0, 2.0, 3.0, 4.0});
    EXPECT_EQ(FirstValues(list), std::vector{1.0});
}

TEST(SampleList, MiddleNodeIsTheEarlierOfTwo)
{
    SampleList list;
    for (const double value : {0.0, 1.0, 2.0, 3.0, 4.0})
        list.insertAfterCurrent({&value, 1});
    // For an even number of nodes the earlier of the middle two is taken: nodes 0 to 3 give 1.
    const int expected[] = {0, 0, 1, 1, 2};
    for (int last = 0; last < 5; ++last)
        EXPECT_EQ(list.middleNode(0, last), expected[last]) << last;
}

TEST(SampleList, TransformMovesPointsAndTurnsDerivatives)
{
    SampleList list;
    list.insertAfterCurrent(std::array{1.0, 2.0, 3.0, 4.0, 5.0, 6.0});
    list.insertAfterCurrent(std::array{0.0, 0.0, 0.0, 1.0, 0.0, 0.0});
    // Each node is a point followed by its derivative, and the offset applies to the point only:
    // (1, 2, 3) becomes (2 + 10, 1 + 20), while (4, 5, 6) becomes just (5, 4).
    DoubleMatrix dropZ(2, 3);  // and exchange x with y
    dropZ(0, 1) = dropZ(1, 0) = 1.0;
    list.transformAll(dropZ, {10.0, 20.0});
    EXPECT_EQ(list.dimension(), 4);
    const std::span<const double> node = list.node(0);
    EXPECT_EQ(std::vector(node.begin(), node.end()), (std::vector{12.0, 21.0, 5.0, 4.0}));
    EXPECT_EQ(list.node(1)[3], 1.0);
    // Nodes shrink from six numbers to four, and their order must survive that.
    EXPECT_EQ(list.next(0), 1);
}

}  // namespace
