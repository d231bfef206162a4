#pragma once

#include <optional>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// One point for each step along a curve, from one end to the other.
struct CurveOrder {
    std::vector<RyGePoint2d> points;
    bool closed = false;
};

/// Follows the shortest tree that joins the points, and so gets across a gap without a look at the other
/// points: however wide it is, bends elsewhere keep their steps. `step` is at least the width of the band
/// that the points form. None when they form no single curve without crossings, or have a gap wider than
/// `widestGap`. The points differ from each other.
std::optional<CurveOrder> OrderAlongTree(const std::vector<RyGePoint2d>& points, double step,
                                         double widestGap);

}  // namespace Norvane::Ko::detail
