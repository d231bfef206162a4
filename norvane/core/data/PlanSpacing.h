#pragma once

#include <vector>

#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// How far apart the points of a plan lie: of what is seen from one side, such as a building from above.
/// Unlike `PointSpacing`, it doesn't take walls for points that lie close together.
class PlanSpacing {
public:
    /// `spacing` is the mean one of the points in space.
    PlanSpacing(const std::vector<RyGePoint2d>& plan, double spacing);

    /// Whether points lie much farther apart than on average around most of some places on the rim. They
    /// don't where walls stand, which are dense from above.
    bool isSparseAt(const std::vector<RyGePoint2d>& places) const;
    /// The spacing where points are sparse; the mean one when they are spread evenly. Up to 2 % of strays
    /// don't matter. Rows of points may lie farther apart than that.
    double whereSparse() const;

private:
    /// What the spacing is at most around `share` of the places.
    double spacingAt(const std::vector<RyGePoint2d>& places, double share) const;

    std::vector<RyGePoint2d> points_;
    KNNProducer index_;
    double mean_, scale_;
};

}  // namespace Norvane::Ko::detail
