/*
 * Breaks the points of a boundary into straight segments, one line after the other. Each round, a
 * LineSearch tries lines through small neighbourhoods, lets further points join them and answers
 * the best LineCandidate. That line is cut at its gaps into segments, and the points that joined
 * it are taken out before the next round. Points and normals are parallel lists and must shrink
 * together. Indices and neighbour tables hold for one round, so the search is built anew each
 * time.
 */
#include "norvane/Algorithm/plane/BoundarySegments.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

#include "norvane/core/fitting/LineFit2d.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/numeric/LineInPlane.h"
#include "norvane/core/numeric/RandomDraws.h"
#include "norvane/core/numeric/StandardDeviation.h"

namespace Norvane::Ko::detail {

namespace {

/// A line that follows the points which join it.
class LineCandidate {
public:
    // A candidate without points, which loses to the first one that has some.
    LineCandidate() = default;
    /// The line through `seeds`, which have their part in it, but still have to join.
    explicit LineCandidate(const std::vector<RyGePoint2d>& seeds) : points_(seeds)
    {
        for (const RyGePoint2d& p : seeds)
            sums_.add(p);
        // The seeds shape the line from here on, but `joined_` stays empty, so they don't yet
        // count in a comparison.
        refit();
    }

    const LineInPlane& line() const { return line_; }
    /// Where the points that joined are among all points.
    const std::vector<std::size_t>& joined() const { return joined_; }

    /// Lets a point join that is one of the seeds.
    void joinSeed(std::size_t i, const RyGePoint2d& p)
    {
        joined_.push_back(i);
        // Measured against the line as it is now; later fits don't change the value.
        distances_.push_back(line_.distanceTo(p));
    }
    void join(std::size_t i, const RyGePoint2d& p)
    {
        constexpr int pointsPerFit = 10;
        joinSeed(i, p);
        points_.push_back(p);
        sums_.add(p);
        // The line is fitted again with every tenth point, so up to nine points may not have moved
        // it yet. Whoever needs the final line must call `refit`.
        if (++pointsSinceFit_ < pointsPerFit) return;
        pointsSinceFit_ = 0;
        refit();
    }
    void refit() { sums_.fit(line_.origin, line_.direction); }

    /// How unevenly far from the line the points lay when they joined.
    void measureSpread() { spread_ = StandardDeviation(distances_); }

    /// More points, or nearly as many that lie closer together.
    bool isBetterThan(const LineCandidate& other) const
    {
        // Against 100 points, 101 win at once, 91 win only with a smaller spread, and 89 lose.
        constexpr double nearlyAsMany = 0.9;
        const std::size_t count = joined_.size(), otherCount = other.joined_.size();
        return count > otherCount ||
               (static_cast<double>(count) > nearlyAsMany * static_cast<double>(otherCount) &&
                spread_ < other.spread_);
    }

    /// Places along the line, in ascending order.
    std::vector<double> parameters() const
    {
        // The places are measured from the current origin, so they match `line()` only until the
        // next fit.
        std::vector<double> result;
        for (const RyGePoint2d& p : points_)
            result.push_back(line_.placeOf(p));
        std::ranges::sort(result);
        return result;
    }

private:
    LineInPlane line_;
    std::vector<RyGePoint2d> points_;
    LineSums2d sums_;
    int pointsSinceFit_ = 0;
    // Indices into the points of the search, in the order of joining; they lose their meaning once
    // points are removed.
    std::vector<std::size_t> joined_;
    std::vector<double> distances_;
    // The largest value until `measureSpread` is called, so that an unmeasured candidate can't win
    // by its spread.
    double spread_ = std::numeric_limits<double>::max();
};

/// The neighbours of points, which are searched once.
class NeighbourTable {
public:
    NeighbourTable(const std::vector<RyGePoint2d>& points, int count)
        : index_(&points), neighbours_(points.size())
    {
        // With a count of 0 or less, the producer keeps its own setting.
        if (count > 0) index_.SetK(static_cast<std::size_t>(count));
    }

    const std::vector<std::size_t>& of(std::size_t i)
    {
        // An empty list means not searched yet. The outer vector keeps its size, so references to
        // the lists stay good while others are filled.
        if (neighbours_[i].empty()) index_.ProduceKNN(i, neighbours_[i], false);
        return neighbours_[i];
    }

private:
    KNNProducer index_;
    std::vector<std::vector<std::size_t>> neighbours_;
};

/// Finds lines through points.
class LineSearch {
public:
    LineSearch(const std::vector<RyGePoint2d>& points, const std::vector<RyGeVector2d>& normals,
               const BoundarySegmentOption& option)
        : points_(points),
          normals_(normals),
          option_(option),
          width_(option.widthFactor * option.spacing),
          neighbours_(points, option.neighbourCount)
    {
    }

    /// The best of the lines through the surroundings of 40 points.
    LineCandidate findBest()
    {
        constexpr int attempts = 40;
        std::mt19937& random = SharedRandomEngine();
        // Starting from the same seed makes the draws, and with them the segments, repeatable for
        // the same points.
        random.seed(1);
        LineCandidate best;
        std::vector<RyGePoint2d> seeds;
        // Ends early once a line has taken all points. Without points the loop doesn't run, so the
        // remainder below never divides by 0.
        for (int i = 0; i < attempts && best.joined().size() < points_.size(); ++i) {
            const std::vector<std::size_t>& around = neighbours_.of(random() % points_.size());
            seeds.clear();
            for (const std::size_t neighbour : around)
                seeds.push_back(points_[neighbour]);
            LineCandidate candidate(seeds);
            const auto isOff = [&](const RyGePoint2d& p) {
                // Seeds must lie twice as close as points that join later: with a width of 1,
                // within 0.5. This turns down neighbourhoods around a corner.
                return candidate.line().distanceTo(p) > 0.5 * width_;
            };
            // A single point gives no direction. The test also ensures that `around` has a first
            // element below.
            if (seeds.size() < 2 || std::ranges::any_of(seeds, isOff)) continue;
            if (option_.pointsOfLine == PointsOfLine::connected) {
                collectConnected(around.front(), candidate);
            } else {
                collectAll(candidate);
            }
            // Must come before the comparison, which reads the spread.
            candidate.measureSpread();
            if (candidate.isBetterThan(best)) best = std::move(candidate);
        }
        return best;
    }

private:
    void collectAll(LineCandidate& candidate) const
    {
        // About the cosine of 70 degrees: the boundary at a point may run up to some 20 degrees
        // off the line. The line moves while points join, so the result depends on their order.
        constexpr double largestCosine = 0.34;
        for (std::size_t i = 0; i < points_.size(); ++i) {
            if (candidate.line().distanceTo(points_[i]) > width_) continue;
            const bool runsAcross =
                !normals_.empty() &&
                std::abs(candidate.line().direction.dotProduct(normals_[i])) >= largestCosine;
            if (!runsAcross) candidate.join(i, points_[i]);
        }
    }

    /// Goes from neighbour to neighbour as long as they lie near the line.
    void collectConnected(std::size_t first, LineCandidate& candidate)
    {
        std::vector<char> visited(points_.size());
        visited[first] = 1;
        candidate.joinSeed(first, points_[first]);
        // The list of joined points is also the queue of the walk and grows during the loop, hence
        // the index instead of an iterator.
        for (std::size_t next = 0; next < candidate.joined().size(); ++next) {
            for (const std::size_t i : neighbours_.of(candidate.joined()[next])) {
                // A point that is too far off isn't marked, so it gets another chance from a later
                // neighbour, when the line may have moved.
                if (visited[i] != 0 || candidate.line().distanceTo(points_[i]) > width_) continue;
                visited[i] = 1;
                candidate.join(i, points_[i]);
            }
        }
    }

    const std::vector<RyGePoint2d>& points_;
    const std::vector<RyGeVector2d>& normals_;
    const BoundarySegmentOption& option_;
    double width_;
    NeighbourTable neighbours_;
};

/// The direction across the boundary at each point.
std::vector<RyGeVector2d> NormalsOfBoundary(const std::vector<RyGePoint2d>& points, int neighbourCount)
{
    NeighbourTable neighbours(points, neighbourCount);
    std::vector<RyGeVector2d> normals;
    for (std::size_t i = 0; i < points.size(); ++i) {
        LineSums2d sums;
        for (const std::size_t neighbour : neighbours.of(i))
            sums.add(points[neighbour]);
        LineInPlane line;
        sums.fit(line.origin, line.direction);
        // A quarter turn: direction (1, 0) gives (0, 1). Which of the two opposite normals comes
        // out doesn't matter, as `collectAll` takes the absolute value of the cosine.
        normals.push_back({-line.direction.y, line.direction.x});
    }
    return normals;
}

/// Cuts a line where its points leave a gap, and drops pieces that are short or have few points.
void AppendSegments(const LineCandidate& candidate, double spacing, double widestGap,
                    std::vector<RyGeSegment2d>& segments)
{
    const double shortest = 5.0 * spacing;
    constexpr std::ptrdiff_t fewestPoints = 5;
    const LineInPlane& line = candidate.line();
    const std::vector<double> places = candidate.parameters();
    for (auto begin = places.begin(); begin != places.end();) {
        const auto gap =
            std::adjacent_find(begin, places.end(), [&](double a, double b) { return b - a > widestGap; });
        // `adjacent_find` answers the place before the gap, so the piece ends one behind it.
        // Places 0, 1, 2, 9, 10 with a widest gap of 3 give the pieces 0 to 2 and 9 to 10.
        const auto end = gap == places.end() ? gap : gap + 1;
        const double first = *begin, last = *(end - 1);
        if (last - first > shortest && end - begin >= fewestPoints)
            segments.emplace_back(line.origin + first * line.direction, line.origin + last * line.direction);
        begin = end;
    }
}

template <class T>
void RemoveAt(const std::vector<char>& isRemoved, std::vector<T>& items)
{
    std::size_t kept = 0;
    for (std::size_t i = 0; i < items.size(); ++i) {
        // Moves what is kept to the front in its old order, so that lists treated with the same
        // marks still match. An empty list stays empty.
        if (isRemoved[i] == 0) items[kept++] = items[i];
    }
    items.resize(kept);
}

}  // namespace

std::vector<RyGeSegment2d> ExtractBoundarySegments(std::vector<RyGePoint2d> points,
                                                   const BoundarySegmentOption& option)
{
    constexpr std::size_t tooFewPoints = 4;
    std::vector<RyGeVector2d> normals;
    if (option.pointsOfLine == PointsOfLine::alongLine)
        normals = NormalsOfBoundary(points, option.neighbourCount);

    std::vector<RyGeSegment2d> segments;
    while (points.size() > tooFewPoints) {
        LineCandidate best = LineSearch(points, normals, option).findBest();
        const std::vector<std::size_t>& joined = best.joined();
        // The test for no points matters when `minInliers` is 0 or less: nothing would be removed,
        // and the loop wouldn't end.
        if (joined.empty() || static_cast<int>(joined.size()) < option.minInliers) break;
        best.refit();
        AppendSegments(best, option.spacing, option.widestGap * option.spacing, segments);

        std::vector<char> isRemoved(points.size());
        for (const std::size_t i : joined)
            isRemoved[i] = 1;
        // The points go even if their line gave no segment, so every round leaves fewer of them.
        RemoveAt(isRemoved, points);
        RemoveAt(isRemoved, normals);
    }
    return segments;
}

}  // namespace Norvane::Ko::detail
