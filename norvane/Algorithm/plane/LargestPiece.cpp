#include "norvane/Algorithm/plane/LargestPiece.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>

#include "norvane/Algorithm/plane/BoundaryPolygons.h"
#include "norvane/core/grids/CellRaster.h"
#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

/// Rolls an empty disc around points and notes each one that it touches. It can't pass between points less
/// than its diameter apart, so that it comes back to its start whatever lies in between.
class RollingDisc {
public:
    RollingDisc(const std::vector<RyGePoint2d>& points, double radius)
        : points_(points), index_(&points), radius_(radius)
    {
    }

    std::vector<RyGePoint2d> rollAround()
    {
        // Each pair of neighbours is met once in each direction, and no more than three times as many pairs
        // as points have room in a plane.
        const std::size_t mostSteps = 6 * points_.size();
        const auto leftmost = std::ranges::min_element(points_, {}, &RyGePoint2d::x);
        const std::size_t start = static_cast<std::size_t>(leftmost - points_.begin());
        std::vector<std::size_t> corners = {start};
        // It comes from the left, where nothing is.
        Contact contact = {start, std::numbers::pi};
        for (std::size_t step = 0; step < mostSteps; ++step) {
            const std::optional<Contact> next = nextContact(contact);
            const bool hasComeRound =
                next && corners.size() > 1 && contact.point == start && next->point == corners[1];
            if (!next || hasComeRound) break;
            contact = *next;
            corners.push_back(contact.point);
        }
        if (corners.size() > 1 && corners.back() == start) corners.pop_back();

        std::vector<RyGePoint2d> polygon;
        for (const std::size_t corner : corners)
            polygon.push_back(points_[corner]);
        return polygon;
    }

private:
    struct Contact {
        std::size_t point;
        /// The direction from there to the centre of the disc.
        double direction;
    };

    /// The point that the disc touches first when it rolls clockwise about the one that it touches now.
    std::optional<Contact> nextContact(const Contact& contact)
    {
        constexpr double fullTurn = 2.0 * std::numbers::pi, rounding = 1e-6;
        const RyGePoint2d& here = points_[contact.point];
        index_.ProduceFRKNN(contact.point, 2.0 * (1.0 - rounding) * radius_, near_, false);
        std::optional<Contact> first;
        double smallestTurn = fullTurn;
        for (const std::size_t i : near_) {
            const RyGeVector2d way = points_[i] - here;
            const double halfDistance = 0.5 * way.length();
            if (!(halfDistance > 0.0)) continue;
            const double towards = std::atan2(way.y, way.x), aside = std::acos(halfDistance / radius_);
            double turn = std::fmod(contact.direction - towards - aside, fullTurn);
            if (turn < -rounding) turn += fullTurn;
            if (turn > fullTurn - rounding) turn = 0.0;
            if (turn >= smallestTurn) continue;
            smallestTurn = turn;
            first = {i, towards + std::numbers::pi - aside};
        }
        return first;
    }

    const std::vector<RyGePoint2d>& points_;
    KNNProducer index_;
    double radius_;
    std::vector<std::size_t> near_;
};

/// The cells around one, up to `reach` away, that lie within the raster.
template <class Visit>
void VisitAround(const CellRaster& raster, int cell, int reach, const Visit& visit)
{
    const int columns = raster.columns(), rows = raster.cellCount() / columns;
    const int column = cell % columns, row = cell / columns;
    for (int i = std::max(0, row - reach); i <= std::min(rows - 1, row + reach); ++i) {
        for (int j = std::max(0, column - reach); j <= std::min(columns - 1, column + reach); ++j)
            visit(i * columns + j);
    }
}

/// For every cell whether it belongs to those that hang together and hold the most points.
std::vector<char> CellsOfLargestPiece(const std::vector<RyGePoint2d>& points, const CellRaster& raster)
{
    std::vector<int> counts(static_cast<std::size_t>(raster.cellCount()));
    for (const RyGePoint2d& p : points)
        ++counts[raster.cellOf(p)];
    std::vector<int> largest, piece;
    std::size_t mostPoints = 0;
    for (int cell = 0; cell < raster.cellCount(); ++cell) {
        std::size_t pointCount = 0;
        piece.clear();
        const auto add = [&](int next) {
            if (counts[next] == 0) return;
            pointCount += static_cast<std::size_t>(std::exchange(counts[next], 0));
            piece.push_back(next);
        };
        add(cell);
        for (std::size_t i = 0; i < piece.size(); ++i)
            VisitAround(raster, piece[i], 1, add);
        if (pointCount <= mostPoints) continue;
        mostPoints = pointCount;
        largest.swap(piece);
    }
    std::vector<char> isIn(counts.size());
    for (const int cell : largest)
        isIn[cell] = 1;
    return isIn;
}

/// Those of `cells` that a disc wider than their diagonal can touch: an empty one must be near enough for its
/// centre.
std::vector<char> TouchableCells(const CellRaster& raster, const std::vector<char>& cells)
{
    constexpr int reachOfDisc = 2;
    std::vector<char> isTouchable(cells.size());
    for (int cell = 0; cell < raster.cellCount(); ++cell) {
        if (cells[cell] == 0) continue;
        VisitAround(raster, cell, reachOfDisc, [&](int near) {
            if (!raster.isOccupied(near)) isTouchable[cell] = 1;
        });
    }
    return isTouchable;
}

/// The corners of what each of `cells` holds. A wide disc touches no other points, however many there are.
std::vector<RyGePoint2d> CornersWithin(const std::vector<char>& cells, const CellRaster& raster,
                                       const std::vector<RyGePoint2d>& points)
{
    std::vector<std::pair<int, RyGePoint2d>> held;
    for (const RyGePoint2d& p : points) {
        const int cell = raster.cellOf(p);
        if (cells[cell] != 0) held.emplace_back(cell, p);
    }
    std::ranges::stable_sort(held, {}, &std::pair<int, RyGePoint2d>::first);
    std::vector<RyGePoint2d> corners, ofCell;
    for (std::size_t i = 0; i < held.size(); ++i) {
        ofCell.push_back(held[i].second);
        if (i + 1 < held.size() && held[i + 1].first == held[i].first) continue;
        std::ranges::move(ConvexHull(std::move(ofCell)), std::back_inserter(corners));
        ofCell.clear();
    }
    return corners;
}

std::vector<RyGePoint2d> SomeOf(const std::vector<RyGePoint2d>& points)
{
    constexpr std::size_t mostSamples = 1000;
    std::vector<RyGePoint2d> samples;
    for (std::size_t i = 0; i < points.size(); i += 1 + points.size() / mostSamples)
        samples.push_back(points[i]);
    return samples;
}

/// Whether `p` lies within a polygon or near one of its sides. What it goes around more than once isn't held.
bool Holds(const std::vector<RyGePoint2d>& polygon, const RyGePoint2d& p, double tolerance)
{
    int turns = 0;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const RyGePoint2d &start = polygon[i], &end = polygon[(i + 1) % polygon.size()];
        const auto [bottom, top] = std::minmax(start.y, end.y);
        if (p.y < bottom - tolerance || p.y > top + tolerance) continue;
        const RyGeVector2d side = end - start, way = p - start;
        const double length2 = side.lengthSquared();
        const double place = length2 > 0.0 ? std::clamp(way.dotProduct(side) / length2, 0.0, 1.0) : 0.0;
        if ((way - place * side).lengthSquared() <= tolerance * tolerance) return true;
        const bool isLeft = side.x * way.y - side.y * way.x > 0.0;
        if (start.y <= p.y && end.y > p.y && isLeft) ++turns;
        if (start.y > p.y && end.y <= p.y && !isLeft) --turns;
    }
    return std::abs(turns) == 1;
}

}  // namespace

LargestPiece::LargestPiece(const std::vector<RyGePoint2d>& points, double reach)
{
    // Wider than the diagonal of a cell: then the disc can't pass between points of adjacent cells, and its
    // centre never lies in an occupied one.
    constexpr double radiusInCells = 1.5;
    const CellRaster raster(points, reach, 1);
    const std::vector<char> cells = CellsOfLargestPiece(points, raster);
    const std::vector<RyGePoint2d> corners = CornersWithin(TouchableCells(raster, cells), raster, points);
    outline_ = RollingDisc(corners, radiusInCells * raster.cellSize()).rollAround();

    std::vector<RyGePoint2d> all, firstOfCells;
    std::vector<char> isNew = cells;
    for (const RyGePoint2d& p : points) {
        const int cell = raster.cellOf(p);
        if (cells[cell] == 0) continue;
        all.push_back(p);
        if (std::exchange(isNew[cell], 0) != 0) firstOfCells.push_back(p);
    }
    someOfAll_ = SomeOf(all);
    someOfArea_ = SomeOf(firstOfCells);
}

bool LargestPiece::isWithin(const std::vector<RyGePoint2d>& polygon, double tolerance) const
{
    constexpr double smallestShare = 0.98;
    const auto holdsMostOf = [&](const std::vector<RyGePoint2d>& samples) {
        const auto held = std::ranges::count_if(
            samples, [&](const RyGePoint2d& p) { return Holds(polygon, p, tolerance); });
        return static_cast<double>(held) >= smallestShare * static_cast<double>(samples.size());
    };
    return holdsMostOf(someOfAll_) && holdsMostOf(someOfArea_);
}

}  // namespace Norvane::Ko::detail
