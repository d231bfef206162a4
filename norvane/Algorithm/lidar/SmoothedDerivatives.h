#pragma once

#include <vector>

#include "norvane/Algorithm/lidar/Raster.h"

namespace Norvane::Ko::detail {

/// All first and second derivatives of a byte raster smoothed by a Gaussian, row by row: the same as those of
/// `GaussConvolution`, at a fraction of their cost. Where the raster is even they are exactly 0.
class SmoothedDerivatives {
public:
    /// `sigma` is positive and counts in cells. The image must outlive this object.
    SmoothedDerivatives(const Raster<unsigned char>& image, double sigma);

    void computeRow(int row);

    /// The columns, from `begin` to before `end`, where the last row isn't 0 throughout. Only these were
    /// computed.
    int begin() const { return begin_; }
    int end() const { return end_; }

    /// Derivatives of the last row, one value a column.
    std::vector<float> r, c, rr, rc, cc;

private:
    struct Taps {
        float smooth, slope, bend;
    };
    /// A row smoothed or differentiated along r, with its mirror image on both sides.
    using WideRow = std::vector<float>;

    void findColumns(int row);
    void convolveAlongRows(int row);
    void convolveAlongColumns();

    const Raster<unsigned char>& image_;
    /// Of the three masks at 1, 2, ... cells from their middle.
    std::vector<Taps> taps_;
    int reach_;
    /// Where the first and after the last cell lies that isn't 0, for each row of the image.
    std::vector<int> firstFilled_, endFilled_;
    int begin_ = 0, end_ = 0;
    WideRow smooth_, slope_, bend_;
};

}  // namespace Norvane::Ko::detail
