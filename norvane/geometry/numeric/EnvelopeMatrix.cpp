/*
 * Solves symmetric positive definite systems by a Cholesky factorization within the stored
 * envelope. The constructor lays the rows end to end, `factorize` overwrites them with the lower
 * triangular factor, and `solve` needs that factor, so it must follow a successful `factorize`.
 */
#include "norvane/geometry/numeric/EnvelopeMatrix.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Norvane::Ko::detail {

EnvelopeMatrix::EnvelopeMatrix(std::vector<int> firstColumns) : firstColumns_(std::move(firstColumns))
{
    std::size_t length = 0;
    for (int row = 0; row < size(); ++row) {
        rowStarts_.push_back(length);
        // First columns 0, 0, 1 give row lengths 1, 2, 2 and starts 0, 1, 3.
        length += row - firstColumns_[row] + 1;
    }
    values_.resize(length);
}

bool EnvelopeMatrix::factorize()
{
    // A pivot that lost this many digits of its entry is nothing but rounding.
    constexpr double smallestShare = 1e-14;
    for (int row = 0; row < size(); ++row) {
        const int first = firstColumns_[row];
        double* entries = &(*this)(row, first);
        double& diagonal = entries[row - first];
        // Taken now, because the loop below reduces the diagonal in place.
        const double smallestPivot = smallestShare * diagonal;
        for (int column = first; column < row; ++column) {
            // Left of this column one of the two rows has no entries, so the products there are
            // zero.
            const int common = std::max(first, firstColumns_[column]);
            const double* other = &(*this)(column, common);
            double& entry = entries[column - first];
            entry -= std::inner_product(other, other + (column - common), entries + (common - first), 0.0);
            entry /= other[column - common];
            diagonal -= entry * entry;
        }
        // The negated comparison also rejects NaN.
        if (!(diagonal > smallestPivot) || !std::isfinite(diagonal)) return false;
        diagonal = std::sqrt(diagonal);
    }
    return true;
}

void EnvelopeMatrix::solve(std::span<double> b) const
{
    for (int row = 0; row < size(); ++row) {
        for (int column = firstColumns_[row]; column < row; ++column)
            b[row] -= (*this)(row, column) * b[column];
        b[row] /= (*this)(row, row);
    }
    // The transposed factor is read by columns: each finished unknown is subtracted from the
    // earlier ones.
    for (int row = size() - 1; row >= 0; --row) {
        b[row] /= (*this)(row, row);
        for (int column = firstColumns_[row]; column < row; ++column)
            b[column] -= (*this)(row, column) * b[row];
    }
}

}  // namespace Norvane::Ko::detail
