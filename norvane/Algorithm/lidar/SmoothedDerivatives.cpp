/*
 * Computes the first and second derivatives of a raster smoothed by a Gaussian, one row at a time.
 * Each mask is split in two passes: the first runs across neighbouring rows into three wide
 * buffers, the second along the columns of these buffers into r, c, rr, rc and cc. The constructor
 * prepares the masks and the filled range of each row, so that computeRow can pass over empty
 * parts. Only columns from begin_ up to end_ are written, and cells outside keep what an earlier
 * row left there.
 */
#include "norvane/Algorithm/lidar/SmoothedDerivatives.h"

#include <algorithm>

#include "norvane/Algorithm/lidar/GaussConvolution.h"

namespace Norvane::Ko::detail {

namespace {

/// Sums of as many columns as stay in the fastest memory. On the stack, where the compiler knows that nothing
/// else changes them.
constexpr int blockSize = 256;
using Sums = float[blockSize];

}  // namespace

// A mask is the same on both sides of its middle, or the same with the other sign. So the cells at j and -j
// share one multiplication: that of their difference, or of how far their sum is from twice the middle. What
// is even then gives 0, whatever the rounding, and doesn't look like a very faint line.

SmoothedDerivatives::SmoothedDerivatives(const Raster<unsigned char>& image, double sigma)
    : r(image.columns()), c(r), rr(r), rc(r), cc(r), image_(image)
{
    const std::vector<double> masks[] = {GaussMask(0, sigma), GaussMask(1, sigma), GaussMask(2, sigma)};
    reach_ = static_cast<int>(masks[2].size() / 2);  // the longest
    const auto tap = [&](int order, int j) {
        const std::vector<double>& mask = masks[order];
        // A shorter mask gives 0 beyond its end: with 7 values the middle is 3, and j = 4 leads to
        // 7, which is outside.
        const std::size_t i = mask.size() / 2 + j;
        return i < mask.size() ? static_cast<float>(mask[i]) : 0.0F;
    };
    for (int j = 1; j <= reach_; ++j)
        taps_.push_back({tap(0, j), tap(1, j), tap(2, j)});

    for (int row = 0; row < image.rows(); ++row) {
        const unsigned char *first = image[row], *last = first + image.columns();
        const auto isFilled = [](unsigned char value) { return value != 0; };
        const auto filled = std::find_if(first, last, isFilled);
        // Range from the first filled cell to behind the last, with gaps inside ignored: 0 0 5 0 7
        // 0 gives 2 and 5. In an empty row both are the column count.
        firstFilled_.push_back(static_cast<int>(filled - first));
        while (last != filled && !isFilled(last[-1]))
            --last;
        endFilled_.push_back(static_cast<int>(last - first));
    }
    // Column x lies at reach_ + x, which leaves room on both sides for the mirrored border.
    smooth_.resize(image.columns() + 2 * reach_);
    slope_ = bend_ = smooth_;
}

void SmoothedDerivatives::computeRow(int row)
{
    findColumns(row);
    if (begin_ == end_) return;
    convolveAlongRows(row);
    convolveAlongColumns();
}

void SmoothedDerivatives::findColumns(int row)
{
    const int first = std::max(0, row - reach_), last = std::min(image_.rows() - 1, row + reach_);
    begin_ = image_.columns();
    end_ = 0;
    for (int i = first; i <= last; ++i) {
        // An empty row would otherwise push end_ to the last column, as its range starts and ends
        // there.
        if (firstFilled_[i] == endFilled_[i]) continue;
        begin_ = std::min(begin_, firstFilled_[i]);
        end_ = std::max(end_, endFilled_[i]);
    }
    if (begin_ >= end_) {
        // Equal ends tell computeRow that no row within reach has a filled cell.
        begin_ = end_ = 0;
        return;
    }
    // A filled cell also affects the results up to reach_ columns beside it.
    begin_ = std::max(0, begin_ - reach_);
    end_ = std::min(image_.columns(), end_ + reach_);
}

void SmoothedDerivatives::convolveAlongRows(int row)
{
    // The second pass reads up to reach_ cells beyond the range, where values of the former row
    // would still stand.
    for (WideRow* wide : {&smooth_, &slope_, &bend_})
        std::ranges::fill(*wide, 0.0F);
    const int rows = image_.rows(), columns = image_.columns();
    for (int block = begin_; block < end_; block += blockSize) {
        const int count = std::min(blockSize, end_ - block);
        const unsigned char* middle = image_[row] + block;
        Sums smooth, slope = {}, bend = {};
        // Smoothing starts from the middle cell and adds weighted excesses, which relies on a mask
        // with the sum 1. Where all cells are 7, each excess is 0 and the result is exactly 7.
        std::copy_n(middle, count, smooth);
        for (int j = 1; j <= reach_; ++j) {
            const Taps taps = taps_[j - 1];
            const unsigned char* before = image_[static_cast<int>(MirroredIndex(row - j, rows))] + block;
            const unsigned char* after = image_[static_cast<int>(MirroredIndex(row + j, rows))] + block;
            for (int i = 0; i < count; ++i) {
                // Bytes are subtracted as int, so 10 - 200 gives -190 and doesn't wrap around.
                const auto difference = static_cast<float>(after[i] - before[i]);
                const auto excess = static_cast<float>(after[i] + before[i] - 2 * middle[i]);
                smooth[i] += taps.smooth * excess;
                slope[i] += taps.slope * difference;
                bend[i] += taps.bend * excess;
            }
        }
        std::copy_n(smooth, count, &smooth_[reach_ + block]);
        std::copy_n(slope, count, &slope_[reach_ + block]);
        std::copy_n(bend, count, &bend_[reach_ + block]);
    }
    // Needs all blocks to be done, since the mirrored cells are copied from finished ones. With
    // this border the second pass needs no test for the edge of the raster.
    for (WideRow* wide : {&smooth_, &slope_, &bend_}) {
        float* cells = wide->data() + reach_;
        for (int j = 1; j <= reach_; ++j) {
            cells[-j] = cells[MirroredIndex(-j, columns)];
            cells[columns - 1 + j] = cells[MirroredIndex(columns - 1 + j, columns)];
        }
    }
}

void SmoothedDerivatives::convolveAlongColumns()
{
    for (int block = begin_; block < end_; block += blockSize) {
        const int count = std::min(blockSize, end_ - block);
        const float* smooth = &smooth_[reach_ + block];
        const float* slope = &slope_[reach_ + block];
        const float* bend = &bend_[reach_ + block];
        // The sums that are only smoothed in this pass, for r and rr, start from their middle
        // cell. The others take a derivative along the columns and start from 0.
        Sums sumR, sumC = {}, sumRR, sumRC = {}, sumCC = {};
        std::copy_n(slope, count, sumR);
        std::copy_n(bend, count, sumRR);
        for (int j = 1; j <= reach_; ++j) {
            const Taps taps = taps_[j - 1];
            for (int i = 0; i < count; ++i) {
                sumR[i] += taps.smooth * (slope[i + j] + slope[i - j] - 2.0F * slope[i]);
                sumRR[i] += taps.smooth * (bend[i + j] + bend[i - j] - 2.0F * bend[i]);
                sumC[i] += taps.slope * (smooth[i + j] - smooth[i - j]);
                // The mixed derivative takes the slope across rows from the first pass and its
                // slope along the columns here.
                sumRC[i] += taps.slope * (slope[i + j] - slope[i - j]);
                sumCC[i] += taps.bend * (smooth[i + j] + smooth[i - j] - 2.0F * smooth[i]);
            }
        }
        std::copy_n(sumR, count, &r[block]);
        std::copy_n(sumC, count, &c[block]);
        std::copy_n(sumRR, count, &rr[block]);
        std::copy_n(sumRC, count, &rc[block]);
        std::copy_n(sumCC, count, &cc[block]);
    }
}

}  // namespace Norvane::Ko::detail
