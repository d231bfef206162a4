/*
 * Solves dense systems by elimination with row pivoting. Systems that are not square are first
 * turned into square ones through the products of their rows or columns, so `tol` then applies to
 * pivots that scale with the square of the entries. `PseudoInverse` takes the same path but falls
 * back on an eigenvalue decomposition where elimination fails.
 */
#include "norvane/geometry/numeric/LinearSystem.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "norvane/geometry/numeric/SymmetricEigen.h"

namespace Norvane::Ko::detail {
namespace {

/// The dot products of all rows with each other.
DoubleMatrix RowProducts(const DoubleMatrix& a)
{
    DoubleMatrix products(a.rows(), a.rows());
    for (int i = 0; i < a.rows(); ++i) {
        for (int j = 0; j <= i; ++j) {
            double sum = 0.0;
            for (int k = 0; k < a.cols(); ++k)
                sum += a(i, k) * a(j, k);
            products(i, j) = products(j, i) = sum;
        }
    }
    return products;
}

/// The dot products of all columns with each other.
DoubleMatrix ColumnProducts(const DoubleMatrix& a)
{
    DoubleMatrix products(a.cols(), a.cols());
    for (int k = 0; k < a.rows(); ++k) {
        for (int i = 0; i < a.cols(); ++i) {
            for (int j = 0; j < a.cols(); ++j)
                products(i, j) += a(k, i) * a(k, j);
        }
    }
    return products;
}

// The matrix is taken by value because elimination overwrites it, and `b` is assigned only at the
// end. `SolveTruncated` relies on finding it unchanged after a failure.
bool SolveSquare(DoubleMatrix a, DoubleVector& b, double tol)
{
    IntVector pivots;
    if (!GaussEliminate(a, pivots, tol)) return false;
    DoubleVector x = b;
    BackSubstitute(a, pivots, x);
    if (!x.isFinite()) return false;
    b = std::move(x);
    return true;
}

/// The part of the least-squares solution that lies along the eigenvectors with an eigenvalue above `tol`.
DoubleVector SolveTruncated(const DoubleMatrix& a, const DoubleVector& b, double tol)
{
    DoubleVector solution(a.cols()), eigenvalues;
    const DoubleVector projected = a.transposeTimesVector(b);
    DoubleMatrix vectors = ColumnProducts(a);
    if (!DecomposeSymmetric(vectors, eigenvalues)) return solution;
    // For rows (1, 1) and (1, 1) with `b` = (2, 2), the eigenvalues are 4 and 0. Only the
    // direction along (1, 1) counts, and the solution is (1, 1).
    for (int k = 0; k < a.cols(); ++k) {
        if (!(eigenvalues[k] > tol)) continue;
        const DoubleVector direction = vectors.column(k);
        solution += (projected.dot(direction) / eigenvalues[k]) * direction;
    }
    return solution.isFinite() ? solution : DoubleVector(a.cols());
}

}  // namespace

bool GaussEliminate(DoubleMatrix& a, IntVector& pivots, double tol)
{
    const int n = a.rows();
    if (n == 0 || !a.isSquare()) return false;
    pivots.assign(n, -1);
    for (int j = 0; j < n; ++j) {
        double largest = 0.0;
        for (int i = j; i < n; ++i) {
            if (std::abs(a(i, j)) > largest) {
                largest = std::abs(a(i, j));
                pivots[j] = i;
            }
        }
        // The pivot index stays -1 in a column of zeros, which is thus refused even when `tol` is
        // 0.
        if (pivots[j] < 0 || tol > largest) return false;
        double* pivotRow = &a(j, 0);
        // Whole rows are swapped, including the factors left of the diagonal, so that
        // `BackSubstitute` can apply the swaps as it goes.
        if (pivots[j] > j) std::swap_ranges(pivotRow, pivotRow + n, &a(pivots[j], 0));

        // The upper factor gets an implied diagonal of ones; the pivots stay in the lower one.
        // Rows (1, 3) and (2, 4) become (2, 2) and (1, 1), with pivots 1, 1.
        for (int k = j + 1; k < n; ++k)
            pivotRow[k] /= pivotRow[j];
        for (int i = j + 1; i < n; ++i) {
            double* row = &a(i, 0);
            const double factor = row[j];
            for (int k = j + 1; k < n; ++k)
                row[k] -= factor * pivotRow[k];
        }
    }
    return true;
}

void BackSubstitute(const DoubleMatrix& factors, const IntVector& pivots, DoubleVector& b)
{
    const int n = factors.rows();
    b.setSize(n);
    for (int i = 0; i < n; ++i) {
        // With those factors, `b` = (4, 6) is swapped to (6, 4), becomes (3, 1) going down and (1,
        // 1) going up.
        std::swap(b[i], b[pivots[i]]);
        for (int k = 0; k < i; ++k)
            b[i] -= factors(i, k) * b[k];
        b[i] /= factors(i, i);
    }
    for (int i = n - 2; i >= 0; --i) {
        for (int k = i + 1; k < n; ++k)
            b[i] -= factors(i, k) * b[k];
    }
}

bool SolveLinearSystem(const DoubleMatrix& a, DoubleVector& b, double tol)
{
    if (a.cols() == 0 || b.size() != a.rows()) return false;
    if (a.isSquare()) return SolveSquare(a, b, tol);
    if (a.rows() < a.cols()) {
        if (!SolveSquare(RowProducts(a), b, tol)) return false;
        // The row (3, 4) with `b` = 10 gives 10 / 25 = 0.4 and then (1.2, 1.6).
        b = a.transposeTimesVector(b);
    } else {
        DoubleVector x = a.transposeTimesVector(b);
        if (!SolveSquare(ColumnProducts(a), x, tol)) return false;
        b = std::move(x);
    }
    return true;
}

void PseudoInverse(const DoubleMatrix& a, DoubleVector& b, double tol)
{
    if (b.size() != a.rows()) {
        b.assign(a.cols(), 0.0);
    } else if (a.rows() < a.cols()) {
        // The product is square, so the recursion goes one level deep.
        PseudoInverse(RowProducts(a), b, tol);
        b = a.transposeTimesVector(b);
    } else if (a.rows() > a.cols()) {
        b = a.transposeTimesVector(b);
        PseudoInverse(ColumnProducts(a), b, tol);
    } else if (!SolveSquare(a, b, tol)) {
        b = SolveTruncated(a, b, tol);
    }
}

}  // namespace Norvane::Ko::detail
