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

/// Puts the points in order by clusters of them, about a `step` apart: at least the width of the band that
/// the points form. Follows the shortest tree that joins them, and so gets across a gap without a look at the
/// other points: however wide it is, bends elsewhere keep their steps. Where the curve crosses itself, it
/// goes straight on. None when the points form no single curve, or have a gap wider than `widestGap`. The
/// points of the order differ from each other.
std::optional<CurveOrder> OrderByClusters(const std::vector<RyGePoint2d>& points, double step,
                                          double widestGap);

}  // namespace Norvane::Ko::detail
