/*
 * Finds eigenvalues and eigenvectors of a symmetric matrix in two steps that work in place.
 * Reflections first bring it to tridiagonal form, working from the last row up and reading the
 * lower triangle; their product then replaces the matrix. QL sweeps next shrink the sub-diagonal
 * to nothing and apply each rotation to that product, so its columns end as eigenvectors. Between
 * the steps, `d` and `e` carry the diagonal and sub-diagonal.
 */
#include "norvane/geometry/numeric/SymmetricEigen.h"

#include <cmath>

namespace Norvane::Ko::detail {
namespace {

/// Reflects row `i` onto the sub-diagonal and applies the reflection to the rows above. Answers the squared
/// length of the reflection vector, which takes the row's place.
double ReflectRow(DoubleMatrix& a, DoubleVector& e, int i, double scale)
{
    const int l = i - 1;
    double h = 0.0;
    for (int k = 0; k <= l; ++k) {
        a(i, k) /= scale;
        h += a(i, k) * a(i, k);
    }
    const double last = a(i, l);
    // The sign opposite to `last` makes `last - reflected` a sum of sizes, so no digits cancel.
    const double reflected = last >= 0.0 ? -std::sqrt(h) : std::sqrt(h);
    e[i] = scale * reflected;
    // Now `h` is half the squared length of the vector. The row (3, 4) has scale 7 and becomes
    // (3/7, 4/7); `reflected` is -5/7, `h` is 45/49 and the vector (3/7, 9/7).
    h -= last * reflected;
    a(i, l) = last - reflected;

    double projection = 0.0;
    for (int j = 0; j <= l; ++j) {
        a(j, i) = a(i, j) / h;
        double sum = 0.0;
        for (int k = 0; k <= j; ++k)
            sum += a(j, k) * a(i, k);
        for (int k = j + 1; k <= l; ++k)
            sum += a(k, j) * a(i, k);
        // The entries of `e` below `i` are scratch space here; each gets its final value when its
        // own row has its turn.
        e[j] = sum / h;
        projection += e[j] * a(i, j);
    }
    const double half = projection * 0.5 / h;
    for (int j = 0; j <= l; ++j) {
        const double f = a(i, j);
        // Going upwards, the inner loop finds `e[k]` already corrected for all k up to j.
        const double g = e[j] -= half * f;
        for (int k = 0; k <= j; ++k)
            a(j, k) -= f * e[k] + g * a(i, k);
    }
    return h;
}

/// Multiplies the reflections, which `a` holds where `d` is not zero, into one transform.
void AccumulateReflections(DoubleMatrix& a, DoubleVector& d)
{
    for (int i = 0; i < a.rows(); ++i) {
        // Until the diagonal replaces it below, `d[i]` tells whether row `i` holds a reflection.
        // Column `i` holds the same vector divided by `h`.
        for (int j = 0; d[i] != 0.0 && j < i; ++j) {
            double g = 0.0;
            for (int k = 0; k < i; ++k)
                g += a(i, k) * a(k, j);
            for (int k = 0; k < i; ++k)
                a(k, j) -= g * a(k, i);
        }
        d[i] = a(i, i);
        a(i, i) = 1.0;
        for (int j = 0; j < i; ++j)
            a(i, j) = a(j, i) = 0.0;
    }
}

/// The first row from `l` on whose sub-diagonal entry no longer counts beside its diagonal neighbours.
int EndOfBlock(const DoubleVector& d, const DoubleVector& e, int l)
{
    const int last = d.size() - 1;
    int m = l;
    for (; m < last; ++m) {
        const double neighbours = std::abs(d[m]) + std::abs(d[m + 1]);
        // True once the entry is lost in rounding when added to its neighbours.
        if (std::abs(e[m]) + neighbours == neighbours) break;
    }
    return m;
}

/// One QL step with an implicit shift on the block of the rows `l` to `m`.
void SweepBlock(DoubleMatrix& z, DoubleVector& d, DoubleVector& e, int l, int m)
{
    double g = (d[l + 1] - d[l]) / (2.0 * e[l]);
    const double root = std::sqrt(g * g + 1.0);
    // Subtracts as shift the eigenvalue of the upper 2x2 corner that is nearer to `d[l]`. For
    // diagonal 1, 4 and off-diagonal 2, `g` is 0.75, `root` 1.25 and the shift 1 - 2/2 = 0.
    g = d[m] - d[l] + e[l] / (g + (g >= 0.0 ? root : -root));
    double s = 1.0, c = 1.0, p = 0.0;
    for (int i = m - 1; i >= l; --i) {
        const double f = s * e[i], b = c * e[i];
        const double r = e[i + 1] = std::sqrt(f * f + g * g);
        if (r == 0.0) {  // the block falls apart here
            d[i + 1] -= p;
            e[m] = 0.0;
            return;
        }
        s = f / r;
        c = g / r;
        g = d[i + 1] - p;
        const double t = (d[i] - g) * s + 2.0 * c * b;
        p = s * t;
        d[i + 1] = g + p;
        g = c * t - b;
        // The columns of `z` turn with the matrix, or they would no longer match the eigenvalues.
        for (int k = 0; k < z.rows(); ++k) {
            const double next = z(k, i + 1);
            z(k, i + 1) = s * z(k, i) + c * next;
            z(k, i) = c * z(k, i) - s * next;
        }
    }
    d[l] -= p;
    e[l] = g;
    e[m] = 0.0;
}

}  // namespace

void TridiagonalizeSymmetric(DoubleMatrix& a, DoubleVector& d, DoubleVector& e)
{
    constexpr double negligible = 1e-12;
    const int n = a.rows();
    d.assign(n, 0.0);
    e.assign(n, 0.0);
    for (int i = n - 1; i > 0; --i) {
        double scale = 0.0;
        for (int k = 0; k < i; ++k)
            scale += std::abs(a(i, k));
        // `d[i]` stays 0 here, which marks the row as one without a reflection. Row 1 has a single
        // entry beside the diagonal and needs none.
        if (i == 1 || scale < negligible) {
            e[i] = a(i, i - 1);
        } else {
            d[i] = ReflectRow(a, e, i, scale);
        }
    }
    AccumulateReflections(a, d);
}

bool TridiagonalQLEigen(DoubleMatrix& z, DoubleVector& d, DoubleVector& e)
{
    constexpr int mostSweeps = 66;
    const int n = d.size();
    if (n == 0) return true;
    // From here on `e[l]` couples the rows `l` and `l + 1`, as the sweeps expect.
    std::move(e.begin() + 1, e.end(), e.begin());
    e[n - 1] = 0.0;
    for (int l = 0; l < n; ++l) {
        int sweeps = 0;
        for (int m = EndOfBlock(d, e, l); m != l; m = EndOfBlock(d, e, l)) {
            if (sweeps++ == mostSweeps) return false;
            SweepBlock(z, d, e, l, m);
        }
    }
    return d.isFinite();
}

bool DecomposeSymmetric(DoubleMatrix& a, DoubleVector& eigenvalues)
{
    DoubleVector subDiagonal;
    TridiagonalizeSymmetric(a, eigenvalues, subDiagonal);
    return TridiagonalQLEigen(a, eigenvalues, subDiagonal);
}

}  // namespace Norvane::Ko::detail
