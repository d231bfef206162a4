#include "norvane/core/fitting/SingularValues.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Norvane::Ko::detail {

// Golub-Kahan-Reinsch: reflections from both sides make the matrix bidiagonal, then rotations make it
// diagonal. The rotations are collected in 4 x 4 matrices, so that the long rows are passed only a few times.

namespace {

constexpr int n = 4;
using Matrix4 = double[n][n];

/// The matrix between the reflections: diagonal `s`, super-diagonal `e`, both 0 from `size` on.
struct Bidiagonal {
    double s[n] = {};
    double e[n] = {};
    int size = n;
};

/// How many reflections of columns and of rows it takes to make m rows bidiagonal.
struct ReflectionCounts {
    explicit ReflectionCounts(int m) : columns(std::clamp(m - 1, 0, n)), rows(std::clamp(m, 0, n - 2)) {}
    int columns;
    int rows;
};

/// The rotation that brings `b` to 0 and `a` to `length`.
struct Rotation {
    Rotation(double a, double b) : length(std::hypot(a, b))
    {
        if (length == 0.0) return;
        cs = a / length;
        sn = b / length;
    }

    void turnColumns(Matrix4& matrix, int j, int k) const
    {
        for (auto& row : matrix) {
            const double t = cs * row[j] + sn * row[k];
            row[k] = cs * row[k] - sn * row[j];
            row[j] = t;
        }
    }

    double length;
    double cs = 1.0, sn = 0.0;
};

/// Turns column `k` from row `k` on into the vector of the reflection that empties it below the diagonal.
/// Answers the diagonal entry that the reflection leaves.
double MakeColumnReflection(double** rows, int m, int k)
{
    double squares = 0.0;
    for (int i = k; i < m; ++i)
        squares += rows[i][k] * rows[i][k];
    if (squares == 0.0) return 0.0;
    const double length = std::copysign(std::sqrt(squares), rows[k][k]);
    for (int i = k; i < m; ++i)
        rows[i][k] /= length;
    rows[k][k] += 1.0;
    return -length;
}

/// Applies the reflection whose vector is column `k` to the columns after it.
void ReflectLaterColumns(double** rows, int m, int k)
{
    double factors[n] = {};
    for (int i = k; i < m; ++i) {
        for (int j = k + 1; j < n; ++j)
            factors[j] += rows[i][k] * rows[i][j];
    }
    for (int j = k + 1; j < n; ++j)
        factors[j] /= -rows[k][k];
    for (int i = k; i < m; ++i) {
        for (int j = k + 1; j < n; ++j)
            rows[i][j] += factors[j] * rows[i][k];
    }
}

/// Turns `row` from k + 1 on into the vector of the reflection that leaves only entry k + 1, and answers that
/// entry.
double MakeRowReflection(double row[n], int k)
{
    double squares = 0.0;
    for (int j = k + 1; j < n; ++j)
        squares += row[j] * row[j];
    if (squares == 0.0) return 0.0;
    const double length = std::copysign(std::sqrt(squares), row[k + 1]);
    for (int j = k + 1; j < n; ++j)
        row[j] /= length;
    row[k + 1] += 1.0;
    return -length;
}

/// Applies the reflection `vector` of columns k + 1 on to the rows after `k`.
void ReflectLaterRows(double** rows, int m, const double vector[n], int k)
{
    double factors[n] = {};
    for (int j = k + 1; j < n; ++j)
        factors[j] = -vector[j] / vector[k + 1];
    for (int i = k + 1; i < m; ++i) {
        double product = 0.0;
        for (int j = k + 1; j < n; ++j)
            product += vector[j] * rows[i][j];
        for (int j = k + 1; j < n; ++j)
            rows[i][j] += factors[j] * product;
    }
}

/// Leaves the vectors of the column reflections in the lower part of `rows`, those of the row reflections in
/// the lower part of `right`.
Bidiagonal Bidiagonalise(double** rows, int m, Matrix4& right)
{
    const ReflectionCounts counts(m);
    Bidiagonal b;
    b.size = std::min(n, m + 1);
    for (int k = 0; k < std::max(counts.columns, counts.rows); ++k) {
        if (k < counts.columns) {
            b.s[k] = MakeColumnReflection(rows, m, k);
            if (b.s[k] != 0.0) ReflectLaterColumns(rows, m, k);
        }
        if (k < counts.rows) {
            double vector[n];
            std::copy_n(rows[k], n, vector);
            b.e[k] = MakeRowReflection(vector, k);
            if (b.e[k] != 0.0) ReflectLaterRows(rows, m, vector, k);
            for (int j = k + 1; j < n; ++j)
                right[j][k] = vector[j];
        }
    }
    if (counts.columns < std::min(m, n)) b.s[counts.columns] = rows[counts.columns][counts.columns];
    if (counts.rows + 1 < b.size) b.e[counts.rows] = rows[counts.rows][b.size - 1];
    return b;
}

/// Multiplies the reflections that `Bidiagonalise` left in `rows`, from the last to the first.
void ExpandColumnReflections(double** rows, int m, const Bidiagonal& b)
{
    const int reflections = ReflectionCounts(m).columns;
    for (int k = n - 1; k >= 0; --k) {
        const bool reflected = k < reflections && b.s[k] != 0.0;
        if (reflected) ReflectLaterColumns(rows, m, k);
        for (int i = 0; i < m; ++i)
            rows[i][k] = reflected && i >= k ? -rows[i][k] : 0.0;
        if (k < m) rows[k][k] += 1.0;
    }
}

void ExpandRowReflections(Matrix4& right, int m, const Bidiagonal& b)
{
    const int reflections = ReflectionCounts(m).rows;
    for (int k = n - 1; k >= 0; --k) {
        for (int j = k + 1; j < n && k < reflections && b.e[k] != 0.0; ++j) {
            double product = 0.0;
            for (int i = k + 1; i < n; ++i)
                product += right[i][k] * right[i][j];
            const double factor = -product / right[k + 1][k];
            for (int i = k + 1; i < n; ++i)
                right[i][j] += factor * right[i][k];
        }
        for (int i = 0; i < n; ++i)
            right[i][k] = i == k ? 1.0 : 0.0;
    }
}

/// Turns a bidiagonal matrix into a diagonal one, from its last value to its first.
class Diagonaliser {
public:
    Diagonaliser(Bidiagonal& b, Matrix4& left, Matrix4& right) : s(b.s), e(b.e), left_(left), right_(right) {}

    /// False when a value takes too many steps, which happens only to values that are not finite.
    bool run(int size)
    {
        constexpr int maxSteps = 100;
        int steps = 0;
        for (int last = size - 1; last > 0;) {
            const int first = splitBefore(last);
            if (first == last) {
                --last;
                steps = 0;
                continue;
            }
            if (++steps > maxSteps) return false;
            const int zero = negligibleValue(first, last);
            if (zero == last) {
                clearColumn(first, last);
            } else if (zero >= first) {
                clearRow(zero, last);
            } else {
                qrStep(first, last);
            }
        }
        return true;
    }

private:
    static constexpr double epsilon = 0x1p-52;

    /// First index of the block that ends at `last` and has no negligible super-diagonal entry.
    int splitBefore(int last)
    {
        for (int k = last - 1; k >= 0; --k) {
            if (std::abs(e[k]) <= epsilon * (std::abs(s[k]) + std::abs(s[k + 1]))) {
                e[k] = 0.0;
                return k + 1;
            }
        }
        return 0;
    }

    /// The last negligible diagonal entry of a block, which becomes 0; -1 without one.
    int negligibleValue(int first, int last)
    {
        for (int k = last; k >= first; --k) {
            const double before = k > first ? std::abs(e[k - 1]) : 0.0;
            const double after = k < last ? std::abs(e[k]) : 0.0;
            if (std::abs(s[k]) <= epsilon * (before + after)) {
                s[k] = 0.0;
                return k;
            }
        }
        return -1;
    }

    /// With s[last] = 0: chases e[last - 1] up and out.
    void clearColumn(int first, int last)
    {
        double f = std::exchange(e[last - 1], 0.0);
        for (int j = last - 1; j >= first; --j) {
            const Rotation r(s[j], f);
            s[j] = r.length;
            if (j > first) {
                f = -r.sn * e[j - 1];
                e[j - 1] *= r.cs;
            }
            r.turnColumns(right_, j, last);
        }
    }

    /// With s[zero] = 0: chases e[zero] out to the right.
    void clearRow(int zero, int last)
    {
        double f = std::exchange(e[zero], 0.0);
        for (int j = zero + 1; j <= last; ++j) {
            const Rotation r(s[j], f);
            s[j] = r.length;
            f = -r.sn * e[j];
            e[j] *= r.cs;
            r.turnColumns(left_, j, zero);
        }
    }

    /// The shift that makes the last value of a block converge, from its trailing 2 x 2 part.
    double firstEntry(int first, int last, double& g) const
    {
        const double scale = std::max({std::abs(s[last]), std::abs(s[last - 1]), std::abs(e[last - 1]),
                                       std::abs(s[first]), std::abs(e[first])});
        const double sp = s[last] / scale, spm1 = s[last - 1] / scale, epm1 = e[last - 1] / scale;
        const double sk = s[first] / scale, ek = e[first] / scale;
        const double b = ((spm1 + sp) * (spm1 - sp) + epm1 * epm1) / 2.0;
        const double c = (sp * epm1) * (sp * epm1);
        double shift = 0.0;
        if (b != 0.0 || c != 0.0) shift = c / (b + std::copysign(std::sqrt(b * b + c), b));
        g = sk * ek;
        return (sk + sp) * (sk - sp) + shift;
    }

    void qrStep(int first, int last)
    {
        double g = 0.0;
        double f = firstEntry(first, last, g);
        for (int j = first; j < last; ++j) {
            const Rotation fromRight(f, g);
            if (j > first) e[j - 1] = fromRight.length;
            f = fromRight.cs * s[j] + fromRight.sn * e[j];
            e[j] = fromRight.cs * e[j] - fromRight.sn * s[j];
            g = fromRight.sn * s[j + 1];
            s[j + 1] *= fromRight.cs;
            fromRight.turnColumns(right_, j, j + 1);

            const Rotation fromLeft(f, g);
            s[j] = fromLeft.length;
            f = fromLeft.cs * e[j] + fromLeft.sn * s[j + 1];
            s[j + 1] = fromLeft.cs * s[j + 1] - fromLeft.sn * e[j];
            g = fromLeft.sn * e[j + 1];
            e[j + 1] *= fromLeft.cs;
            fromLeft.turnColumns(left_, j, j + 1);
        }
        e[last - 1] = f;
    }

    double* s;
    double* e;
    Matrix4& left_;
    Matrix4& right_;
};

void SwapColumns(Matrix4& matrix, int j, int k)
{
    for (auto& row : matrix)
        std::swap(row[j], row[k]);
}

/// Makes the values positive and brings them into decreasing order.
void SortValues(double s[n], Matrix4& left, Matrix4& right)
{
    for (int k = n - 1; k >= 0; --k) {
        if (s[k] < 0.0) {
            s[k] = -s[k];
            for (auto& row : right)
                row[k] = -row[k];
        }
        for (int j = k; j + 1 < n && s[j] < s[j + 1]; ++j) {
            std::swap(s[j], s[j + 1]);
            SwapColumns(left, j, j + 1);
            SwapColumns(right, j, j + 1);
        }
    }
}

void MultiplyRows(double** rows, int m, const Matrix4& matrix)
{
    for (int i = 0; i < m; ++i) {
        double product[n] = {};
        for (int k = 0; k < n; ++k) {
            for (int j = 0; j < n; ++j)
                product[j] += rows[i][k] * matrix[k][j];
        }
        std::copy_n(product, n, rows[i]);
    }
}

}  // namespace

bool SingularValueDecompose(const double* const* A, int m, double** U, double* s, double* V)
{
    for (int i = 0; i < m; ++i)
        std::copy_n(A[i], n, U[i]);
    Matrix4 left = {}, right = {};
    Bidiagonal b = Bidiagonalise(U, m, right);
    ExpandColumnReflections(U, m, b);
    ExpandRowReflections(right, m, b);
    for (int i = 0; i < n; ++i)
        left[i][i] = 1.0;

    const bool converged = Diagonaliser(b, left, right).run(b.size);
    if (!converged || !std::all_of(b.s, b.s + n, [](double x) { return std::isfinite(x); })) {
        for (int i = 0; i < m; ++i)
            std::fill_n(U[i], n, 0.0);
        std::fill_n(s, n, 0.0);
        std::fill_n(V, n * n, 0.0);
        return false;
    }
    SortValues(b.s, left, right);
    MultiplyRows(U, m, left);
    std::copy_n(b.s, n, s);
    for (int i = 0; i < n; ++i)
        std::copy_n(right[i], n, V + i * n);
    return true;
}

}  // namespace Norvane::Ko::detail
