#pragma once

#include <vector>

#include "norvane/Algorithm/building/PlanarCells.h"

namespace Norvane::Ko::detail {

/// A point where the wall ends, and its cell.
struct FacadeEdgePoint {
    RyGePoint2d position;
    int column = 0, row = 0;
};

/// The outermost point of each cell towards every side on which the next two cells are empty: on the rim of
/// the facade and of its openings. A point on a corner counts for both sides.
std::vector<FacadeEdgePoint> FindFacadeEdgePoints(const PlanarCells& cells);

}  // namespace Norvane::Ko::detail
