/*
 * Solves square, wide and tall linear systems in place: the right side goes in and the solution
 * comes out in the same vector, which can change its length. Random systems are mostly built
 * backwards from a chosen solution, so the answer is known beforehand. Where SolveLinearSystem
 * reports failure and keeps its input, PseudoInverse returns no status and answers unusable input
 * with zeros.
 */
#include "norvane/geometry/numeric/LinearSystem.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

using namespace Norvane::Ko::detail;

namespace {

DoubleMatrix Matrix(int rows, int cols, const std::vector<double>& entries)
{
    DoubleMatrix m(rows, cols);
    // Entries are listed row by row: with three columns, index 4 goes to row 1, column 1.
    for (int i = 0; i < rows * cols; ++i)
        m(i / cols, i % cols) = entries[i];
    return m;
}

// The fixed seed makes a failing case repeatable, but the draws share one engine, so adding or
// reordering a draw changes the systems that follow.
struct RandomSystems {
    std::mt19937 engine{1};
    std::uniform_real_distribution<double> unit{-1.0, 1.0};

    DoubleVector vector(int n)
    {
        return DoubleVector(n).apply([&](double) { return unit(engine); });
    }
    DoubleMatrix matrix(int rows, int cols)
    {
        DoubleMatrix m(rows, cols);
        for (int i = 0; i < rows * cols; ++i)
            m(i / cols, i % cols) = unit(engine);
        return m;
    }
};

TEST(SolveLinearSystem, FindsTheSolutionThatTheSystemWasMadeFrom)
{
    RandomSystems random;
    for (int i = 0; i < 3000; ++i) {
        // The two remainders run through the 49 shapes from 1 x 1 to 7 x 7; i = 7, for instance,
        // gives one row and two columns.
        const int rows = 1 + i % 7, cols = 1 + (i / 7) % 7;
        const DoubleMatrix a = random.matrix(rows, cols);
        // The shortest solution has no part across the rows.
        const DoubleVector x =
            rows < cols ? a.transposeTimesVector(random.vector(rows)) : random.vector(cols);
        // The solver overwrites b, so c keeps the right side for PseudoInverse.
        DoubleVector b = a.timesVector(x), c = b;
        if (!SolveLinearSystem(a, b, 1e-4)) continue;  // nearly singular
        EXPECT_LT((b - x).maxAbs(), 1e-8) << rows << " x " << cols;
        PseudoInverse(a, c, 1e-4);
        EXPECT_LT((c - x).maxAbs(), 1e-8) << rows << " x " << cols;
    }
}

TEST(SolveLinearSystem, LeastSquaresLeavesAResidueAcrossTheColumns)
{
    RandomSystems random;
    for (int i = 0; i < 200; ++i) {
        const DoubleMatrix a = random.matrix(12, 3);
        const DoubleVector b = random.vector(12);
        DoubleVector x = b;
        ASSERT_TRUE(SolveLinearSystem(a, x, 1e-12));
        ASSERT_EQ(x.size(), 3);
        // At the least-squares solution the residue is perpendicular to the columns, so the
        // transposed matrix takes it to zero, although the residue itself is not zero.
        EXPECT_LT(a.transposeTimesVector(a.timesVector(x) - b).maxAbs(), 1e-12);
    }
}

TEST(SolveLinearSystem, FailsAndKeepsTheRightSide)
{
    const double nan = std::numeric_limits<double>::quiet_NaN();
    const struct {
        const char* what;
        DoubleMatrix a;
        DoubleVector b;
    } cases[] = {
        {"no matrix", {}, {}},
        {"wrong length", Matrix(2, 2, {1, 0, 0, 1}), {1, 2, 3}},
        {"singular", Matrix(2, 2, {1, 2, 2, 4}), {1, 2}},
        {"zero column without a tolerance", Matrix(2, 2, {0, 1, 0, 1}), {1, 2}},
        {"matrix not a number", Matrix(2, 2, {1, 0, 0, nan}), {1, 2}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        for (const double tol : {1e-12, 0.0, -1.0}) {
            DoubleVector b = c.b;
            EXPECT_FALSE(SolveLinearSystem(c.a, b, tol));
            EXPECT_EQ((b - c.b).maxAbs(), 0.0);
            // The subtraction takes the length of b, so an emptied b would pass the check above;
            // the size has to be compared separately.
            EXPECT_EQ(b.size(), c.b.size());
        }
    }
    DoubleVector notANumber = {nan, 1};
    EXPECT_FALSE(SolveLinearSystem(Matrix(2, 2, {1, 0, 0, 1}), notANumber, 1e-12));
}

TEST(PseudoInverse, DropsTheDirectionsThatASingularSystemLeavesOpen)
{
    RandomSystems random;
    for (int i = 0; i < 300; ++i) {
        // A matrix of rank 2, and the solution that lies in its row space.
        const int rows = 3 + i % 3, cols = 3 + (i / 3) % 3;
        const DoubleMatrix left = random.matrix(rows, 2), right = random.matrix(2, cols);
        DoubleMatrix a(rows, cols);
        for (int r = 0; r < rows; ++r) {
            for (int c = 0; c < cols; ++c)
                a(r, c) = left.row(r).dot(right.column(c));
        }
        const DoubleVector x = a.transposeTimesVector(random.vector(rows));
        DoubleVector b = a.timesVector(x);
        PseudoInverse(a, b, 1e-12);
        // The error is measured after multiplying by the matrix, so a part of it that the matrix
        // maps to zero does not count.
        EXPECT_LT((a.timesVector(b - x)).maxAbs(), 1e-5) << rows << " x " << cols;
    }
    // Every pair with sum 2 solves this system; (1, 1) is the shortest of them.
    DoubleVector b = {2, 2};
    PseudoInverse(Matrix(2, 2, {1, 1, 1, 1}), b, 1e-12);
    EXPECT_LT((b - DoubleVector{1, 1}).maxAbs(), 1e-14);

    // The assignment refills b and passes b itself on, so the answer lands there.
    PseudoInverse(Matrix(2, 3, {1, 0, 0, 0, 1, 0}), b = {1, 2, 3}, 1e-12);  // wrong length
    EXPECT_EQ(b.size(), 3);
    EXPECT_EQ(b.maxAbs(), 0.0);
    PseudoInverse(Matrix(2, 2, {1, 1, 1, 1}), b = {std::numeric_limits<double>::infinity(), 0}, 1e-12);
    EXPECT_EQ(b.maxAbs(), 0.0);
}

}  // namespace
