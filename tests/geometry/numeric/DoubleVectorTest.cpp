/*
 * Checks a resizable vector of doubles by turning it into a std::vector and comparing entries
 * exactly, which works because the values are small whole numbers.
 */
#include "norvane/geometry/numeric/DoubleVector.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

std::vector<double> Entries(const DoubleVector& v)
{
    return {v.begin(), v.end()};
}

TEST(DoubleVector, SizesKeepOrClearTheEntries)
{
    DoubleVector v = {1, 2, 3};
    v.setSize(6);
    EXPECT_EQ(Entries(v), (std::vector<double>{1, 2, 3, 0, 0, 0}));
    v.resize(6);
    EXPECT_EQ(v[1], 2.0);
    v.setSize(2);
    EXPECT_EQ(Entries(v), (std::vector<double>{1, 2}));
    v.resize(2);
    EXPECT_EQ(Entries(v), (std::vector<double>{0, 0}));
    v.resize(-1);
    EXPECT_TRUE(v.isEmpty());
}

TEST(DoubleVector, CopiesAreIndependentAndMovesLeaveNothing)
{
    // The target starts with five entries, so these sizes cover assigning nothing, fewer, equally
    // many and more.
    for (const int n : {0, 3, 4, 5, 9}) {
        DoubleVector source(n);
        for (int i = 0; i < n; ++i)
            source[i] = i + 1;
        DoubleVector copy = source;
        // If the copy shared storage with the source, these writes would make the later maxAbs 1
        // instead of n.
        for (double& entry : copy)
            entry = -1.0;
        DoubleVector target = {7, 7, 7, 7, 7};
        target = source;
        EXPECT_EQ(Entries(target), Entries(source)) << n;
        target = std::move(source);
        EXPECT_EQ(target.size(), n);
        EXPECT_EQ(target.maxAbs(), n);
        EXPECT_TRUE(source.isEmpty());
    }
}

TEST(DoubleVector, Arithmetic)
{
    const DoubleVector a = {1, -2, 3}, b = {4, 5};
    // The left operand sets the length: a + b keeps the 3, b - a drops it.
    EXPECT_EQ(Entries(a + b), (std::vector<double>{5, 3, 3}));
    EXPECT_EQ(Entries(b - a), (std::vector<double>{3, 7}));
    EXPECT_EQ(Entries(2.0 * -a), (std::vector<double>{-2, 4, -6}));
    EXPECT_EQ(a.dot(b), -6.0);
    EXPECT_EQ(a.maxAbs(), 3.0);
}

}  // namespace
