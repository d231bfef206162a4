#include "norvane/Algorithm/BSpline/SubGridSearch.h"

#include <algorithm>

namespace Norvane::Ko::detail {

namespace {

constexpr int directionCount = 8;
/// In the order of `ClosedSides`. The corner after a side lies between that side and the next.
constexpr std::array sides = {GridDirection::Left, GridDirection::Bottom, GridDirection::Right,
                              GridDirection::Top};

struct Offset {
    int x, y;
};

Offset OffsetOf(GridDirection direction)
{
    constexpr Offset offsets[] = {{-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0},
                                  {1, 1},  {0, 1},   {-1, 1}, {0, 0}};
    return offsets[static_cast<int>(direction)];
}

GridDirection Opposite(GridDirection direction)
{
    return static_cast<GridDirection>((static_cast<int>(direction) + directionCount / 2) % directionCount);
}

/// The outermost cells of a sub-grid on one side, or the one in a corner.
SubGrid BorderOf(SubGrid cells, GridDirection direction)
{
    const auto [x, y] = OffsetOf(direction);
    if (x < 0) cells.right = cells.left;
    if (x > 0) cells.left = cells.right;
    if (y < 0) cells.top = cells.bottom;
    if (y > 0) cells.bottom = cells.top;
    return cells;
}

/// Keeps of the range the half nearest to where the step came from, or the middle half across the step.
void KeepNearHalf(int& low, int& high, int offset)
{
    const int size = high - low + 1;
    if (offset < 0) {
        low += size / 2;
    } else if (offset > 0) {
        high -= size / 2;
    } else {
        low += size / 4;
        high -= size / 4;
    }
}

/// Moves the open sides outwards by one cell, but never back to where the step in `direction` came from. An
/// open side doesn't lie on the edge of the grid.
void Extend(SubGrid& cells, const ClosedSides& closed, GridDirection direction)
{
    const auto [x, y] = OffsetOf(direction);
    const auto [left, bottom, right, top] = closed;
    if (!left && x <= 0) --cells.left;
    if (!bottom && y <= 0) --cells.bottom;
    if (!right && x >= 0) ++cells.right;
    if (!top && y >= 0) ++cells.top;
}

double ExtentOf(const SubGrid& cells, double step)
{
    return std::max(cells.width(), cells.height()) * step;
}

}  // namespace

bool SubGridSearch::isOpen(int column, int row) const
{
    const std::size_t cell = grid_.cell(column, row);
    return grid_.status[cell] != GridStatus::Empty && !visited_[cell];
}

bool SubGridSearch::hasOpenCell(const SubGrid& cells) const
{
    for (int row = cells.bottom; row <= cells.top; ++row) {
        for (int column = cells.left; column <= cells.right; ++column) {
            if (isOpen(column, row)) return true;
        }
    }
    return false;
}

bool SubGridSearch::isAtGridEdge(const SubGrid& cells, GridDirection direction) const
{
    const auto [x, y] = OffsetOf(direction);
    return (x < 0 && cells.left <= 0) || (x > 0 && cells.right >= grid_.gridX - 1) ||
           (y < 0 && cells.bottom <= 0) || (y > 0 && cells.top >= grid_.gridY - 1);
}

ClosedSides SubGridSearch::closedSidesOf(const SubGrid& cells) const
{
    ClosedSides closed;
    for (std::size_t i = 0; i < sides.size(); ++i)
        closed[i] = isAtGridEdge(cells, sides[i]) || !hasOpenCell(BorderOf(cells, sides[i]));
    return closed;
}

void SubGridSearch::markVisited(const SubGrid& cells)
{
    for (int row = cells.bottom; row <= cells.top; ++row) {
        for (int column = cells.left; column <= cells.right; ++column)
            visited_[grid_.cell(column, row)] = true;
    }
}

/// The rectangle of the same size beside `cells`, which don't reach the edge of the grid there, as far as it
/// lies in the grid.
SubGrid SubGridSearch::neighbourOf(const SubGrid& cells, GridDirection direction) const
{
    const auto [x, y] = OffsetOf(direction);
    const int dx = x * cells.width(), dy = y * cells.height();
    return {std::max(cells.left + dx, 0), std::min(cells.right + dx, grid_.gridX - 1),
            std::max(cells.bottom + dy, 0), std::min(cells.top + dy, grid_.gridY - 1)};
}

std::vector<SubGridSearch::Candidate> SubGridSearch::GetCandidateSeeds_LBRT(const SubGrid& previous,
                                                                            const ClosedSides& closed,
                                                                            bool mustAdjoin) const
{
    std::vector<Candidate> candidates;
    for (std::size_t i = 0; i < sides.size(); ++i) {
        const GridDirection side = sides[i];
        if (closed[i] || isAtGridEdge(previous, side)) continue;
        const SubGrid cells = neighbourOf(previous, side);
        if (!mustAdjoin || hasOpenCell(BorderOf(cells, Opposite(side)))) candidates.push_back({cells, side});
    }
    return candidates;
}

std::vector<SubGridSearch::Candidate> SubGridSearch::GetCandidateSeeds_Corners(
    const SubGrid& previous, const ClosedSides& closed) const
{
    std::vector<Candidate> candidates;
    for (std::size_t i = 0; i < sides.size(); ++i) {
        const auto corner = static_cast<GridDirection>(static_cast<int>(sides[i]) + 1);
        if (closed[i] || closed[(i + 1) % sides.size()] || isAtGridEdge(previous, corner)) continue;
        const SubGrid cells = neighbourOf(previous, corner);
        const SubGrid nearest = BorderOf(cells, Opposite(corner));
        if (grid_.status[grid_.cell(nearest.left, nearest.bottom)] != GridStatus::Empty)
            candidates.push_back({cells, corner});
    }
    return candidates;
}

/// The first candidate with the most points in cells not visited yet; none when no candidate has any.
std::optional<SubGridSearch::Candidate> SubGridSearch::GetSubGridWithMaxPoints(
    const std::vector<Candidate>& candidates) const
{
    std::optional<Candidate> best;
    std::size_t most = 0;
    for (const Candidate& candidate : candidates) {
        const SubGrid& cells = candidate.cells;
        std::size_t count = 0;
        for (int row = cells.bottom; row <= cells.top; ++row) {
            for (int column = cells.left; column <= cells.right; ++column) {
                if (isOpen(column, row)) count += grid_.sets[grid_.cell(column, row)].size();
            }
        }
        if (count > most) {
            most = count;
            best = candidate;
        }
    }
    return best;
}

/// The smallest rectangle around the open cells, of which there is at least one.
SubGrid SubGridSearch::trimmed(const SubGrid& cells) const
{
    SubGrid result = {cells.right, cells.left, cells.top, cells.bottom};
    for (int row = cells.bottom; row <= cells.top; ++row) {
        for (int column = cells.left; column <= cells.right; ++column) {
            if (!isOpen(column, row)) continue;
            result = {std::min(result.left, column), std::max(result.right, column),
                      std::min(result.bottom, row), std::max(result.top, row)};
        }
    }
    return result;
}

/// Looks beside the previous sub-grid first, then across its corners, and last across a gap.
std::optional<SubGridSearch::Candidate> SubGridSearch::FindNextSeedSubGrid(const SubGrid& previous,
                                                                           const ClosedSides& closed) const
{
    std::optional<Candidate> seed = GetSubGridWithMaxPoints(GetCandidateSeeds_LBRT(previous, closed, true));
    if (!seed) seed = GetSubGridWithMaxPoints(GetCandidateSeeds_Corners(previous, closed));
    if (!seed) seed = GetSubGridWithMaxPoints(GetCandidateSeeds_LBRT(previous, closed, false));
    if (!seed) return std::nullopt;

    const SubGrid whole = trimmed(seed->cells);
    SubGrid half = whole;
    const auto [x, y] = OffsetOf(seed->direction);
    KeepNearHalf(half.left, half.right, x);
    KeepNearHalf(half.bottom, half.top, y);
    // Without an open cell the search would stand still here.
    seed->cells = hasOpenCell(half) ? half : whole;
    return seed;
}

/// Ends at the latest when nothing more is added: then the sides only have visited cells.
template <class IsLargeEnough>
FoundSubGrid SubGridSearch::grow(const Candidate& seed, const IsLargeEnough& isLargeEnough)
{
    FoundSubGrid found{seed.cells};
    while (true) {
        found.closed = closedSidesOf(found.cells);
        markVisited(found.cells);
        if (isLargeEnough(found)) return found;
        Extend(found.cells, found.closed, seed.direction);
    }
}

FoundSubGrid SubGridSearch::growSeed(const Candidate& seed)
{
    return grow(seed, [this](const FoundSubGrid& found) {
        return std::count(found.closed.begin(), found.closed.end(), true) >= 2 ||
               ExtentOf(found.cells, grid_.step) > 2.0 * grid_.step;
    });
}

FoundSubGrid SubGridSearch::FindFirstSeedGrid()
{
    for (int column = 0; column < grid_.gridX; ++column) {
        for (int row = 0; row < grid_.gridY; ++row) {
            if (isOpen(column, row)) return growSeed({{column, column, row, row}});
        }
    }
    return {};
}

std::optional<FoundSubGrid> SubGridSearch::FindSecondSubGrid(const SubGrid& seed, const ClosedSides& closed)
{
    const std::optional<Candidate> next = FindNextSeedSubGrid(seed, closed);
    if (!next) return std::nullopt;
    return growSeed(*next);
}

std::optional<FoundSubGrid> SubGridSearch::FindNextSubGrid(const FoundSubGrid& previous, double bandWidth)
{
    const std::optional<Candidate> next = FindNextSeedSubGrid(previous.cells, previous.closed);
    if (!next) return std::nullopt;
    return grow(*next, [&](const FoundSubGrid& found) {
        const auto [left, bottom, right, top] = found.closed;
        return ExtentOf(found.cells, grid_.step) > bandWidth || (left && bottom) || (right && top);
    });
}

}  // namespace Norvane::Ko::detail
