#pragma once

#include <vector>

#include "norvane/Algorithm/BSpline/OrderingGrid.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The way along a band of points, from one end to the other.
struct OrderingPath {
    std::vector<SubGrid> subGrids;
    /// The point nearest to the middle of each sub-grid's points.
    std::vector<RyGePoint2d> points;
    /// Whether the way leads back to where it started. One or two sub-grids always count as closed.
    bool closed = false;
};

/// Follows the band of `points` in both directions from its leftmost cell. Empty for a grid without cells.
OrderingPath GridOrdering(const std::vector<RyGePoint2d>& points, const OrderingGrid& grid);

/// The share of all points that lie within 2 cells of the way. It is small when the way ends at a gap between
/// the points and not at the end of the band.
double ShareNearPath(const std::vector<SubGrid>& subGrids, const OrderingGrid& grid);

}  // namespace Norvane::Ko::detail
