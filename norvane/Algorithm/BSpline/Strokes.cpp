#include "norvane/Algorithm/BSpline/Strokes.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>

#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

namespace {

using Points = std::vector<RyGePoint2d>;

/// Of n points at random places along a line, the widest gap is as wide as ln n others. The neighbours that
/// reach across it lie on both sides.
int NeighboursAcrossGaps(std::size_t pointCount)
{
    constexpr double toBeSure = 10.0;
    return static_cast<int>(2.0 * std::log(static_cast<double>(pointCount)) + toBeSure);
}

/// Joins points that are near each other, as their neighbourhoods tell.
class StrokeFinder {
public:
    StrokeFinder(const Points& points, int neighbourCount)
        : points_(points),
          count_(std::min<std::size_t>(std::max(neighbourCount, NeighboursAcrossGaps(points.size())),
                                       points.size() - 1))
    {
    }

    std::vector<Points> find(Progress& progress)
    {
        constexpr std::size_t fewestInStroke = 10;
        if (!findNeighbours(progress)) return {};
        measureReaches();
        std::vector<Points> strokes;
        isFound_.assign(points_.size(), false);
        for (std::size_t seed = 0; seed < points_.size(); ++seed) {
            if (isFound_[seed]) continue;
            Points stroke = strokeFrom(seed);
            if (stroke.size() >= fewestInStroke) strokes.push_back(std::move(stroke));
        }
        return strokes;
    }

private:
    /// Looks for them once: that takes longer than all the rest. False when it was cancelled.
    bool findNeighbours(Progress& progress)
    {
        KNNProducer index(&points_);
        index.SetK(count_);
        neighbours_.resize(count_ * points_.size());
        std::vector<std::size_t> nearest;
        ProgressTicker ticker(progress, points_.size());
        std::uint64_t queries = 0;
        for (const std::size_t i : index.spatialOrder()) {
            if (ticker.tick(queries++)) return false;
            index.ProduceKNN(i, nearest, false);
            std::ranges::copy(nearest, neighbours_.begin() + static_cast<std::ptrdiff_t>(count_ * i));
        }
        return true;
    }

    /// The nearest neighbours of a point, nearest first.
    std::span<const std::uint32_t> neighboursOf(std::size_t i) const
    {
        return std::span(neighbours_).subspan(count_ * i, count_);
    }

    /// How far neighbours usually reach around each point: the mean distance to the farthest one, over the
    /// neighbours of the point. It follows the strokes, which may be dense or sparse.
    void measureReaches()
    {
        std::vector<double> reaches(points_.size());
        for (std::size_t i = 0; i < points_.size(); ++i)
            reaches[i] = points_[neighboursOf(i).back()].distanceTo(points_[i]);
        usualReaches_.resize(points_.size());
        for (std::size_t i = 0; i < points_.size(); ++i) {
            double sum = 0.0;
            for (const std::size_t k : neighboursOf(i))
                sum += reaches[k];
            usualReaches_[i] = sum / static_cast<double>(count_);
        }
    }

    /// Both points have a say, so that a stray one far away joins nothing.
    bool areNear(std::size_t i, std::size_t j) const
    {
        return points_[i].distanceTo(points_[j]) <= std::min(usualReaches_[i], usualReaches_[j]);
    }

    Points strokeFrom(std::size_t seed)
    {
        std::vector<std::size_t> members = {seed};
        isFound_[seed] = true;
        Points stroke;
        for (std::size_t k = 0; k < members.size(); ++k) {
            stroke.push_back(points_[members[k]]);
            for (const std::size_t i : neighboursOf(members[k])) {
                if (isFound_[i] || !areNear(members[k], i)) continue;
                isFound_[i] = true;
                members.push_back(i);
            }
        }
        return stroke;
    }

    const Points& points_;
    std::size_t count_;
    /// The first `count_` belong to the first point, and so on.
    std::vector<std::uint32_t> neighbours_;
    std::vector<double> usualReaches_;
    std::vector<bool> isFound_;
};

}  // namespace

Points DistinctPoints(Points points)
{
    std::ranges::sort(points, {}, [](const RyGePoint2d& p) { return std::pair(p.y, p.x); });
    const auto repeated = std::ranges::unique(points);
    points.erase(repeated.begin(), repeated.end());
    return points;
}

std::vector<Points> SplitIntoStrokes(const Points& points, int neighbourCount, Progress& progress)
{
    const Points distinct = DistinctPoints(points);
    if (distinct.size() < 2) return {};
    return StrokeFinder(distinct, neighbourCount).find(progress);
}

}  // namespace Norvane::Ko::detail
