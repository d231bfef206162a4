/*
 * Checks the Gaussian masks and the smoothed derivatives of images that are computed with them.
 * The masks are judged by their sums and moments, and the derivatives by comparing three ways to
 * get them: over a region, for a single pixel, and row by row with SmoothedDerivatives. The
 * remaining tests cover ranges and sigmas that cannot be used, and images without any change.
 */
#include "norvane/Algorithm/lidar/GaussConvolution.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <limits>
#include <numeric>
#include <random>

#include "norvane/Algorithm/lidar/SmoothedDerivatives.h"

namespace Norvane::Ko::detail {
namespace {

// The pointers lead into the raster itself, so writing through them changes it, and it must
// outlive them.
template <class T>
std::vector<T*> RowsOf(Raster<T>& raster)
{
    std::vector<T*> rows;
    for (int r = 0; r < raster.rows(); ++r)
        rows.push_back(raster[r]);
    return rows;
}

// The generator starts from a fixed seed, so each call with the same size gives the same image.
Raster<unsigned char> Noise(int rows, int columns)
{
    std::mt19937 random(1);
    Raster<unsigned char> image(rows, columns);
    for (int r = 0; r < rows; ++r) {
        for (int c = 0; c < columns; ++c)
            image[r][c] = static_cast<unsigned char>(random());
    }
    return image;
}

TEST(GaussConvolution, MasksHoldTheGaussianAndItsDerivatives)
{
    using Mask = double* (*)(long*, double);
    struct Case {
        Mask mask;
        double sigma;
        long n;
        /// Of all values, and of all values times their distance from the middle, and its square.
        double sum, moment, secondMoment;
    };
    using Gauss = GaussConvolution;
    // The moments say what a mask makes of simple rows. The smoothing mask has the second moment
    // sigma², 4 for sigma 2. The first derivative turns a ramp of slope 1 into 1, and the second
    // turns i² into 2.
    const Case cases[] = {
        {Gauss::ComputeGaussMask0, 1.0, 4, 1, 0, 1}, {Gauss::ComputeGaussMask0, 2.0, 7, 1, 0, 4},
        {Gauss::ComputeGaussMask1, 2.0, 7, 0, 1, 0}, {Gauss::ComputeGaussMask1, 5.0, 18, 0, 1, 0},
        {Gauss::ComputeGaussMask2, 2.0, 8, 0, 0, 2}, {Gauss::ComputeGaussMask2, 5.0, 20, 0, 0, 2},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << "n " << c.n << ", sum " << c.sum);
        long n = 0;
        double* mask = c.mask(&n, c.sigma);
        ASSERT_EQ(n, c.n);
        double sum = 0.0, moment = 0.0, secondMoment = 0.0;
        // A mask has 2 n + 1 values, with its middle at index n.
        for (long i = -n; i <= n; ++i) {
            sum += mask[n + i];
            moment += mask[n + i] * i;
            secondMoment += mask[n + i] * i * i;
        }
        // The mask belongs to the caller and has to go back through free, not delete.
        std::free(mask);
        EXPECT_NEAR(sum, c.sum, 1e-12);
        EXPECT_NEAR(moment, c.moment, 0.01);
        EXPECT_NEAR(secondMoment, c.secondMoment, 0.1);
    }
    for (const double sigma : {0.0, -1.0, std::numeric_limits<double>::quiet_NaN(), 1e300}) {
        long n = 1;
        EXPECT_EQ(Gauss::ComputeGaussMask0(&n, sigma), nullptr);
        EXPECT_EQ(n, 0);
    }
}

TEST(GaussConvolution, AllWaysToDifferentiateAgree)
{
    // The second image is narrower than the masks are long.
    for (const int columns : {40, 5}) {
        const int rows = 30;
        constexpr double sigma = 3.0;
        Raster<unsigned char> image = Noise(rows, columns);
        const auto imageRows = RowsOf(image);
        auto** in = const_cast<unsigned char**>(imageRows.data());
        SmoothedDerivatives derivatives(image, sigma);
        // The order must follow the numbers cast to DERIV_TYPE below: 0 is c, 1 is r, and so on.
        const std::vector<float>* expected[] = {&derivatives.c, &derivatives.r, &derivatives.rr,
                                                &derivatives.rc, &derivatives.cc};
        for (int type = 0; type < 5; ++type) {
            SCOPED_TRACE(testing::Message() << columns << " columns, derivative " << type);
            const int top = 2, left = 1;
            // The output counts from the corner of the region: the pixel in row 2 and column 1 is
            // stored at [0][0]. The bounds passed in are inclusive.
            Raster<float> region(rows - top, columns - left);
            auto regionRows = RowsOf(region);
            float** out = regionRows.data();
            ASSERT_TRUE(GaussConvolution::ConvolveGauss(in, out, columns, rows, sigma,
                                                        static_cast<DERIV_TYPE>(type), top, rows - 1, left,
                                                        columns - 1));
            for (int r = top; r < rows; ++r) {
                // Replaces the values of the row before, so it has to run before any column of row
                // r is read.
                derivatives.computeRow(r);
                for (int c = left; c < columns; ++c) {
                    float single = 0.0F;
                    GaussConvolution::ConvolveGauss4OnePixel(in, single, columns, rows, sigma,
                                                             static_cast<DERIV_TYPE>(type), r, c);
                    ASSERT_NEAR(region[r - top][c - left], single, 1e-4);
                    ASSERT_NEAR((*expected[type])[c], single, 1e-4);
                }
            }
        }
    }
}

TEST(GaussConvolution, LeavesOutWhatCannotBeComputed)
{
    Raster<unsigned char> image = Noise(3, 20);
    auto imageRows = RowsOf(image);
    unsigned char** in = imageRows.data();
    Raster<float> result(3, 20, -1.0F);
    auto resultRows = RowsOf(result);
    float** out = resultRows.data();
    std::vector<double> mask = GaussMask(0, 1.0);
    double* middle = mask.data() + mask.size() / 2;
    // The mask reaches 4 rows to either side, more than the image's 3, hence false. An empty range
    // of rows and a last column of 20, one past the end, return true, yet nothing is written, as
    // the -1 at the end shows.
    EXPECT_FALSE(GaussConvolution::ConvolveRowsGauss(in, middle, 4, out, 20, 3, 0, 2, 0, 19));
    EXPECT_TRUE(GaussConvolution::ConvolveRowsGauss(in, middle, 4, out, 20, 3, 2, 1, 0, 19));
    EXPECT_TRUE(GaussConvolution::ConvolveRowsGauss(in, middle, 4, out, 20, 3, 0, 2, 0, 20));
    EXPECT_FALSE(GaussConvolution::ConvolveGauss(in, out, 20, 3, 0.0, DERIV_TYPE::Mixed, 0, 2, 0, 19));
    // Row 3 does not exist, so the output keeps its old value.
    GaussConvolution::ConvolveGauss4OnePixel(in, out[0][0], 20, 3, 1.0, DERIV_TYPE::Mixed, 3, 0);
    EXPECT_EQ(result[0][0], -1.0F);
}

TEST(SmoothedDerivatives, AreZeroWhereTheImageIsEven)
{
    Raster<unsigned char> image(60, 60, 200);
    // The one dark cell is too far from row 0 to be felt there, but 4 rows from row 55 it is
    // within the mask. Where all is even the result must be exactly 0, with no remainder from
    // rounding.
    image[59][0] = 0;
    SmoothedDerivatives derivatives(image, 3.0);
    derivatives.computeRow(0);
    ASSERT_EQ(derivatives.end() - derivatives.begin(), 60);
    for (const auto* row :
         {&derivatives.r, &derivatives.c, &derivatives.rr, &derivatives.rc, &derivatives.cc})
        EXPECT_EQ(*row, std::vector<float>(60, 0.0F));
    derivatives.computeRow(55);
    EXPECT_NE(derivatives.r[0], 0.0);
}

}  // namespace
}  // namespace Norvane::Ko::detail
