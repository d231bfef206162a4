#pragma once

#include "norvane/geometry/numeric/DoubleVector.h"

/// A polynomial of one variable. Coefficient i belongs to the i-th power.
class Polynomial {
public:
    explicit Polynomial(DoubleVector coefficients) : coefficients_(std::move(coefficients)) {}

    /// 0 also for a polynomial without coefficients.
    int degree() const { return std::max(coefficients_.size() - 1, 0); }
    const DoubleVector& coefficients() const { return coefficients_; }

    /// Drops the highest powers whose coefficients are at most `tol` in size. The constant stays.
    void trimDegree(double tol);

    double evaluate(double x) const;
    Polynomial derivative() const;

    /// Every real root is at most 1 further from 0 than this.
    double rootBound() const;

    /// Each real root once, multiple ones included: the lowest, the highest, the second lowest and so on.
    /// Coefficients of the highest powers within 1e-12 of 0 don't count. Two roots less than about a
    /// millionth apart can come as one.
    DoubleVector findRoots() const;

private:
    DoubleVector ascendingRoots() const;
    DoubleVector rootsOfQuadratic() const;
    double valueOrZero(double x) const;
    double rootBetween(double lower, double upper) const;

    DoubleVector coefficients_;
};
