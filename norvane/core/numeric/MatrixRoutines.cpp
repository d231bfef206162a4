/*
 * Arithmetic on dense matrices that callers hold as plain arrays. The eigenvalue search starts
 * from unit vectors, then looks up the largest entry below the diagonal and rotates it to 0, over
 * and over, until that entry is below the tolerance or the rotations run out. The inversion brings
 * the largest remaining entry onto the diagonal, eliminates with it, and finally undoes its swaps
 * backwards. Both work inside the array they are given, so a caller who still needs the matrix
 * must pass a copy.
 */
#include "norvane/core/numeric/MatrixRoutines.h"

#include <cmath>
#include <cstdio>
#include <memory>
#include <new>
#include <utility>

namespace Norvane::Ko::detail {

namespace {

struct Pivot {
    int row = 0, column = 0;
    double magnitude = 0.0;
};

/// The first of the largest entries below the diagonal.
Pivot LargestOffDiagonal(const double* a, int n)
{
    // For n = 1 this place lies outside the matrix. Its magnitude of 0 ends the search before
    // anything reads it, as long as `eps` is positive.
    Pivot largest{1, 0, 0.0};
    for (int i = 1; i < n; ++i) {
        for (int j = 0; j < i; ++j) {
            const double magnitude = std::abs(a[i * n + j]);
            if (magnitude > largest.magnitude) largest = {i, j, magnitude};
        }
    }
    return largest;
}

/// (x, y) turned by the angle of cosine `cn` and sine `sn`.
void Turn(double& x, double& y, double cn, double sn)
{
    const double oldX = x;
    x = oldX * cn + y * sn;
    y = y * cn - oldX * sn;
}

/// One Jacobi rotation: brings the entry (p, q) to 0 and turns the eigenvectors along.
void RotateAway(double* a, double* vectors, int n, int p, int q)
{
    const double app = a[p * n + p], aqq = a[q * n + q], apq = a[p * n + q];
    // `omega` becomes the sine of twice the angle, and `sn` and `cn` follow from the half-angle
    // formulas. For app = aqq = 2 and apq = 1, omega is -1, sn about -0.707 and cn about 0.707,
    // which leaves 1 and 3 on the diagonal.
    const double x = -apq, y = (aqq - app) / 2.0;
    double omega = x / std::sqrt(x * x + y * y);
    if (y < 0.0) omega = -omega;
    const double sn = omega / std::sqrt(2.0 * (1.0 + std::sqrt(1.0 - omega * omega)));
    const double cn = std::sqrt(1.0 - sn * sn);

    a[p * n + p] = app * cn * cn + aqq * sn * sn + apq * omega;
    a[q * n + q] = app * sn * sn + aqq * cn * cn - apq * omega;
    a[p * n + q] = a[q * n + p] = 0.0;
    // Rows and columns p and q must both be turned to keep the matrix symmetric. The four entries
    // where they cross are skipped, since they are already final.
    for (int j = 0; j < n; ++j) {
        if (j != p && j != q) Turn(a[p * n + j], a[q * n + j], cn, sn);
    }
    for (int i = 0; i < n; ++i) {
        if (i != p && i != q) Turn(a[i * n + p], a[i * n + q], cn, sn);
    }
    for (int i = 0; i < n; ++i)
        Turn(vectors[i * n + p], vectors[i * n + q], cn, sn);
}

/// The first of the largest entries from row and column `k` on.
Pivot LargestEntry(const double* a, int n, int k)
{
    Pivot largest{k, k, 0.0};
    for (int i = k; i < n; ++i) {
        for (int j = k; j < n; ++j) {
            const double magnitude = std::abs(a[i * n + j]);
            if (magnitude > largest.magnitude) largest = {i, j, magnitude};
        }
    }
    return largest;
}

void SwapRows(double* a, int n, int i, int k)
{
    if (i == k) return;
    for (int j = 0; j < n; ++j)
        std::swap(a[i * n + j], a[k * n + j]);
}

void SwapColumns(double* a, int n, int j, int k)
{
    if (j == k) return;
    for (int i = 0; i < n; ++i)
        std::swap(a[i * n + j], a[i * n + k]);
}

/// The step of Gauss-Jordan elimination whose pivot is a(k, k).
void Eliminate(double* a, int n, int k)
{
    double* pivotRow = a + k * n;
    // The inverse grows in the place of the matrix: column k, which would become a unit column,
    // stores the factors instead. [2 1; 1 1] turns into [0.5 0.5; -0.5 0.5] for k = 0 and into its
    // inverse [1 -1; -1 2] for k = 1.
    pivotRow[k] = 1.0 / pivotRow[k];
    for (int j = 0; j < n; ++j) {
        if (j != k) pivotRow[j] *= pivotRow[k];
    }
    for (int i = 0; i < n; ++i) {
        if (i == k) continue;
        double* row = a + i * n;
        for (int j = 0; j < n; ++j) {
            if (j != k) row[j] -= row[k] * pivotRow[j];
        }
        // Comes last, because the loop above needs the old row[k] for all other columns.
        row[k] *= -pivotRow[k];
    }
}

}  // namespace

// `eps` must be above 0: a matrix that is diagonal already would otherwise reach a rotation that
// divides 0 by 0. The eigenvalues are written in either case, also when the rotations run out.
bool SymmetricEigenDecompose(double* a, int n, double* eigenvalues, double* vectors, double eps)
{
    constexpr int maxRotations = 1000;
    for (int i = 0; i < n; ++i) {
        for (int j = 0; j < n; ++j)
            vectors[i * n + j] = i == j ? 1.0 : 0.0;
    }
    for (int rotations = 0;; ++rotations) {
        const Pivot largest = LargestOffDiagonal(a, n);
        const bool converged = largest.magnitude < eps;
        if (converged || rotations == maxRotations) {
            for (int i = 0; i < n; ++i)
                eigenvalues[i] = a[i * n + i];
            return converged;
        }
        RotateAway(a, vectors, n, largest.row, largest.column);
    }
}

void PlaneNormalFromCovariance(double cov[9], RyGeVector3d& normal, double& smallestEigenvalue)
{
    double eigenvalues[3], vectors[9];
    SymmetricEigenDecompose(cov, 3, eigenvalues, vectors, SpreadTolerance(cov[0] + cov[4] + cov[8]));
    int k = 0;
    for (int i = 1; i < 3; ++i) {
        if (eigenvalues[i] < eigenvalues[k]) k = i;
    }
    smallestEigenvalue = eigenvalues[k];
    // Eigenvectors are columns, so k = 1 reads entries 1, 4 and 7. Which of the two opposite
    // normals comes out is not defined.
    normal = {vectors[k], vectors[3 + k], vectors[6 + k]};
}

bool TryInvertMatrix(double* a, int n)
{
    constexpr int stackSize = 10;
    Pivot onStack[stackSize];
    const std::unique_ptr<Pivot[]> onHeap(n > stackSize ? new Pivot[n] : nullptr);
    Pivot* pivots = n > stackSize ? onHeap.get() : onStack;
    for (int k = 0; k < n; ++k) {
        pivots[k] = LargestEntry(a, n, k);
        // Only a rest of exact zeros counts as singular. Rounding residue passes as a pivot and
        // gives huge entries.
        if (pivots[k].magnitude == 0.0) return false;
        SwapRows(a, n, pivots[k].row, k);
        SwapColumns(a, n, pivots[k].column, k);
        Eliminate(a, n, k);
    }
    // Swapped rows of a matrix are swapped columns of its inverse and the other way round, so each
    // pivot's row and column change roles here. The last swap has to be undone first.
    for (int k = n - 1; k >= 0; --k) {
        SwapRows(a, n, pivots[k].column, k);
        SwapColumns(a, n, pivots[k].row, k);
    }
    return true;
}

int InvertMatrix(double* a, int n)
{
    try {
        if (TryInvertMatrix(a, n)) return 1;
        std::fputs("invers is not availble!\n", stderr);
    } catch (const std::bad_alloc&) {
        std::fputs("out of memory!\n", stderr);
    }
    return 0;
}

// `t` must not overlap `a`, whose entries are still read while `t` is filled.
void TransposeMatrix(const double* a, double* t, std::size_t m, std::size_t n)
{
    for (std::size_t i = 0; i < n; ++i) {
        for (std::size_t j = 0; j < m; ++j)
            t[i * m + j] = a[j * n + i];
    }
}

void MultiplyMatrices(const double* a, const double* b, double* c, std::size_t m, std::size_t k,
                      std::size_t n)
{
    for (std::size_t i = 0; i < m; ++i) {
        for (std::size_t j = 0; j < n; ++j) {
            double sum = 0.0;
            for (std::size_t l = 0; l < k; ++l)
                sum += a[i * k + l] * b[l * n + j];
            c[i * n + j] = sum;
        }
    }
}

}  // namespace Norvane::Ko::detail
