#include "norvane/Algorithm/profile/ProfileRegularizer.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <optional>

namespace Norvane::Ko::detail {

namespace {

using CurveSequence = std::vector<PieceEnd>;

/// The ends of all pieces in square cells. It keeps their first places, while joints move them.
class EndGrid {
public:
    EndGrid(const CurveList& curves, double cellSize) : cellSize_(cellSize)
    {
        RyGePoint2d corner = curves.empty() ? RyGePoint2d() : curves[0]->StartPoint();
        for (PieceEnd end = 0; end < 2 * curves.size(); ++end) {
            const RyGePoint2d& p = PointOfEnd(curves, end);
            corner = {std::min(corner.x, p.x), std::min(corner.y, p.y)};
        }
        for (PieceEnd end = 0; end < 2 * curves.size(); ++end) {
            const RyGePoint2d& p = PointOfEnd(curves, end);
            const Cell cell = {std::floor((p.y - corner.y) / cellSize),
                               std::floor((p.x - corner.x) / cellSize)};
            cellOfEnd_.push_back(cell);
            endsInCell_[cell].push_back(end);
        }
    }

    /// Corners lie at most a cell's width from the ends that meet there. So far apart are the ends of a right
    /// angle. Cells reach up to twice as far, depending on where their edges fall: a connector there would
    /// close a doorway by chance.
    double reach() const { return std::numbers::sqrt2 * cellSize_; }

    /// The ends of other pieces in the cell of `end` or beside it, row by row.
    std::vector<PieceEnd> endsNear(PieceEnd end) const
    {
        std::vector<PieceEnd> result;
        const auto [row, column] = cellOfEnd_[end];
        for (const double r : {row - 1, row, row + 1}) {
            for (const double c : {column - 1, column, column + 1}) {
                const auto cell = endsInCell_.find({r, c});
                if (cell == endsInCell_.end()) continue;
                std::copy_if(cell->second.begin(), cell->second.end(), std::back_inserter(result),
                             [&](PieceEnd other) { return PieceOf(other) != PieceOf(end); });
            }
        }
        return result;
    }

private:
    using Cell = std::pair<double, double>;  // row and column, whole numbers of any size

    double cellSize_;
    std::vector<Cell> cellOfEnd_;
    std::map<Cell, std::vector<PieceEnd>> endsInCell_;
};

/// The end next to `exit` that is nearer to it than to the other end of its piece; none beyond the grid's
/// reach.
std::optional<PieceEnd> NextEnd(const CurveList& curves, const EndGrid& grid, PieceEnd exit)
{
    const RyGePoint2d from = PointOfEnd(curves, exit), other = PointOfEnd(curves, OtherEnd(exit));
    std::optional<PieceEnd> nearest;
    double smallest = grid.reach();
    for (const PieceEnd end : grid.endsNear(exit)) {
        const RyGePoint2d& p = PointOfEnd(curves, end);
        const double distance = p.distanceTo(from);
        if (distance >= p.distanceTo(other) || distance >= smallest) continue;
        smallest = distance;
        nearest = end;
    }
    return nearest;
}

bool SharePiece(PieceEnd a, PieceEnd b)
{
    return PieceOf(a) == PieceOf(b);
}

/// Puts `next` before or behind `chain`, so that a piece that both end with comes together. False when there
/// is none.
bool Attach(CurveSequence& chain, const CurveSequence& next)
{
    if (SharePiece(next.front(), chain.front())) {
        chain.insert(chain.begin(), next.rbegin(), next.rend());
    } else if (SharePiece(next.front(), chain.back())) {
        chain.insert(chain.end(), next.begin(), next.end());
    } else if (SharePiece(next.back(), chain.back())) {
        chain.insert(chain.end(), next.rbegin(), next.rend());
    } else if (SharePiece(next.back(), chain.front())) {
        chain.insert(chain.begin(), next.begin(), next.end());
    } else {
        return false;
    }
    return true;
}

/// Joins the walks that met at a piece from opposite sides.
void MergeCurveSequences(std::vector<CurveSequence>& sequences)
{
    std::vector<CurveSequence> merged;
    std::vector<bool> used(sequences.size(), false);
    for (std::size_t k = 0; k < sequences.size(); ++k) {
        if (used[k]) continue;
        CurveSequence chain = sequences[k];
        for (std::size_t m = k + 1; m < sequences.size(); ++m) {
            if (!used[m]) used[m] = Attach(chain, sequences[m]);
        }
        if (chain.size() > 1 && chain.front() == chain.back()) chain.erase(chain.begin());
        merged.push_back(std::move(chain));
    }
    sequences = std::move(merged);
}

/// Walks along the profile from the free end `exit`. False when a corner couldn't be made.
bool Walk(const CurveList& curves, const EndGrid& grid, ProfileJoiner& joiner, PieceEnd exit,
          std::vector<bool>& used, CurveSequence& sequence)
{
    while (true) {
        used[exit] = true;
        sequence.push_back(exit);
        const std::optional<PieceEnd> entry = NextEnd(curves, grid, exit);
        if (!entry) return true;
        used[*entry] = true;
        const bool closed = std::find(sequence.begin(), sequence.end(), *entry) != sequence.end();
        if (closed) return true;
        if (!joiner.join(exit, *entry, sequence)) return false;
        exit = OtherEnd(*entry);
        if (used[exit]) return true;
    }
}

}  // namespace

bool RegularizeProfile(CurveList& curves, double joinDistance, double angleDegrees, double spacing,
                       std::vector<std::vector<PieceEnd>>& sequences, double longestConnector)
{
    const std::size_t endCount = 2 * curves.size();
    if (!(joinDistance > 0.0)) {
        for (PieceEnd end = 0; end < endCount; end += 2)
            sequences.push_back({OtherEnd(end), end});
        return true;
    }
    const EndGrid grid(curves, 2.0 * joinDistance);
    ProfileJoiner joiner(curves, angleDegrees, joinDistance, spacing, longestConnector);
    std::vector<bool> used(endCount, false);
    for (PieceEnd end = 0; end < endCount; ++end) {
        if (used[end]) continue;
        CurveSequence sequence;
        if (!Walk(curves, grid, joiner, end, used, sequence)) return false;
        sequences.push_back(std::move(sequence));
    }
    MergeCurveSequences(sequences);
    return true;
}

}  // namespace Norvane::Ko::detail
