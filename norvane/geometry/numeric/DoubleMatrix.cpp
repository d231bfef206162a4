/*
 * Copies out columns and multiplies a matrix or its transpose by a vector, adding into results
 * that start as zeros.
 */
#include "norvane/geometry/numeric/DoubleMatrix.h"

DoubleVector DoubleMatrix::column(int j) const
{
    DoubleVector result(rows_);
    for (int i = 0; i < rows_; ++i)
        result[i] = (*this)(i, j);
    return result;
}

DoubleVector DoubleMatrix::timesVector(const DoubleVector& v) const
{
    DoubleVector result(rows_);
    for (int i = 0; i < rows_; ++i) {
        for (int j = 0; j < std::min(cols_, v.size()); ++j)
            result[i] += (*this)(i, j) * v[j];
    }
    return result;
}

DoubleVector DoubleMatrix::transposeTimesVector(const DoubleVector& v) const
{
    DoubleVector result(cols_);
    // Adds each row scaled by its entry of `v`, which avoids building the transpose.
    for (int i = 0; i < std::min(rows_, v.size()); ++i) {
        for (int j = 0; j < cols_; ++j)
            result[j] += (*this)(i, j) * v[i];
    }
    return result;
}
