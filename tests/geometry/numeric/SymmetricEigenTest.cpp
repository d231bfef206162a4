/*
 * Checks DecomposeSymmetric on random symmetric matrices and on input that is not finite. The
 * function works in place: the matrix goes in as the first argument and comes back as eigenvectors
 * in columns, with the eigenvalue of column k at values[k]. The first test therefore keeps the
 * original to multiply with.
 */
#include "norvane/geometry/numeric/SymmetricEigen.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

using namespace Norvane::Ko::detail;

namespace {

TEST(DecomposeSymmetric, VectorsStaySquareToEachOtherAndOnlyStretch)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(-1, 1);
    for (int i = 0; i < 2000; ++i) {
        const int n = 1 + i % 8;
        const double size = std::pow(10.0, 6 * unit(random));
        const int rank = i % 3 == 0 ? n / 2 : n;  // equal eigenvalues as well
        DoubleMatrix a(n, n);
        for (int k = 0; k < rank; ++k) {
            const DoubleVector v = DoubleVector(n).apply([&](double) { return unit(random); });
            // Adding v times its own transpose keeps the matrix symmetric. With fewer than n such
            // terms the eigenvalue 0 remains, and for n = 1 the rank can be 0, which tests a zero
            // matrix.
            for (int r = 0; r < n; ++r) {
                for (int c = 0; c < n; ++c)
                    a(r, c) += size * v[r] * v[c];
            }
        }
        DoubleMatrix vectors = a;
        DoubleVector values;
        ASSERT_TRUE(DecomposeSymmetric(vectors, values));
        for (int k = 0; k < n; ++k) {
            const DoubleVector v = vectors.column(k);
            EXPECT_LT((a.timesVector(v) - values[k] * v).maxAbs(), 1e-12 * (1.0 + size));
            for (int j = 0; j <= k; ++j)
                EXPECT_NEAR(v.dot(vectors.column(j)), j == k, 1e-13);
        }
    }
}

TEST(DecomposeSymmetric, FailsOnWhatIsNotFinite)
{
    for (const double bad :
         {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()})
    {
        for (int place = 0; place < 9; ++place) {
            DoubleMatrix a(3, 3);
            // Both mirrored entries are set to keep the symmetry: place 5 is row 1, column 2, and
            // its mirror is row 2, column 1.
            a(place / 3, place % 3) = a(place % 3, place / 3) = bad;
            DoubleVector values;
            EXPECT_FALSE(DecomposeSymmetric(a, values)) << place;
        }
    }
    DoubleMatrix none;
    DoubleVector values;
    EXPECT_TRUE(DecomposeSymmetric(none, values));
}

}  // namespace
