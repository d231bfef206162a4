#pragma once

#include <algorithm>
#include <cstddef>
#include <limits>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

// Matrices are arrays of doubles, row by row.

/// Eigenvalues and unit eigenvectors (column k of `vectors` for eigenvalue k, unsorted) of the symmetric n x
/// n matrix `a`, which is left diagonalised. False when an off-diagonal entry of at least `eps` is left after
/// 1000 rotations.
bool SymmetricEigenDecompose(double* a, int n, double* eigenvalues, double* vectors, double eps);

/// An `eps` for the squared deviations of points that add up to `spread`. An absolute one alone would end the
/// search too early where points lie fractions of a unit apart, as the millimetres of a scan in kilometres.
inline double SpreadTolerance(double spread)
{
    return std::clamp(1e-9 * spread, std::numeric_limits<double>::min(), 1e-12);
}

/// The direction in which points of the 3 x 3 covariance `cov` spread least, with their spread. Destroys
/// `cov`.
void PlaneNormalFromCovariance(double cov[9], RyGeVector3d& normal, double& smallestEigenvalue);

/// Inverts the n x n matrix `a` in place. False, with `a` half transformed, when it has no inverse.
bool TryInvertMatrix(double* a, int n);

/// The same, but answers 1 or 0 and tells the process's standard error why it failed.
int InvertMatrix(double* a, int n);

/// t (n x m) = the transpose of a (m x n).
void TransposeMatrix(const double* a, double* t, std::size_t m, std::size_t n);

/// c (m x n) = a (m x k) times b (k x n).
void MultiplyMatrices(const double* a, const double* b, double* c, std::size_t m, std::size_t k,
                      std::size_t n);

}  // namespace Norvane::Ko::detail
