#include "norvane/Algorithm/BSpline/Strokes.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <span>
#include <utility>

#include "norvane/Algorithm/BSpline/DisjointSets.h"
#include "norvane/Algorithm/profile/ProfileReconHandler.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

namespace {

using Points = std::vector<RyGePoint2d>;

std::pair<double, double> UpwardsThenRight(const RyGePoint2d& p)
{
    return {p.y, p.x};
}

/// Of n points at random places along a line, the widest gap is as wide as ln n others. The neighbours that
/// reach across it lie on both sides.
int NeighboursAcrossGaps(std::size_t pointCount)
{
    constexpr double toBeSure = 10.0;
    return static_cast<int>(2.0 * std::log(static_cast<double>(pointCount)) + toBeSure);
}

/// Points that are near each other, as their neighbourhoods tell, and which of these pieces have neighbours
/// in one another all the same.
class PieceFinder {
public:
    /// Looks at `wider` times as many neighbours as it takes: they aren't so soon all in the same clump.
    PieceFinder(const Points& points, int neighbourCount, std::size_t wider = 1)
        : points_(points),
          wider_(wider),
          count_(std::min<std::size_t>(
              wider * static_cast<std::size_t>(std::max(neighbourCount, NeighboursAcrossGaps(points.size()))),
              points.size() - 1))
    {
    }

    /// The pieces of each group. Nothing after a cancellation.
    std::vector<std::vector<Points>> find(Progress& progress)
    {
        if (!findNeighbours(progress)) return {};
        measureReaches();
        std::vector<Points> pieces;
        pieceOf_.assign(points_.size(), noPiece);
        for (std::size_t seed = 0; seed < points_.size(); ++seed) {
            if (pieceOf_[seed] == noPiece) pieces.push_back(pieceFrom(seed, pieces.size()));
        }

        DisjointSets sets(pieces.size());
        for (std::size_t i = 0; i < points_.size(); ++i) {
            for (const std::size_t k : neighboursOf(i)) {
                if (pieceOf_[i] != pieceOf_[k]) sets.join(pieceOf_[i], pieceOf_[k]);
            }
        }
        std::vector<std::vector<Points>> groups(pieces.size());
        for (std::size_t i = 0; i < pieces.size(); ++i)
            groups[sets.setOf(i)].push_back(std::move(pieces[i]));
        std::erase_if(groups, [](const std::vector<Points>& group) { return group.empty(); });
        return groups;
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
        return static_cast<double>(wider_) * points_[i].distanceTo(points_[j]) <=
               std::min(usualReaches_[i], usualReaches_[j]);
    }

    Points pieceFrom(std::size_t seed, std::size_t piece)
    {
        std::vector<std::size_t> members = {seed};
        pieceOf_[seed] = piece;
        Points points;
        for (std::size_t k = 0; k < members.size(); ++k) {
            points.push_back(points_[members[k]]);
            for (const std::size_t i : neighboursOf(members[k])) {
                if (pieceOf_[i] != noPiece || !areNear(members[k], i)) continue;
                pieceOf_[i] = piece;
                members.push_back(i);
            }
        }
        return points;
    }

    const Points& points_;
    std::size_t wider_;
    std::size_t count_;
    /// The first `count_` belong to the first point, and so on.
    std::vector<std::uint32_t> neighbours_;
    std::vector<double> usualReaches_;
    static constexpr std::size_t noPiece = ~std::size_t{0};
    std::vector<std::size_t> pieceOf_;
};

std::vector<Points> WithoutSpecks(std::vector<Points> pieces)
{
    constexpr std::size_t fewestInStroke = 10;
    std::erase_if(pieces, [](const Points& piece) { return piece.size() < fewestInStroke; });
    return pieces;
}

/// Where the pen rested, points lie so densely that the stroke before and behind seems far away: they may be
/// one piece when they are spread evenly.
std::vector<Points> StrokesOf(const std::vector<Points>& pieces, int neighbourCount, Progress& progress)
{
    std::vector<Points> strokes = WithoutSpecks(pieces);
    if (strokes.size() < 2) return strokes;
    Points even;
    for (const Points& piece : pieces)
        even.insert(even.end(), piece.begin(), piece.end());
    constexpr bool mayCoarsen = false;
    ProfileReconHandler::UnifyPoints(even, mayCoarsen);
    constexpr int wider = 2;  // a noisy clump stays denser than the rest
    std::vector<Points> joined;
    for (const std::vector<Points>& group : PieceFinder(even, neighbourCount, wider).find(progress))
        std::ranges::move(WithoutSpecks(group), std::back_inserter(joined));
    return !joined.empty() && joined.size() < strokes.size() ? joined : strokes;
}

}  // namespace

Points DistinctPoints(Points points)
{
    std::ranges::sort(points, {}, UpwardsThenRight);
    const auto repeated = std::ranges::unique(points);
    points.erase(repeated.begin(), repeated.end());
    return points;
}

std::vector<Points> SplitIntoStrokes(const Points& points, int neighbourCount, Progress& progress)
{
    const Points distinct = DistinctPoints(points);
    if (distinct.size() < 2) return {};
    Progress first(progress, 0.5);
    const std::vector<std::vector<Points>> groups = PieceFinder(distinct, neighbourCount).find(first);
    std::vector<Points> strokes;
    for (const std::vector<Points>& pieces : groups) {
        Progress part(progress, 0.5 / static_cast<double>(groups.size()));
        std::ranges::move(StrokesOf(pieces, neighbourCount, part), std::back_inserter(strokes));
        if (progress.isCancelled()) return {};
    }
    std::ranges::sort(strokes, {}, [](const Points& stroke) {
        const RyGePoint2d lowest = *std::ranges::min_element(stroke, {}, UpwardsThenRight);
        return UpwardsThenRight(lowest);
    });
    return strokes;
}

}  // namespace Norvane::Ko::detail
