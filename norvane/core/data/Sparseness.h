#pragma once

#include <vector>

#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// How far apart points lie where they are sparse, as a multiple of their mean spacing; 1 where they are
/// spread evenly. A step that asks whether neighbours belong together, where a rim runs or what is a gap
/// multiplies its spacing by it: far from a scanner points lie much farther apart than on average, and no gap
/// is there. `index` holds `points`; they lie on one surface.
double SparsenessOf(const std::vector<RyGePoint3d>& points, const KNNProducer& index);

/// How far apart the points of a plan lie: of what is seen from one side, such as a building from above.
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
