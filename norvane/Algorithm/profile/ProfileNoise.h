#pragma once

#include <vector>

#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// How far the points of a section scatter about its lines and arcs. That differs from place to place: a
/// depth camera measures ever more coarsely the farther it sees.
class ProfileNoise {
public:
    explicit ProfileNoise(const std::vector<RyGePoint2d>& points);

    /// A standard deviation.
    double at(const RyGePoint2d& p) const;

private:
    /// Some of the points, and the noise around them.
    std::vector<RyGePoint2d> places_;
    std::vector<double> deviations_;
    KNNProducer index_;
};

/// How far the points of a section usually scatter across its lines, however densely they lie.
double UsualNoise(const std::vector<RyGePoint2d>& points);

}  // namespace Norvane::Ko::detail
