/*
 * Checks the list that collects the places where two curves meet: that editing keeps records and
 * overlaps apart and in order, that the swap flag exchanges the roles of the two curves for
 * writing and reading alike, and how close a place must be to count as one already listed.
 */
#include "norvane/geometry/curves/IntersectionRecordList.h"

#include <gtest/gtest.h>

namespace {

const IntersectionRecord crossing = {{1, 2, 3}, 0.25, 7.0, 4, 8, 1e-10};
const OverlapRecord opposite = {RyGeInterval(0, 1), RyGeInterval(5, 6), {0, 0, 0}, {1, 0, 0}, false};

TEST(IntersectionRecordList, RecordsAndOverlapsKeepTheirOrder)
{
    IntersectionRecordList list;
    EXPECT_TRUE(list.isEmpty());
    list.append(crossing);
    list.append({{4, 4, 4}, 1, 1, 8, 4, 1e-10});
    list.appendOverlap(opposite);
    list.append({{5, 5, 5}, 2, 2, 2, 2, 1e-10});
    // The records have x = 1, 4, 5 here; the swap makes that 5, 4, 1 and the removal 5, 1, while
    // the overlap stays untouched.
    list.swapRecords(0, 2);
    list.removeAt(1);
    ASSERT_EQ(list.recordCount(), 2);
    EXPECT_EQ(list.getRecord(0).point.x, 5);
    EXPECT_EQ(list.getRecord(1).point.x, 1);
    EXPECT_EQ(list.getOverlap(0).end.x, 1);
    list.clear();
    EXPECT_TRUE(list.isEmpty());
}

TEST(IntersectionRecordList, SwapFlagExchangesTheCurves)
{
    IntersectionRecordList list;
    list.setSwapFlag(true);
    list.append(crossing);
    list.appendOverlap(opposite);

    // The writer reads back what it wrote.
    EXPECT_EQ(list.getRecord(0).paramThis, 0.25);
    EXPECT_EQ(list.getOverlap(0).start.x, 0);
    EXPECT_EQ(list.getOverlap(0).onThis.lower, 0);
    EXPECT_TRUE(list.hasRecord({1, 2, 3}, 0.25, 7.0, {}));

    list.setSwapFlag(false);
    EXPECT_EQ(list.getRecord(0).paramThis, 7.0);
    EXPECT_EQ(list.getRecord(0).codeThis, IntersectionCode::crossingNegative);
    // The curves run in opposite directions along the overlap, so seen from the other curve it
    // starts at the former end, x = 1.
    EXPECT_EQ(list.getOverlap(0).start.x, 1);
    EXPECT_EQ(list.getOverlap(0).onThis.lower, 5);
    EXPECT_FALSE(list.hasRecord({1, 2, 3}, 0.25, 7.0, {}));
}

TEST(IntersectionRecordList, SameRecordHasSamePointAndParameters)
{
    IntersectionRecordList list;
    list.append(crossing);
    EXPECT_TRUE(list.hasRecord({1, 2, 3 + 1e-11}, 0.25 + 9e-7, 7.0, {}));
    // Parameters match up to about 1e-6; the point has a finer bound, between 1e-11 and 1e-9.
    EXPECT_FALSE(list.hasRecord({1, 2, 3}, 0.25 + 1.1e-6, 7.0, {}));
    EXPECT_FALSE(list.hasRecord({1, 2, 3 + 1e-9}, 0.25, 7.0, {}));
}

}  // namespace
