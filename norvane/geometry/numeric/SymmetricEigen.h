#pragma once

#include "norvane/geometry/numeric/DoubleMatrix.h"

namespace Norvane::Ko::detail {

/// Eigenvalues, unsorted, of the symmetric matrix `a`; its column k becomes the unit eigenvector of
/// eigenvalue k. False when the matrix is not finite or the iteration does not converge; both are then
/// undefined.
///
/// Off-diagonal entries below 1e-12 count as zero.
bool DecomposeSymmetric(DoubleMatrix& a, DoubleVector& eigenvalues);

/// First half of the decomposition: `a` becomes the orthogonal transform that leaves a tridiagonal matrix
/// with the diagonal `d` and, from entry 1 on, the sub-diagonal `e`.
void TridiagonalizeSymmetric(DoubleMatrix& a, DoubleVector& d, DoubleVector& e);

/// Second half: `d` becomes the eigenvalues and the transform `z` the eigenvectors. `e` is used up.
bool TridiagonalQLEigen(DoubleMatrix& z, DoubleVector& d, DoubleVector& e);

}  // namespace Norvane::Ko::detail
