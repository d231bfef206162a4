#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "norvane/core/neighbours/PointTree.h"

namespace Norvane::Ko::detail {

/// Linear prediction over the ground plan: what was measured at some places, with noise, tells what to expect
/// at others. Near places have similar values; a few correlation lengths away nothing is known but the mean,
/// 0.
class ResidualPrediction {
public:
    /// Heights of `places` don't matter. `accuracy` is the share of the values that may be missing from what
    /// is predicted; a smaller one takes longer.
    ResidualPrediction(std::vector<RyGePoint3d> places, double correlationLength, double accuracy);

    /// How much each place contributes to the values elsewhere when `values` were measured with noise of the
    /// variances `noise`. The value expected at a place itself is its measured one less `noise` times this.
    std::vector<double> contributions(std::span<const double> values, std::span<const double> noise) const;

    /// The value expected at any place.
    double valueAt(const RyGePoint3d& place, std::span<const double> contributions);

private:
    double covariance(double squaredDistance) const;
    void findNear(const RyGePoint3d& place);
    void addCovariancesTimes(std::span<const double> x, std::span<double> sum) const;

    double accuracy_;
    float inverseSquaredLength_;
    double reach_;
    PointTree places_;
    std::vector<Neighbour> near_;

    /// Covariances of each place with those before it, as far as there are any.
    struct Pair {
        std::uint32_t place;
        float covariance;
    };
    std::vector<Pair> pairs_;
    std::vector<std::size_t> pairEnds_;
};

}  // namespace Norvane::Ko::detail
