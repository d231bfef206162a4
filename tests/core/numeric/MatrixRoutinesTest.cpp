/*
 * Checks inversion, eigenvectors and the plane normal of a covariance on small matrices stored row
 * by row. Random matrices are judged by multiplying back instead of by stored results, so the
 * checks lean on `MultiplyMatrices` and `TransposeMatrix` as well.
 */
#include "norvane/core/numeric/MatrixRoutines.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

namespace Norvane::Ko::detail {
namespace {

std::vector<double> RandomMatrix(std::size_t rows, std::size_t columns)
{
    // The fixed seed makes each call with the same size return the same matrix.
    std::mt19937 engine(7);
    std::uniform_real_distribution<double> value(-1.0, 1.0);
    std::vector<double> matrix(rows * columns);
    std::generate(matrix.begin(), matrix.end(), [&] { return value(engine); });
    return matrix;
}

// `n` is the size the factors share, the columns of `a` and the rows of `b`; the other sizes
// follow from the lengths, which must be multiples of `n`.
std::vector<double> Product(const std::vector<double>& a, const std::vector<double>& b, std::size_t n)
{
    std::vector<double> c(a.size() / n * (b.size() / n));
    MultiplyMatrices(a.data(), b.data(), c.data(), a.size() / n, n, b.size() / n);
    return c;
}

void ExpectIdentity(const std::vector<double>& matrix, int n, double tolerance)
{
    for (int i = 0; i < n; ++i) {
        for (int j = 0; j < n; ++j)
            EXPECT_NEAR(matrix[i * n + j], i == j ? 1.0 : 0.0, tolerance);
    }
}

TEST(MatrixRoutines, InvertMatrix)
{
    for (int n : {1, 2, 6, 10, 13}) {
        SCOPED_TRACE(n);
        const std::vector<double> a = RandomMatrix(n, n);
        // The inverse overwrites its input, so the original is kept for the product.
        std::vector<double> inverse = a;
        ASSERT_EQ(InvertMatrix(inverse.data(), n), 1);
        ExpectIdentity(Product(a, inverse, n), n, 1e-10);
    }
    // With zeros on the diagonal this can only be eliminated by exchanging rows or columns; it is
    // its own inverse.
    double swap[4] = {0, 1, 1, 0};
    EXPECT_EQ(InvertMatrix(swap, 2), 1);
    EXPECT_EQ(std::vector<double>(swap, swap + 4), (std::vector<double>{0, 1, 1, 0}));
}

TEST(MatrixRoutines, InvertMatrixReportsASingularMatrix)
{
    // The second row is twice the first, so the determinant 1 * 4 - 2 * 2 is 0. The message is
    // compared letter by letter, and a change of its wording has to be made here too.
    double singular[4] = {1, 2, 2, 4};
    testing::internal::CaptureStderr();
    EXPECT_EQ(InvertMatrix(singular, 2), 0);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "invers is not availble!\n");
}

TEST(MatrixRoutines, SymmetricEigenDecompose)
{
    for (int n : {2, 3, 8}) {
        SCOPED_TRACE(n);
        const std::vector<double> half = RandomMatrix(n, n);
        std::vector<double> transposed(n * n), vectors(n * n), eigenvalues(n);
        TransposeMatrix(half.data(), transposed.data(), n, n);
        // A matrix times its own transpose is symmetric, as the decomposition requires.
        const std::vector<double> a = Product(half, transposed, n);
        std::vector<double> work = a;
        ASSERT_TRUE(SymmetricEigenDecompose(work.data(), n, eigenvalues.data(), vectors.data(), 1e-13));

        const std::vector<double> turned = Product(a, vectors, n);
        // Eigenvectors are the columns: for n = 3, element 5 is in row 1 and column 2 and belongs
        // to eigenvalue 2.
        for (int i = 0; i < n * n; ++i)
            EXPECT_NEAR(turned[i], eigenvalues[i % n] * vectors[i], 1e-12);
        TransposeMatrix(vectors.data(), transposed.data(), n, n);
        ExpectIdentity(Product(transposed, vectors, n), n, 1e-13);
    }
}

TEST(MatrixRoutines, SymmetricEigenDecomposeGivesUpOnAnUnreachableTolerance)
{
    double a[4] = {2, 0, 0, 5}, eigenvalues[2], vectors[4];
    EXPECT_TRUE(SymmetricEigenDecompose(a, 2, eigenvalues, vectors, 1e-12));
    // The matrix is diagonal already, yet a tolerance of 0 is never met, so callers must pass a
    // positive one. The eigenvalues still read 2 and 5, in the order of the diagonal.
    EXPECT_FALSE(SymmetricEigenDecompose(a, 2, eigenvalues, vectors, 0.0));
    EXPECT_EQ(eigenvalues[0], 2.0);
    EXPECT_EQ(eigenvalues[1], 5.0);
}

TEST(MatrixRoutines, PlaneNormalFromCovarianceTakesTheFirstOfEqualSpreads)
{
    // The spread is 1 along both x and z, and 3 along y; of the equal smallest ones x comes first.
    double cov[9] = {1, 0, 0, 0, 3, 0, 0, 0, 1};
    RyGeVector3d normal;
    double spread = 0.0;
    PlaneNormalFromCovariance(cov, normal, spread);
    EXPECT_EQ(normal, (RyGeVector3d{1, 0, 0}));
    EXPECT_EQ(spread, 1.0);
}

}  // namespace
}  // namespace Norvane::Ko::detail
