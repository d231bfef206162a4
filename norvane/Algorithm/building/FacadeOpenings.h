#pragma once

#include <vector>

#include "norvane/Algorithm/building/FacadeLines.h"

namespace Norvane::Ko::detail {

/// A rectangle along the axes of the facade.
struct FacadeOpening {
    RyGePoint2d low, high;
};

/// The openings between the lines of a facade, such as windows and doors.
std::vector<FacadeOpening> FindFacadeOpenings(const PlanarCells& cells,
                                              const std::vector<FacadeEdgePoint>& edgePoints,
                                              const FacadeLines& lines);

/// What lies between some lines of a facade, which are numbered from 0 in each direction.
struct FacadeBox {
    int left = 0, bottom = 0, right = 0, top = 0;
    /// How many cells the box spans.
    int columns = 0, rows = 0;

    friend bool operator==(const FacadeBox&, const FacadeBox&) = default;
};

/// Takes those half-filled boxes for openings that have an opening of nearly the same height above or below,
/// and another one beside them.
void AcceptAlignedCandidates(const std::vector<FacadeBox>& candidates, std::vector<FacadeBox>& openings);

/// Joins openings that a line cuts in two, and drops thin ones above or below larger ones.
void MergeFacadeBoxes(std::vector<FacadeBox>& openings);

}  // namespace Norvane::Ko::detail
