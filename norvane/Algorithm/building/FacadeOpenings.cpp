#include "norvane/Algorithm/building/FacadeOpenings.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace Norvane::Ko::detail {

void AcceptAlignedCandidates(const std::vector<FacadeBox>& candidates, std::vector<FacadeBox>& openings)
{
    constexpr int largestDifference = 2;
    const std::vector<FacadeBox> references = openings;
    for (const FacadeBox& box : candidates) {
        const bool hasOneInColumn = std::ranges::any_of(references, [&](const FacadeBox& other) {
            return other.left == box.left && other.right == box.right &&
                   std::abs(other.rows - box.rows) <= largestDifference;
        });
        const bool hasOneInRow = std::ranges::any_of(references, [&](const FacadeBox& other) {
            return other.bottom == box.bottom && other.top == box.top;
        });
        if (hasOneInColumn && hasOneInRow) openings.push_back(box);
    }
}

namespace {

/// Joins boxes side by side that are about as high and end at the same line above or below.
void JoinSideways(std::vector<FacadeBox>& boxes)
{
    constexpr int largestDifference = 1;
    for (auto box = boxes.begin(); box != boxes.end(); ++box) {
        const auto absorb = [box](const FacadeBox& other) {
            const bool touches = other.right == box->left || other.left == box->right;
            const bool isLevel = other.bottom == box->bottom || other.top == box->top;
            if (!touches || !isLevel || std::abs(other.rows - box->rows) > largestDifference) return false;
            box->left = std::min(box->left, other.left);
            box->right = std::max(box->right, other.right);
            box->columns += other.columns;
            return true;
        };
        // A box that has grown may touch others.
        std::size_t count = 0;
        do {
            count = boxes.size();
            boxes.erase(std::remove_if(std::next(box), boxes.end(), absorb), boxes.end());
        } while (boxes.size() < count);
    }
}

void SwapAxes(std::vector<FacadeBox>& boxes)
{
    for (FacadeBox& box : boxes)
        box = {box.bottom, box.left, box.top, box.right, box.rows, box.columns};
}

void DropThinNeighbours(std::vector<FacadeBox>& boxes)
{
    constexpr int thin = 2;
    const auto isWithin = [](const FacadeBox& a, const FacadeBox& b) {
        return b.left <= a.left && a.right <= b.right;
    };
    for (auto box = boxes.begin(); box != boxes.end();) {
        const bool isThin = box->columns <= thin || box->rows <= thin;
        const bool isPartOfLarger = isThin && std::ranges::any_of(boxes, [&](const FacadeBox& other) {
                                        return (box->top == other.bottom || box->bottom == other.top) &&
                                               (isWithin(*box, other) || isWithin(other, *box)) &&
                                               box->columns * box->rows < other.columns * other.rows;
                                    });
        box = isPartOfLarger ? boxes.erase(box) : std::next(box);
    }
}

}  // namespace

void MergeFacadeBoxes(std::vector<FacadeBox>& openings)
{
    JoinSideways(openings);
    SwapAxes(openings);
    JoinSideways(openings);
    SwapAxes(openings);
    DropThinNeighbours(openings);
}

namespace {

/// The border between cells that is nearest to each line. The first line's own cell lies between the lines.
std::vector<int> BordersAtLines(const std::vector<double>& lines, double low, double cellSize)
{
    std::vector<int> borders;
    for (const double line : lines)
        borders.push_back(static_cast<int>((line - low) / cellSize + 0.5));
    borders.front() = std::max(0, static_cast<int>(std::ceil((lines.front() - low) / cellSize)) - 1);
    return borders;
}

/// Tells openings from the wall by how many of their cells hold points.
class BoxClassifier {
public:
    BoxClassifier(const PlanarCells& cells, const std::vector<FacadeEdgePoint>& edgePoints)
        : cells_(cells),
          isEdge_(cells.cellCount()),
          top_(cells.columns(), -1),
          left_(cells.rows(), cells.columns()),
          right_(cells.rows(), -1)
    {
        for (const FacadeEdgePoint& p : edgePoints)
            isEdge_[cells.numberOf(p.column, p.row)] = true;
        for (int row = 0; row < cells.rows(); ++row) {
            std::vector<int> wall;
            for (int column = 0; column < cells.columns(); ++column) {
                if (cells.isEmpty(column, row)) continue;
                top_[column] = row;
                wall.push_back(column);
            }
            // The outermost cell may hold the edge of the next house.
            if (wall.size() < 2) continue;
            left_[row] = wall[1];
            right_[row] = wall[wall.size() - 2];
        }
    }

    /// Adds the box to those of its kind, if it isn't part of the wall. `column` and `row` are its first.
    void classify(const FacadeBox& box, int column, int row)
    {
        constexpr double mostInOpening = 0.4, mostInCandidate = 0.6, fullWall = 0.95;
        int filled = 0, occupied = 0, beyond = 0;
        for (int y = 0; y < box.rows; ++y) {
            for (int x = 0; x < box.columns; ++x) {
                const int cell = cells_.numberOf(column + x, row + y);
                if (cells_.isEmpty(cell)) {
                    beyond += isBeyondWall(column + x, row + y);
                    continue;
                }
                ++filled;
                // The wall reaches into the outermost cells of an opening.
                const bool isOutermost = x == 0 || x == box.columns - 1 || y == 0 || y == box.rows - 1;
                if (!isOutermost || !isEdge_[cell]) ++occupied;
            }
        }
        const double area = static_cast<double>(box.columns) * box.rows;
        if (filled / area >= fullWall || 2 * beyond > area - filled) return;
        if (occupied / area < mostInOpening) {
            openings.push_back(box);
        } else if (occupied / area < mostInCandidate) {
            candidates.push_back(box);
        }
    }

    std::vector<FacadeBox> openings, candidates;

private:
    /// Whether an empty cell has no wall above and none on one side, like the air beside a gable.
    bool isBeyondWall(int column, int row) const
    {
        return row > top_[column] && (column < left_[row] || column > right_[row]);
    }

    const PlanarCells& cells_;
    std::vector<bool> isEdge_;
    /// The last cell of the wall in each column, and the outermost but one on each side of a row.
    std::vector<int> top_, left_, right_;
};

/// Far longer in one direction than in the other.
bool IsStrip(const FacadeOpening& opening)
{
    constexpr double narrowest = 2.0 / 13.0, widest = 6.5;
    const float width = static_cast<float>(opening.high.x - opening.low.x);
    const float height = static_cast<float>(opening.high.y - opening.low.y);
    const float ratio = width / height;
    return ratio < narrowest || ratio > widest;
}

}  // namespace

std::vector<FacadeOpening> FindFacadeOpenings(const PlanarCells& cells,
                                              const std::vector<FacadeEdgePoint>& edgePoints,
                                              const FacadeLines& lines)
{
    const auto& [verticals, horizontals] = lines;
    const std::vector<int> columns = BordersAtLines(verticals, cells.low().x, cells.cellSize());
    const std::vector<int> rows = BordersAtLines(horizontals, cells.low().y, cells.cellSize());
    BoxClassifier boxes(cells, edgePoints);
    for (int j = 0; j + 1 < std::ssize(rows); ++j) {
        for (int i = 0; i + 1 < std::ssize(columns); ++i) {
            boxes.classify({i, j, i + 1, j + 1, columns[i + 1] - columns[i], rows[j + 1] - rows[j]},
                           columns[i], rows[j]);
        }
    }
    AcceptAlignedCandidates(boxes.candidates, boxes.openings);
    MergeFacadeBoxes(boxes.openings);

    std::vector<FacadeOpening> openings;
    for (const FacadeBox& box : boxes.openings) {
        const FacadeOpening opening = {{verticals[box.left], horizontals[box.bottom]},
                                       {verticals[box.right], horizontals[box.top]}};
        if (!IsStrip(opening)) openings.push_back(opening);
    }
    return openings;
}

}  // namespace Norvane::Ko::detail
