#pragma once

#include <vector>

#include "norvane/Export.h"

/// A derivative of a smoothed raster along its columns (c), along its rows (r), or both.
enum class DERIV_TYPE {
    /// d/dc: how the values change from column to column.
    AcrossColumns = 0,
    /// d/dr
    AcrossRows = 1,
    /// d2/dr2
    SecondAcrossRows = 2,
    /// d2/dr dc
    Mixed = 3,
    /// d2/dc2
    SecondAcrossColumns = 4,
};

/// Smooths byte rasters with a Gaussian and differentiates them. Rasters are arrays of `height` pointers to
/// rows of `width` cells; beyond its borders a raster goes on as its own mirror image.
///
/// A mask holds the Gaussian, or its first or second derivative, integrated over each cell from -n to n. The
/// outermost cells also take in all that lies beyond them.
class NORVANE_API GaussConvolution {
public:
    /// The standard normal distribution function.
    static double NormalDistributeC(double x);
    static double GaussValue(double x, double sigma);
    static double Gauss1OrdDer(double x, double sigma);
    static double GaussIntegral(double x, double sigma);

    // Each answers 2n + 1 values, which the caller releases with `free`; null, with n = 0, for a `sigma` that
    // isn't positive.

    static double* ComputeGaussMask0(long* n, double sigma);
    static double* ComputeGaussMask1(long* n, double sigma);
    static double* ComputeGaussMask2(long* n, double sigma);

    // These work on the region of rows r0 to r1 and columns c0 to c1, whose first cell goes to `out`[0][0].
    // `mask` points to the middle of a mask. A region that is empty or not inside the raster leaves `out`
    // as it is and answers true.

    /// Along r. False when the mask reaches over more than the whole raster.
    static bool ConvolveRowsGauss(unsigned char**& image, double* mask, long n, float**& out, long width,
                                  long height, long r0, long r1, long c0, long c1);
    /// Along c.
    static bool ConvolveColsGauss(float**& in, double* mask, long n, float**& out, long width, long height,
                                  long r0, long r1, long c0, long c1);
    /// Both, for one derivative. Also false for a `sigma` that isn't positive.
    static bool ConvolveGauss(unsigned char**& image, float**& out, long width, long height, double sigma,
                              DERIV_TYPE type, long r0, long r1, long c0, long c1);

    // The same for one cell. Outside of the raster they leave `out` as it is.

    static void ConvolveRowGauss4OnePixel(unsigned char**& image, long width, long height, double* mask,
                                          long n, double& out, long r, long c);
    static void ConvolveGauss4OnePixel(unsigned char**& image, float& out, long width, long height,
                                       double sigma, DERIV_TYPE type, long r, long c);
};

namespace Norvane::Ko::detail {

/// The mask of the Gaussian (order 0) or of its first or second derivative. Empty for a `sigma` that isn't
/// positive, or so large that no raster could hold the mask.
std::vector<double> GaussMask(int order, double sigma);

}  // namespace Norvane::Ko::detail
