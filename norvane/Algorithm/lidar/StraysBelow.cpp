#include "norvane/Algorithm/lidar/StraysBelow.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <optional>
#include <utility>

#include "norvane/core/data/DataBounds.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/grids/FilledCells.h"
#include "norvane/core/numeric/Quantile.h"
#include "norvane/geometry/kernel/BBox.h"

namespace Norvane::Ko::detail {

namespace {

using Square = FilledCells::Cell;

/// How far a point looks around, in cells.
constexpr int reach = 10;
/// Also in cells; a little more, so that rounding does no harm.
constexpr int squareSide = 12;

/// The squares that hold points. Their cells are a metre wide, or so wide that they hold a point in the mean.
class Squares {
public:
    template <class PositionOf>
    Squares(std::size_t count, const PositionOf& positionOf)
    {
        constexpr double closeEnough = 1.2;
        std::vector<std::uint32_t> numbers;
        numbers.reserve(count);
        RyGePoint2d corner{BBox::farthest, BBox::farthest};
        for (std::uint32_t i = 0; i < count; ++i) {
            const RyGePoint3d& p = positionOf(i);
            if (!IsFinite(ToPoint3d(p))) continue;
            numbers.push_back(i);
            corner = {std::min(corner.x, p.x), std::min(corner.y, p.y)};
        }
        for (double spacing = 1.0; spacing > closeEnough * cellSize_;) {
            cellSize_ = spacing;
            filled_.emplace(numbers, positionOf, corner, squareSide * cellSize_);
            if (filled_->cells().size() > 1) spacing = filled_->side() / std::sqrt(usualCount());
        }
    }

    double cellSize() const { return cellSize_; }
    const FilledCells& filled() const { return *filled_; }

private:
    /// The number of points in the square of most points.
    double usualCount() const
    {
        std::vector<std::size_t> counts;
        for (const Square& square : filled_->cells())
            counts.push_back(square.points.size());
        std::ranges::sort(counts);
        std::size_t sum = 0;
        const auto middle = std::ranges::find_if(
            counts, [&](std::size_t count) { return 2 * (sum += count) >= filled_->points().size(); });
        return static_cast<double>(*middle);
    }

    double cellSize_ = 0.0;
    std::optional<FilledCells> filled_;
};

/// A step from a cell to another one.
struct Step {
    int rows = 0, columns = 0;

    int squaredLength() const { return rows * rows + columns * columns; }
};

/// All steps that are no longer than `reach`, short ones first.
std::vector<Step> StepsAround()
{
    std::vector<Step> steps;
    for (int rows = -reach; rows <= reach; ++rows) {
        for (int columns = -reach; columns <= reach; ++columns) {
            const Step step{rows, columns};
            if (step.squaredLength() <= reach * reach) steps.push_back(step);
        }
    }
    std::ranges::stable_sort(steps, {}, &Step::squaredLength);
    return steps;
}

/// The lowest heights in the cells of a block of squares and of those next to it.
class Surroundings {
public:
    /// In squares.
    static constexpr int blockSide = 8;

    explicit Surroundings(const Squares& squares)
        : squares_(squares), lowest_(width * width), strays_(width * width), groundFrom_(width * width)
    {
    }

    template <class PositionOf>
    void moveToBlock(double row, double column, const PositionOf& positionOf,
                     const std::vector<bool>& isStray)
    {
        const double firstRow = row * blockSide - 1.0, firstColumn = column * blockSide - 1.0;
        corner_ = squares_.filled().corner(firstRow, firstColumn, 0.0);
        std::ranges::fill(lowest_, none);
        std::ranges::fill(strays_, none);
        std::ranges::fill(groundFrom_, none);
        squares_.filled().forEachFrom(firstRow, firstColumn, blockSide + 2, [&](const Square& square) {
            for (const std::uint32_t i : square.points) {
                const RyGePoint3d& p = positionOf(i);
                const int cell = cellOf(p, 0);
                double& lowest = (isStray[i] ? strays_ : lowest_)[cell];
                lowest = std::min(lowest, p.z);
            }
        });
    }

    /// Prepares for the points of a square of the block.
    void moveToSquare(const Square& square)
    {
        const RyGePoint3d corner = squares_.filled().corner(square.row, square.column, 0.0);
        const double half = 0.5 * squareSide * squares_.cellSize();
        middle_ = cellOf({corner.x + half, corner.y + half, 0.0}, reach + cellsApart);
        tilt_.reset();
    }

    struct Gap {
        /// From the point up to all that lies beyond the gap.
        double depth = 0.0;
        /// Whether there is so little below the gap that these may be strays.
        bool isOverFew = false;
    };
    /// The gap in height between a point of the square and most of what is around it, if there is one.
    std::optional<Gap> gapAbove(const RyGePoint3d& p)
    {
        static const std::vector<Step> around = StepsAround();
        const int cell = cellOf(p, reach);
        if (p.z >= groundFrom_[cell]) return {};
        // Mostly the lowest point of a cell answers for all.
        for (const double z : {lowest_[cell], p.z}) {
            if (!isOnWideGround(cell, z + leastDepth, around, around.size() / oneInStrays)) continue;
            groundFrom_[cell] = z;
            if (p.z >= z) return {};
        }

        if (!collectRises(cell, p.z, around, around.size() / oneInWoods) || rises_.size() < oneInStrays)
            return {};
        const std::size_t most = rises_.size() / oneInWoods;
        std::ranges::partial_sort(rises_, rises_.begin() + most + 1);
        double top = 0.0;
        for (std::size_t i = 0; i <= most; ++i) {
            if (rises_[i] - top > leastDepth) return Gap{rises_[i], i <= rises_.size() / oneInStrays};
            top = std::max(top, rises_[i]);
        }
        return {};
    }

    /// How far the land around the square usually rises from cell to cell.
    const RyGeVector2d& tilt()
    {
        if (!tilt_) tilt_ = {usualRise(1) / cellsApart, usualRise(width) / cellsApart};
        return *tilt_;
    }

private:
    static constexpr int width = (blockSide + 2) * squareSide;
    static constexpr double none = std::numeric_limits<double>::infinity();
    /// Over this distance the tilt is measured.
    static constexpr int cellsApart = 5;
    static constexpr double leastDepth = 1.5;
    /// Of the cells within reach, strays fill no more than one in so many, and the ground of dense woods no
    /// more than one in a few.
    static constexpr std::size_t oneInStrays = 20, oneInWoods = 4;

    /// At least `margin` cells from the border, even where coordinates are too large to tell cells apart.
    int cellOf(const RyGePoint3d& p, int margin) const
    {
        const auto numberOf = [&](double distance) {
            return static_cast<int>(
                std::clamp(distance / squares_.cellSize(), 1.0 * margin, width - 1.0 - margin));
        };
        return numberOf(p.y - corner_.y) * width + numberOf(p.x - corner_.x);
    }
    double lowestAt(int cell, const Step& step) const
    {
        return lowest_[cell + step.rows * width + step.columns];
    }

    /// Spares most points the closer look: more than `most` cells next to them hold something no higher than
    /// `highest`.
    bool isOnWideGround(int cell, double highest, const std::vector<Step>& around, std::size_t most) const
    {
        constexpr std::size_t near = 37;
        std::size_t count = 0;
        for (std::size_t i = 0; i < near && count <= most; ++i)
            count += lowestAt(cell, around[i]) <= highest;
        return count > most;
    }

    /// How far the cells around rise above a height, apart from the tilt of the land. Known strays only count
    /// where they aren't deeper: what lies level with them isn't hidden by them. False as soon as more than
    /// `most` rise too little for a stray.
    bool collectRises(int cell, double z, const std::vector<Step>& around, std::size_t most)
    {
        rises_.clear();
        std::size_t count = 0;
        for (const Step& step : around) {
            const int other = cell + step.rows * width + step.columns;
            const double low =
                std::min(lowest_[other], strays_[other] > z - leastDepth ? strays_[other] : none);
            if (low == none) continue;
            rises_.push_back(low - z - tilt().x * step.columns - tilt().y * step.rows);
            count += rises_.back() <= leastDepth;
            if (count > most) return false;
        }
        return true;
    }

    /// The median around the middle of the square, over `cellsApart` steps that each lead `next` places on.
    double usualRise(int next)
    {
        std::vector<double> rises;
        for (int row = -reach; row < reach; ++row) {
            for (int column = -reach; column < reach; ++column) {
                const double low = lowestAt(middle_, {row, column});
                const double other = lowest_[middle_ + row * width + column + cellsApart * next];
                if (low != none && other != none) rises.push_back(other - low);
            }
        }
        return rises.empty() ? 0.0 : MedianOf(std::move(rises));
    }

    const Squares& squares_;
    RyGePoint3d corner_;
    /// Of each cell, known strays apart from all else.
    std::vector<double> lowest_, strays_;
    /// From these heights on, the points of a cell are known to be on wide ground.
    std::vector<double> groundFrom_;
    int middle_ = 0;
    std::optional<RyGeVector2d> tilt_;
    std::vector<double> rises_;
};

/// A point below a gap in height.
struct LowPoint : StrayBelow {
    bool mayBeStray = false;
    /// How the land around it usually rises from cell to cell.
    RyGeVector2d tilt;
};

/// From dense woods few echoes come back from the ground, but they come from everywhere and lie level with
/// each other. Answers the others that may be strays: most low points lie above them.
template <class PositionOf>
std::vector<StrayBelow> WithoutGroundOfWoods(const std::vector<LowPoint>& points,
                                             const PositionOf& positionOf, double cellSize)
{
    // Crowns tell roughly how the ground below them is tilted.
    constexpr double roughness = 0.5, tiltError = 0.1, squareInCells = 10.0;
    constexpr int reachInSquares = 3, side = 2 * reachInSquares + 1;
    // A clump of strays lies in up to four squares.
    constexpr double mostWithStrays = 0.2, clump = 4.0;
    std::vector<StrayBelow> strays;
    if (points.empty()) return strays;
    const auto placeOf = [&](std::uint32_t i) { return positionOf(points[i].point); };
    std::vector<std::uint32_t> numbers(points.size());
    std::iota(numbers.begin(), numbers.end(), 0U);
    const RyGePoint3d first = placeOf(0);
    const FilledCells squares(numbers, placeOf, {first.x, first.y}, squareInCells * cellSize);
    const auto [south, north] = std::ranges::minmax(squares.cells(), {}, &Square::row);
    const auto [west, east] = std::ranges::minmax(squares.cells(), {}, &Square::column);
    const auto inside = [](double place, double low, double high) {
        return std::min(place + reachInSquares, high) - std::max(place - reachInSquares, low) + 1.0;
    };
    for (const Square& square : squares.cells()) {
        const auto forEachNear = [&](const auto& visit) {
            squares.forEachFrom(square.row - reachInSquares, square.column - reachInSquares, side, visit);
        };
        std::vector<double> tiltsX, tiltsY;
        forEachNear([&](const Square& other) {
            const RyGeVector2d& tilt = points[other.points.front()].tilt;
            tiltsX.push_back(tilt.x / cellSize);
            tiltsY.push_back(tilt.y / cellSize);
        });
        const RyGeVector2d tilt{MedianOf(std::move(tiltsX)), MedianOf(std::move(tiltsY))};
        const double area =
            inside(square.row, south.row, north.row) * inside(square.column, west.column, east.column);
        for (const std::uint32_t i : square.points) {
            if (!points[i].mayBeStray) continue;
            // Squares with a point that lies level, and others with a higher one.
            int level = 0, higher = 0;
            forEachNear([&](const Square& other) {
                bool isLevel = false, isHigher = false;
                for (const std::uint32_t j : other.points) {
                    const RyGeVector3d d = placeOf(j) - placeOf(i);
                    const double rise = d.z - tilt.x * d.x - tilt.y * d.y;
                    isLevel |= std::abs(rise) < roughness + tiltError * std::hypot(d.x, d.y);
                    isHigher |= rise > 0.0;
                }
                level += isLevel;
                higher += isHigher && !isLevel;
            });
            if (level <= std::max(clump, mostWithStrays * area) || level < higher)
                strays.push_back(points[i]);
        }
    }
    return strays;
}

/// Among `count` points; `positionOf`(i) tells where each lies.
template <class PositionOf>
std::vector<StrayBelow> FindStrays(std::size_t count, const PositionOf& positionOf, const Progress& progress)
{
    const Squares squares(count, positionOf);
    std::vector<FilledCells::Place> places;
    for (const Square& square : squares.filled().cells()) {
        places.push_back({std::floor(square.row / Surroundings::blockSide),
                          std::floor(square.column / Surroundings::blockSide),
                          static_cast<std::uint32_t>(places.size())});
    }
    const FilledCells blocks(std::move(places));

    std::vector<bool> isStray(count);
    Surroundings surroundings(squares);
    const auto findMore = [&] {
        std::vector<LowPoint> low;
        for (const FilledCells::Cell& block : blocks.cells()) {
            if (progress.isCancelled()) break;
            surroundings.moveToBlock(block.row, block.column, positionOf, isStray);
            for (const std::uint32_t number : block.points) {
                const Square& square = squares.filled().cells()[number];
                surroundings.moveToSquare(square);
                for (const std::uint32_t i : square.points) {
                    if (isStray[i]) continue;
                    if (const auto gap = surroundings.gapAbove(positionOf(i)))
                        low.push_back({{i, gap->depth}, gap->isOverFew, surroundings.tilt()});
                }
            }
        }
        return WithoutGroundOfWoods(low, positionOf, squares.cellSize());
    };
    // Deep strays hide those above them.
    std::vector<StrayBelow> strays;
    for (std::vector<StrayBelow> more = findMore(); !more.empty(); more = findMore()) {
        for (const StrayBelow& stray : more)
            isStray[stray.point] = true;
        strays.insert(strays.end(), more.begin(), more.end());
    }
    std::ranges::sort(strays, {}, &StrayBelow::point);
    return strays;
}

}  // namespace

std::vector<StrayBelow> FindStraysBelow(std::span<const PCPoint> records, const Progress& progress)
{
    const auto positionOf = [&](std::uint32_t i) { return ToRyGePoint3d(records[i].position); };
    return FindStrays(records.size(), positionOf, progress);
}

std::vector<StrayBelow> FindStraysBelow(const std::vector<RyGePoint3d>& points, const Progress& progress)
{
    const auto positionOf = [&](std::uint32_t i) -> const RyGePoint3d& { return points[i]; };
    return FindStrays(points.size(), positionOf, progress);
}

std::vector<std::uint32_t> PointsWithout(const std::vector<StrayBelow>& strays, std::size_t count)
{
    std::vector<std::uint32_t> others;
    others.reserve(count);
    auto stray = strays.begin();
    for (std::uint32_t i = 0; i < count; ++i) {
        if (stray != strays.end() && stray->point == i) {
            ++stray;
        } else {
            others.push_back(i);
        }
    }
    return others;
}

}  // namespace Norvane::Ko::detail
