/*
 * Scans the occupied cells row by row and records, for every side that opens onto two empty cells,
 * the cell's point farthest that way, so the result is ordered by row, then by column.
 */
#include "norvane/Algorithm/building/FacadeEdges.h"

#include <algorithm>

namespace Norvane::Ko::detail {

std::vector<FacadeEdgePoint> FindFacadeEdgePoints(const PlanarCells& cells)
{
    struct Side {
        int x, y;
    };
    constexpr Side sides[] = {{0, -1}, {0, 1}, {1, 0}, {-1, 0}};
    std::vector<FacadeEdgePoint> edgePoints;
    for (int row = 0; row < cells.rows(); ++row) {
        for (int column = 0; column < cells.columns(); ++column) {
            if (cells.isEmpty(column, row)) continue;
            for (const auto& [x, y] : sides) {
                // The indices reach up to two cells beyond the grid, so isEmpty has to answer for
                // those as well.
                if (!cells.isEmpty(column + x, row + y) || !cells.isEmpty(column + 2 * x, row + 2 * y))
                    continue;
                const RyGeVector2d outwards = {static_cast<double>(x), static_cast<double>(y)};
                const auto reachOf = [&](const RyGePoint2d& p) { return outwards.dotProduct(p.asVector()); };
                const auto points = cells.pointsIn(cells.numberOf(column, row));
                edgePoints.push_back({*std::ranges::max_element(points, {}, reachOf), column, row});
            }
        }
    }
    return edgePoints;
}

}  // namespace Norvane::Ko::detail
