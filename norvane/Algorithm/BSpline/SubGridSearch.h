#pragma once

#include <array>
#include <optional>
#include <vector>

#include "norvane/Algorithm/BSpline/OrderingGrid.h"

namespace Norvane::Ko::detail {

/// Where a sub-grid lies, seen from the previous one.
enum class GridDirection {
    Left,
    LeftBottom,
    Bottom,
    RightBottom,
    Right,
    RightTop,
    Top,
    LeftTop,
    NoDirection
};

/// Which sides of a sub-grid lead no further: left, bottom, right, top. Such a side lies on the edge of the
/// grid, or its outermost cells are all empty or visited.
using ClosedSides = std::array<bool, 4>;

/// A sub-grid, and its sides as they were before its cells became visited.
struct FoundSubGrid {
    SubGrid cells;
    ClosedSides closed{};

    bool isDeadEnd() const { return closed == ClosedSides{true, true, true, true}; }
};

/// Follows a band of points over a grid, one sub-grid after the other. Each holds points that no earlier one
/// holds.
class SubGridSearch {
public:
    /// The grid has cells and outlives the search.
    explicit SubGridSearch(const OrderingGrid& grid) : grid_(grid), visited_(grid.status.size()) {}

    /// The sub-grid around the lowest occupied cell of the leftmost occupied column.
    FoundSubGrid FindFirstSeedGrid();
    /// The sub-grid that follows the seed on one of its sides that are not `closed`.
    std::optional<FoundSubGrid> FindSecondSubGrid(const SubGrid& seed, const ClosedSides& closed);
    /// The same for a later sub-grid. The new one grows until it is wider than the band.
    std::optional<FoundSubGrid> FindNextSubGrid(const FoundSubGrid& previous, double bandWidth);

private:
    struct Candidate {
        SubGrid cells;
        GridDirection direction = GridDirection::NoDirection;
    };

    bool isOpen(int column, int row) const;
    bool hasOpenCell(const SubGrid& cells) const;
    bool isAtGridEdge(const SubGrid& cells, GridDirection side) const;
    ClosedSides closedSidesOf(const SubGrid& cells) const;
    void markVisited(const SubGrid& cells);

    SubGrid neighbourOf(const SubGrid& cells, GridDirection direction) const;
    std::vector<Candidate> GetCandidateSeeds_LBRT(const SubGrid& previous, const ClosedSides& closed,
                                                  bool mustAdjoin) const;
    std::vector<Candidate> GetCandidateSeeds_Corners(const SubGrid& previous,
                                                     const ClosedSides& closed) const;
    std::optional<Candidate> GetSubGridWithMaxPoints(const std::vector<Candidate>& candidates) const;
    SubGrid trimmed(const SubGrid& cells) const;
    std::optional<Candidate> FindNextSeedSubGrid(const SubGrid& previous, const ClosedSides& closed) const;

    template <class IsLargeEnough>
    FoundSubGrid grow(const Candidate& seed, const IsLargeEnough& isLargeEnough);
    FoundSubGrid growSeed(const Candidate& seed);

    const OrderingGrid& grid_;
    std::vector<bool> visited_;
};

}  // namespace Norvane::Ko::detail
