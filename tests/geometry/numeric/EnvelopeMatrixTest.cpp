/*
 * Solves symmetric systems whose rows are stored from a given first column up to the diagonal. A
 * right side made from a known solution must lead back to it once factorize has succeeded.
 * Matrices that are not positive definite must be refused.
 */
#include "norvane/geometry/numeric/EnvelopeMatrix.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

namespace Norvane::Ko::detail {
namespace {

TEST(EnvelopeMatrix, SolvesABandWithALongRowBelow)
{
    const std::vector<int> firstColumns = {0, 0, 1, 1, 3, 0};
    EnvelopeMatrix matrix(firstColumns);
    const int size = matrix.size();
    for (int i = 0; i < size; ++i) {
        for (int j = firstColumns[i]; j < i; ++j)
            matrix(i, j) = 1.0 / (1 + i + 2 * j);
        // Off-diagonal entries are at most 1/2, so five of them stay below the smallest diagonal,
        // 3, and the matrix is positive definite.
        matrix(i, i) = 3.0 + i;
    }
    const std::vector<double> expected = {1, -2, 3, 0, 5, -6};
    std::vector<double> b(size);
    for (int i = 0; i < size; ++i) {
        for (int j = 0; j < size; ++j) {
            const int row = std::max(i, j), column = std::min(i, j);
            if (column >= firstColumns[row]) b[i] += matrix(row, column) * expected[j];
        }
    }
    ASSERT_TRUE(matrix.factorize());
    matrix.solve(b);
    for (int i = 0; i < size; ++i)
        EXPECT_NEAR(b[i], expected[i], 1e-13);
}

TEST(EnvelopeMatrix, RefusesWhatIsNotPositiveDefinite)
{
    // Elimination leaves corner - 1 as the second pivot: 0, -0.5, -4 or NaN, none of them
    // positive.
    for (const double corner : {1.0, 0.5, -3.0, std::numeric_limits<double>::quiet_NaN()}) {
        EnvelopeMatrix matrix({0, 0});
        matrix(0, 0) = matrix(1, 0) = 1.0;
        matrix(1, 1) = corner;
        EXPECT_FALSE(matrix.factorize()) << corner;
    }
    EXPECT_FALSE(EnvelopeMatrix({0, 1}).factorize());
}

}  // namespace
}  // namespace Norvane::Ko::detail
