#pragma once

namespace Norvane::Ko::detail {

/// A = U diag(s) V^T for `m` rows of four columns. `s` holds the four singular values in decreasing order,
/// column j of `U` and of the 4 x 4 matrix `V` belongs to s[j]. False, with everything zero, when A holds a
/// non-finite value.
bool SingularValueDecompose(const double* const* A, int m, double** U, double* s, double* V);

}  // namespace Norvane::Ko::detail
