#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Algorithm/building/FacadeEdges.h"

namespace Norvane::Ko::detail {

/// The lines along which the sides, tops and bottoms of a facade and its openings lie, in ascending order and
/// more than a cell apart.
struct FacadeLines {
    /// The x of the vertical lines and the y of the horizontal ones.
    std::vector<double> verticals, horizontals;
};
FacadeLines FindFacadeLines(const std::vector<FacadeEdgePoint>& edgePoints, double cellSize);

struct CountPeak {
    /// The last place of the highest count.
    std::size_t position = 0;
    /// How far it stands out from the lower one of the valleys beside it.
    int height = 0;
};

/// The peaks in a row of counts that stand out by more than 4. Dips and bumps within four counts don't
/// matter. A row that still rises at its end has no peak there.
std::vector<CountPeak> FindCountPeaks(const std::vector<int>& counts);

}  // namespace Norvane::Ko::detail
