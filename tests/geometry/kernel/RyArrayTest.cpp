/*
 * Checks the growth, insertion, removal and assignment of RyArray. Physical length is the room and
 * logical length the number of elements; the tests pin down exact values of the first, because the
 * growth rule depends on the size in bytes.
 */
#include "norvane/geometry/kernel/RyArray.h"

#include <gtest/gtest.h>

#include <numeric>

#include "norvane/geometry/kernel/Vectors.h"

namespace {

RyArray<double> Counting(int length)
{
    // The constructor only makes room. The logical length must be set before there are elements to
    // fill.
    RyArray<double> result(length);
    result.setLogicalLength(length);
    std::iota(result.begin(), result.end(), 0.0);
    return result;
}

std::vector<double> Contents(const RyArray<double>& array)
{
    return {array.begin(), array.end()};
}

TEST(RyArray, PhysicalLengthFollowsTheGrowthRule)
{
    RyArray<double> empty;
    empty.append(1.0);
    EXPECT_EQ(empty.physicalLength(), 8);

    // Room doubles up to 64 KB and then grows by 64 KB a time. 8192 doubles are just 64 KB and
    // still double; 10000 take more and get 8192 added.
    const std::pair<int, int> grownTo[] = {{2048, 4096}, {8192, 16384}, {10000, 18192}};
    for (const auto& [full, grown] : grownTo) {
        RyArray<double> array = Counting(full);
        array.append(1.0);
        EXPECT_EQ(array.physicalLength(), grown);
    }
    RyArray<RyGePoint3d> points(2731);
    points.setLogicalLength(2731);
    points.append({1, 2, 3});
    // 2731 points of 24 bytes are just over 64 KB, so 65536 / 24 = 2730 are added.
    EXPECT_EQ(points.physicalLength(), 5461);

    points.removeAll();
    points.setPhysicalLength(0);
    for (int i = 0; i < 3000000; ++i)
        points.append({1, 2, 3});
    // Starting from no room, doubling leads to 4096, and 1098 steps of 2730 then lead to 3001636.
    EXPECT_EQ(points.physicalLength(), 3001636);

    RyArray<double> short100 = Counting(100);
    short100.append(Counting(5));
    // The 105 elements get room for 100 + 8, not for twice 100.
    EXPECT_EQ(short100.physicalLength(), 108);
}

TEST(RyArray, InsertAndAppendOfItsOwnElements)
{
    RyArray<double> array = Counting(3);
    // The value comes from the array itself, which has to grow and shift for it. It must be taken
    // before that happens.
    array.insertAt(0, array.at(2));
    EXPECT_EQ(Contents(array), (std::vector<double>{2, 0, 1, 2}));
    array.append(array);
    EXPECT_EQ(Contents(array), (std::vector<double>{2, 0, 1, 2, 2, 0, 1, 2}));
}

TEST(RyArray, Removal)
{
    RyArray<double> array = Counting(10);
    // Both ends are included, so the elements at 2, 3 and 4 go.
    array.removeSubArray(2, 4);
    EXPECT_EQ(Contents(array), (std::vector<double>{0, 1, 5, 6, 7, 8, 9}));
    // An end beyond the array is cut back to the last element, which leaves 0 and 1.
    array.removeSubArray(2, 99);
    array.removeAt(0);
    EXPECT_EQ(Contents(array), (std::vector<double>{1}));
    array.removeAt(0);
    // Removing from an empty array does nothing.
    array.removeAt(0);
    EXPECT_TRUE(array.isEmpty());
}

TEST(RyArray, AssignmentKeepsRoomAndGrowthLength)
{
    RyArray<double> target(10, 3);
    target = Counting(4);
    EXPECT_EQ(Contents(target), (std::vector<double>{0, 1, 2, 3}));
    // The growth length belongs to the target and isn't taken over from the source.
    EXPECT_EQ(target.growLength(), 3);
}

TEST(RyArray, LengthsThatMakeNoSense)
{
    // A growth length of 0 must not keep the array from growing.
    RyArray<double> array(0, 0);
    array.append(1.0);
    array.setLogicalLength(-1);
    EXPECT_EQ(array.logicalLength(), 0);
    array.setPhysicalLength(-5);
    EXPECT_EQ(array.physicalLength(), 0);
    // Elements that appear by lengthening are zero, also when the room was given up before.
    array.setLogicalLength(3);
    EXPECT_EQ(Contents(array), (std::vector<double>{0, 0, 0}));
}

}  // namespace
