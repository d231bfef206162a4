#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "norvane/Export.h"

namespace Norvane::Ko::detail {

/// A symmetric matrix of which each row keeps only the entries from its first one to the diagonal. A band
/// with a few long rows below it takes time and room in proportion to its length.
class NORVANE_API EnvelopeMatrix {
public:
    /// All zero. Row i may get entries from column `firstColumns[i]` on, which is at most i.
    explicit EnvelopeMatrix(std::vector<int> firstColumns);

    int size() const { return static_cast<int>(firstColumns_.size()); }
    int firstColumn(int row) const { return firstColumns_[row]; }
    /// From the first column of the row to the diagonal.
    double& operator()(int row, int column) { return values_[rowStarts_[row] + column - firstColumns_[row]]; }
    double operator()(int row, int column) const
    {
        return values_[rowStarts_[row] + column - firstColumns_[row]];
    }

    /// Replaces the matrix by its factor for `solve`. False, and the matrix is lost, unless it is safely
    /// positive definite.
    bool factorize();
    /// Solves the system in place with the factor of `factorize`.
    void solve(std::span<double> b) const;

private:
    std::vector<int> firstColumns_;
    std::vector<std::size_t> rowStarts_;
    std::vector<double> values_;
};

}  // namespace Norvane::Ko::detail
