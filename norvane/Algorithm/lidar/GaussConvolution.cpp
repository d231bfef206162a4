/*
 * Smooths and differentiates byte rasters in two passes, since a Gaussian in the plane is the
 * product of one along r and one along c. `GaussMask` makes the weights for both directions. The
 * vertical pass reads the bytes and writes floats, the horizontal pass reads those floats and
 * writes the output. An empty mask is the sign of an unusable `sigma` throughout, and cells beyond
 * the border are fetched through `MirroredIndex`. The functions for one cell compute the same sums
 * without an intermediate raster.
 */
#include "norvane/Algorithm/lidar/GaussConvolution.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <new>
#include <numbers>

#include "norvane/Algorithm/lidar/Raster.h"

using Norvane::Ko::detail::GaussMask;
using Norvane::Ko::detail::MirroredIndex;

namespace {

/// The masks that make one derivative: `vertical` runs along r, `horizontal` along c.
struct MaskPair {
    // The value of `type` is the position in both tables, so they must keep the order of the
    // enumeration. `Mixed`, which is 3, takes order 1 both ways; `AcrossColumns`, which is 0,
    // smooths along r and differentiates along c. Both masks are empty for the same `sigma`, so
    // testing one of them is enough.
    MaskPair(DERIV_TYPE type, double sigma)
    {
        constexpr int verticalOrders[] = {0, 1, 2, 1, 0}, horizontalOrders[] = {1, 0, 0, 1, 2};
        const int derivative = static_cast<int>(type);
        vertical = GaussMask(verticalOrders[derivative], sigma);
        horizontal = GaussMask(horizontalOrders[derivative], sigma);
    }

    std::vector<double> vertical, horizontal;
};

// The n of a mask with 2n + 1 values: 9 values give 4. An empty mask gives 0.
long HalfLength(const std::vector<double>& mask)
{
    return static_cast<long>(mask.size() / 2);
}

// Lets a mask be read from [-n] to [n]. The pointer is good only as long as `mask` lives and keeps
// its size.
double* Middle(std::vector<double>& mask)
{
    return mask.data() + HalfLength(mask);
}

double* ReleasedByCaller(const std::vector<double>& mask, long* n)
{
    *n = HalfLength(mask);
    if (mask.empty()) return nullptr;
    // The caller releases this with `free`, so it must come from `malloc`, not from `new`.
    auto* copy = static_cast<double*>(std::malloc(mask.size() * sizeof(double)));
    if (copy == nullptr) throw std::bad_alloc();
    std::ranges::copy(mask, copy);
    return copy;
}

// Also false for an empty range, where `first` is greater than `last`.
bool IsInside(long first, long last, long size)
{
    return first >= 0 && first <= last && last < size;
}

}  // namespace

double GaussConvolution::NormalDistributeC(double x)
{
    // At 20 standard deviations the remaining tail is about 1e-89, so the result is set to its
    // limit there.
    constexpr double farOut = 20.0;
    if (std::abs(x) > farOut) return x < 0.0 ? 0.0 : 1.0;
    // `erfc` keeps its precision in the lower tail, where 1 + `erf` would cancel to 0.
    return 0.5 * std::erfc(-x / std::numbers::sqrt2);
}

double GaussConvolution::GaussValue(double x, double sigma)
{
    return std::exp(-x * x / (2.0 * sigma * sigma)) / (std::sqrt(2.0 * std::numbers::pi) * sigma);
}

double GaussConvolution::Gauss1OrdDer(double x, double sigma)
{
    return -x / (sigma * sigma) * GaussValue(x, sigma);
}

double GaussConvolution::GaussIntegral(double x, double sigma)
{
    return NormalDistributeC(x / sigma);
}

double* GaussConvolution::ComputeGaussMask0(long* n, double sigma)
{
    return ReleasedByCaller(GaussMask(0, sigma), n);
}

double* GaussConvolution::ComputeGaussMask1(long* n, double sigma)
{
    return ReleasedByCaller(GaussMask(1, sigma), n);
}

double* GaussConvolution::ComputeGaussMask2(long* n, double sigma)
{
    return ReleasedByCaller(GaussMask(2, sigma), n);
}

bool GaussConvolution::ConvolveRowsGauss(unsigned char**& image, double* mask, long n, float**& out,
                                         long width, long height, long r0, long r1, long c0, long c1)
{
    if (!IsInside(r0, r1, height) || !IsInside(c0, c1, width)) return true;
    // One reflection at the first or last row must be enough. With 5 rows and `r0` = 0, n = 4
    // still reaches row 4, but n = 5 would need a row 5. At the other end, `r1` = 4 and n = 4 ask
    // for row 8, which is reflected to row 0.
    if (n - r0 >= height || r1 + n > 2 * (height - 1)) return false;

    std::vector<double> sums(c1 - c0 + 1);
    for (long r = r0; r <= r1; ++r) {
        std::ranges::fill(sums, 0.0);
        // Adds up whole rows, one weight at a time, so that memory is read in order. The sums stay
        // in double and become float only when they are copied out.
        for (long j = -n; j <= n; ++j) {
            const unsigned char* row = image[MirroredIndex(r + j, height)] + c0;
            for (std::size_t c = 0; c < sums.size(); ++c)
                sums[c] += row[c] * mask[j];
        }
        std::ranges::copy(sums, out[r - r0]);
    }
    return true;
}

bool GaussConvolution::ConvolveColsGauss(float**& in, double* mask, long n, float**& out, long width,
                                         long height, long r0, long r1, long c0, long c1)
{
    if (!IsInside(r0, r1, height) || !IsInside(c0, c1, width)) return true;

    std::vector<double> sums(c1 - c0 + 1), row(sums.size() + 2 * n);
    for (long r = r0; r <= r1; ++r) {
        // A copy with n more cells on each side: row[i] is column c0 - n + i, so row[c + n + j]
        // below is the cell j columns from c0 + c. Mirroring is then done once per cell, not once
        // per weight.
        for (std::size_t i = 0; i < row.size(); ++i)
            row[i] = in[r][MirroredIndex(c0 - n + static_cast<long>(i), width)];
        std::ranges::fill(sums, 0.0);
        for (long j = -n; j <= n; ++j) {
            for (std::size_t c = 0; c < sums.size(); ++c)
                sums[c] += row[c + n + j] * mask[j];
        }
        std::ranges::copy(sums, out[r - r0]);
    }
    return true;
}

bool GaussConvolution::ConvolveGauss(unsigned char**& image, float**& out, long width, long height,
                                     double sigma, DERIV_TYPE type, long r0, long r1, long c0, long c1)
{
    MaskPair masks(type, sigma);
    // Comes before the check of the region, so an unusable `sigma` answers false even for an empty
    // region.
    if (masks.vertical.empty()) return false;
    if (!IsInside(r0, r1, height) || !IsInside(c0, c1, width)) return true;

    // The horizontal mask also needs what lies left and right of the region, as far as there is any.
    const long reach = HalfLength(masks.horizontal);
    // Cut off only at the borders of the raster, so the second pass mirrors at the same places as
    // the raster itself. In a raster of 100 columns, a region from 2 to 10 with a reach of 5 needs
    // columns 0 to 15, and starts at column `c0` - `left` = 2 of these.
    const long left = std::max(0L, c0 - reach), right = std::min(width - 1, c1 + reach);
    Norvane::Ko::detail::Raster<float> smoothed(static_cast<int>(r1 - r0 + 1),
                                                static_cast<int>(right - left + 1));
    std::vector<float*> rowStarts;
    for (int r = 0; r < smoothed.rows(); ++r)
        rowStarts.push_back(smoothed[r]);
    float** rows = rowStarts.data();
    // The first pass writes only to `smoothed`. When its mask is too long the second one is
    // skipped, and `out` stays as it was.
    return ConvolveRowsGauss(image, Middle(masks.vertical), HalfLength(masks.vertical), rows, width, height,
                             r0, r1, left, right) &&
           ConvolveColsGauss(rows, Middle(masks.horizontal), reach, out, smoothed.columns(), smoothed.rows(),
                             0, r1 - r0, c0 - left, c1 - left);
}

void GaussConvolution::ConvolveRowGauss4OnePixel(unsigned char**& image, long width, long height,
                                                 double* mask, long n, double& out, long r, long c)
{
    if (!IsInside(r, r, height) || !IsInside(c, c, width)) return;
    out = 0.0;
    for (long j = -n; j <= n; ++j)
        out += image[MirroredIndex(r + j, height)][c] * mask[j];
}

void GaussConvolution::ConvolveGauss4OnePixel(unsigned char**& image, float& out, long width, long height,
                                              double sigma, DERIV_TYPE type, long r, long c)
{
    MaskPair masks(type, sigma);
    if (masks.vertical.empty() || !IsInside(r, r, height) || !IsInside(c, c, width)) return;
    const long reach = HalfLength(masks.horizontal);
    double sum = 0.0;
    // Each column within reach is first smoothed along r, then weighted along c. That takes the
    // product of both mask lengths in steps, for a single cell.
    for (long j = -reach; j <= reach; ++j) {
        double smoothed = 0.0;
        ConvolveRowGauss4OnePixel(image, width, height, Middle(masks.vertical), HalfLength(masks.vertical),
                                  smoothed, r, MirroredIndex(c + j, width));
        sum += smoothed * Middle(masks.horizontal)[j];
    }
    out = static_cast<float>(sum);
}

namespace Norvane::Ko::detail {

std::vector<double> GaussMask(int order, double sigma)
{
    constexpr double largestSigma = 1e6;
    // Written as a negation so that a `sigma` that is not a number is turned away too.
    if (!(sigma > 0.0 && sigma <= largestSigma)) return {};

    // Beyond n cells less than a thousandth of the Gaussian or its derivative remains.
    constexpr double reaches[] = {3.09023230616781, 3.46087178201605, 3.82922419517181};
    // `order` must be 0, 1 or 2, as it selects from the tables unchecked. A `sigma` of 1 with
    // order 0 gives n = 4, thus 9 values. Any positive `sigma` gives at least n = 1.
    const auto n = static_cast<int>(std::ceil(reaches[order] * sigma));
    using Integral = double (*)(double, double);
    // Each entry is the antiderivative of the function of that order, so a cell's integral is just
    // a difference of two values.
    constexpr Integral integrals[] = {GaussConvolution::GaussIntegral, GaussConvolution::GaussValue,
                                      GaussConvolution::Gauss1OrdDer};
    const Integral integral = integrals[order];

    // Their integrals over everything beyond a cell end at 0, except that of the Gaussian itself.
    const double whole = order == 0 ? 1.0 : 0.0;
    std::vector<double> mask;
    mask.push_back(whole - integral(n - 0.5, sigma));
    // The cell at i is integrated around -i, so weights before the middle of a first derivative
    // are negative and those after it positive: values that rise along the raster give a positive
    // result. Neighbouring cells share their limits, so all terms cancel except `whole`. Smoothing
    // thus keeps a constant raster as it is, and derivatives turn it into 0, up to rounding.
    for (int i = 1 - n; i < n; ++i)
        mask.push_back(integral(0.5 - i, sigma) - integral(-0.5 - i, sigma));
    mask.push_back(integral(0.5 - n, sigma));
    return mask;
}

}  // namespace Norvane::Ko::detail
