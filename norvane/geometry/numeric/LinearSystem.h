#pragma once

#include "norvane/geometry/numeric/DoubleMatrix.h"

namespace Norvane::Ko::detail {

using IntVector = InlineArray<int, 9>;

/// `b` becomes the solution x of `a` x = b: the exact one for a square system, the shortest one for fewer
/// rows than columns, the least-squares one for more. False, and `b` unchanged, when a pivot is below `tol`,
/// a value is not finite or `b` has the wrong length.
bool SolveLinearSystem(const DoubleMatrix& a, DoubleVector& b, double tol);

/// Like `SolveLinearSystem`, but always finds a solution: in a singular system the directions whose
/// eigenvalue in the normal equations is at most `tol` don't count. Zero when nothing can be said.
void PseudoInverse(const DoubleMatrix& a, DoubleVector& b, double tol);

/// Replaces the square matrix `a` by its factors for `BackSubstitute`. False when a pivot is below `tol`.
bool GaussEliminate(DoubleMatrix& a, IntVector& pivots, double tol);

/// Solves a square system in place with the factors of `GaussEliminate`.
void BackSubstitute(const DoubleMatrix& factors, const IntVector& pivots, DoubleVector& b);

}  // namespace Norvane::Ko::detail
