#pragma once

#include <array>
#include <cstddef>

#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/numeric/MatrixRoutines.h"

namespace Norvane::Ko::detail {

/// The least-squares plane of points that arrive one by one: each costs the same, however many came before.
class PlaneSums {
public:
    void add(const RyGePoint3d& p)
    {
        if (count_ == 0) reference_ = p;
        const RyGeVector3d d = p - reference_;
        sum_ += d;
        scatter_.add(d);
        ++count_;
    }

    /// The points of `other`, all at once.
    void add(const PlaneSums& other)
    {
        if (count_ == 0) reference_ = other.reference_;
        const double n = static_cast<double>(other.count_);
        const RyGeVector3d shift = other.reference_ - reference_, sum = other.sum_ + n * shift;
        scatter_.add(other.scatter_);
        scatter_.addProducts(shift, other.sum_ + 0.5 * n * shift);
        sum_ += sum;
        count_ += other.count_;
    }

    std::size_t count() const { return count_; }

    /// Centroid and unit normal of the points so far; both stay as they are while there is none.
    void fit(RyGePoint3d& centre, RyGeVector3d& normal) const
    {
        if (count_ == 0) return;
        const double n = static_cast<double>(count_);
        const RyGeVector3d mean = {sum_.x / n, sum_.y / n, sum_.z / n};
        std::array<double, 9> covariance = scatter_.matrix();
        const double m[3] = {mean.x, mean.y, mean.z};
        for (int i = 0; i < 9; ++i)
            covariance[i] -= n * m[i / 3] * m[i % 3];
        double spread = 0.0;
        PlaneNormalFromCovariance(covariance.data(), normal, spread);
        normal.normalizeInPlace();
        centre = reference_ + mean;
    }

private:
    RyGePoint3d reference_;
    RyGeVector3d sum_;
    Scatter scatter_;  // about the reference
    std::size_t count_ = 0;
};

}  // namespace Norvane::Ko::detail
