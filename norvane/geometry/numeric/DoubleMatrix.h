#pragma once

#include "norvane/geometry/numeric/DoubleVector.h"

/// A matrix of doubles, row by row. The systems that the geometry tests of curves in space solve, up to 9 x
/// 6, need no heap storage.
class DoubleMatrix {
public:
    DoubleMatrix() = default;
    /// Zeros.
    DoubleMatrix(int rows, int cols) : rows_(rows), cols_(cols), entries_(rows * cols) {}

    int rows() const { return rows_; }
    int cols() const { return cols_; }
    bool isSquare() const { return rows_ == cols_; }

    double& operator()(int i, int j) { return entries_[i * cols_ + j]; }
    double operator()(int i, int j) const { return entries_[i * cols_ + j]; }

    DoubleVector row(int i) const { return {entries_.data() + i * cols_, cols_}; }
    DoubleVector column(int j) const;

    /// This matrix times `v`.
    DoubleVector timesVector(const DoubleVector& v) const;
    /// The transpose of this matrix times `v`.
    DoubleVector transposeTimesVector(const DoubleVector& v) const;

private:
    int rows_ = 0;
    int cols_ = 0;
    InlineArray<double, 54> entries_;
};
