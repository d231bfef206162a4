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
        : squares_(squares), lowest_(width * width), groundFrom_(width * width)
    {
    }

    template <class PositionOf>
    void moveToBlock(double row, double column, const PositionOf& positionOf)
    {
        const double firstRow = row * blockSide - 1.0, firstColumn = column * blockSide - 1.0;
        corner_ = squares_.filled().corner(firstRow, firstColumn, 0.0);
        std::ranges::fill(lowest_, none);
        std::ranges::fill(groundFrom_, none);
        squares_.filled().forEachFrom(firstRow, firstColumn, blockSide + 2, [&](const Square& square) {
            for (const std::uint32_t i : square.points) {
                const RyGePoint3d& p = positionOf(i);
                double& lowest = lowest_[cellOf(p, 0)];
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
        isLieKnown_ = false;
    }

    /// How far everything else lies above a point of the square, if that lies alone below all of it.
    std::optional<double> depthOfLonePoint(const RyGePoint3d& p)
    {
        static const std::vector<Step> around = StepsAround();
        static const std::size_t mostCells = around.size() / oneIn;
        const int cell = cellOf(p, reach);
        if (p.z >= groundFrom_[cell]) return {};
        // Mostly the lowest point of a cell answers for all.
        for (const double z : {lowest_[cell], p.z}) {
            if (!isOnWideGround(cell, z + leastDepth, around, mostCells)) continue;
            groundFrom_[cell] = z;
            if (p.z >= z) return {};
        }

        if (!collectRises(cell, p.z, around, mostCells) || rises_.size() < oneIn) return {};
        const std::size_t most = rises_.size() / oneIn;
        std::ranges::partial_sort(rises_, rises_.begin() + most + 1);
        double top = 0.0;
        for (std::size_t i = 0; i <= most; ++i) {
            if (rises_[i] - top > leastDepth) return rises_[i];
            top = std::max(top, rises_[i]);
        }
        return {};
    }

    /// How the land around a lone point lies.
    struct Lie {
        /// The usual rise from cell to cell.
        RyGeVector2d tilt;
        /// Crowns are never smooth.
        bool mayBeWood = false;
    };
    const Lie& lie() const { return lie_; }

private:
    static constexpr int width = (blockSide + 2) * squareSide;
    static constexpr double none = std::numeric_limits<double>::infinity();
    /// Over this distance the tilt is measured.
    static constexpr int cellsApart = 5;
    static constexpr double leastDepth = 1.5;
    /// Of the cells within reach, strays fill no more than one in so many.
    static constexpr std::size_t oneIn = 20;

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

    /// How far the cells around rise above a height, apart from the tilt of the land. False as soon as more
    /// than `most` rise too little for a stray.
    bool collectRises(int cell, double z, const std::vector<Step>& around, std::size_t most)
    {
        if (!std::exchange(isLieKnown_, true)) findLie();
        rises_.clear();
        std::size_t count = 0;
        for (const Step& step : around) {
            const double low = lowestAt(cell, step);
            if (low == none) continue;
            rises_.push_back(low - z - lie_.tilt.x * step.columns - lie_.tilt.y * step.rows);
            count += rises_.back() <= leastDepth;
            if (count > most) return false;
        }
        return true;
    }

    void findLie()
    {
        constexpr double smoothest = 0.5;
        const Rise alongX = usualRise(1), alongY = usualRise(width);
        lie_.tilt = {alongX.median / cellsApart, alongY.median / cellsApart};
        lie_.mayBeWood = std::min(alongX.deviation, alongY.deviation) > smoothest;
    }

    struct Rise {
        double median = 0.0;
        /// From the median, of half of the rises.
        double deviation = 0.0;
    };
    /// Around the middle of the square, over `cellsApart` steps that each lead `next` places on.
    Rise usualRise(int next)
    {
        rises_.clear();
        for (int row = -reach; row < reach; ++row) {
            for (int column = -reach; column < reach; ++column) {
                const double low = lowestAt(middle_, {row, column});
                const double other = lowest_[middle_ + row * width + column + cellsApart * next];
                if (low != none && other != none) rises_.push_back(other - low);
            }
        }
        if (rises_.empty()) return {};
        Rise usual{MedianOf(rises_), 0.0};
        for (double& rise : rises_)
            rise = std::abs(rise - usual.median);
        usual.deviation = MedianOf(rises_);
        return usual;
    }

    const Squares& squares_;
    RyGePoint3d corner_;
    std::vector<double> lowest_;
    /// From these heights on, the points of a cell are known to be on wide ground.
    std::vector<double> groundFrom_;
    int middle_ = 0;
    Lie lie_;
    bool isLieKnown_ = false;
    std::vector<double> rises_;
};

struct LonePoint : StrayBelow {
    Surroundings::Lie lie;
};

/// From dense woods few echoes come back from the ground, each alone, but they come from everywhere and lie
/// level with each other. Answers the others.
template <class PositionOf>
std::vector<StrayBelow> WithoutGroundOfWoods(const std::vector<LonePoint>& points,
                                             const PositionOf& positionOf, double cellSize)
{
    // Crowns tell roughly how the ground below them is tilted.
    constexpr double roughness = 0.5, tiltError = 0.1, squareInCells = 10.0;
    constexpr int reachInSquares = 2, side = 2 * reachInSquares + 1;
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
        const double area =
            inside(square.row, south.row, north.row) * inside(square.column, west.column, east.column);
        for (const std::uint32_t i : square.points) {
            const RyGePoint3d p = placeOf(i);
            const RyGeVector2d& tilt = points[i].lie.tilt;
            const auto isLevel = [&](std::uint32_t j) {
                const RyGeVector3d d = placeOf(j) - p;
                const double rise = (tilt.x * d.x + tilt.y * d.y) / cellSize;
                return std::abs(d.z - rise) < roughness + tiltError * std::hypot(d.x, d.y);
            };
            int level = 0;
            if (points[i].lie.mayBeWood) {
                squares.forEachFrom(
                    square.row - reachInSquares, square.column - reachInSquares, side,
                    [&](const Square& other) { level += std::ranges::any_of(other.points, isLevel); });
            }
            if (level <= std::max(clump, mostWithStrays * area)) strays.push_back(points[i]);
        }
    }
    std::ranges::sort(strays, {}, &StrayBelow::point);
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

    std::vector<LonePoint> lone;
    Surroundings surroundings(squares);
    for (const FilledCells::Cell& block : blocks.cells()) {
        if (progress.isCancelled()) break;
        surroundings.moveToBlock(block.row, block.column, positionOf);
        for (const std::uint32_t number : block.points) {
            const Square& square = squares.filled().cells()[number];
            surroundings.moveToSquare(square);
            for (const std::uint32_t i : square.points) {
                if (const std::optional<double> depth = surroundings.depthOfLonePoint(positionOf(i)))
                    lone.push_back({{i, *depth}, surroundings.lie()});
            }
        }
    }
    return WithoutGroundOfWoods(lone, positionOf, squares.cellSize());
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
