/*
 * Finds one circle among points of the plane, and the arc of it that they cover. Three ways search
 * within ranges of radius and centre that PrepareSearchRange derives from the points and keeps:
 * votes on a grid of centres, random circles counted in bins, and random circles scored by their
 * distances. The fourth is a direct fit. EstimateArcExtent reads the centre and radius that these
 * leave behind, so it needs a detection first.
 */
#include "norvane/Algorithm/PrimitiveShape/CircleDetector2d.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <limits>
#include <map>
#include <numbers>
#include <vector>

#include "norvane/core/fitting/CircleFit2d.h"
#include "norvane/core/numeric/Angles.h"
#include "norvane/core/numeric/Quantile.h"
#include "norvane/platform/RuntimeRandom.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double pi = std::numbers::pi;
/// Two points whose y differ less than this are not used for a circle.
constexpr double smallestHeight = 1e-6;

std::size_t DrawIndex(std::size_t count)
{
    const double share = RuntimeRandom() / static_cast<double>(runtimeRandomMax);
    // A share of exactly 1 would give an index one past the end, so it is cut to the last one. The
    // count must not be 0.
    return std::min(static_cast<std::size_t>(share * static_cast<double>(count)), count - 1);
}

/// The possible centres of circles of one radius, in square cells.
class CentreCells {
public:
    /// Stays empty when the cells are too many to be counted once for each of `radiusCount` radii.
    CentreCells(const RyGePoint2d& corner, double width, double height, double step, double radiusCount)
        : corner_(corner), step_(step)
    {
        // Some ten seconds. A single stray point 600 steps away asks for as many, and one ten times farther
        // for a thousand times more.
        constexpr double mostCounts = 0x1p34;
        const double columns = std::trunc(width / step) + 1, rows = std::trunc(height / step) + 1;
        // Compared as doubles before the casts, so that huge or NaN sizes end here and never reach
        // an integer.
        if (!(radiusCount * columns * rows <= mostCounts)) return;
        columnCount_ = static_cast<std::int64_t>(columns);
        rowCount_ = static_cast<std::int64_t>(rows);
        votes_.resize(columnCount_ * rowCount_);
    }
    bool empty() const { return votes_.empty(); }

    /// Each point votes for all centres from which it is `radius` away.
    void vote(std::span<const RyGePoint2d> points, double radius)
    {
        std::fill(votes_.begin(), votes_.end(), 0);
        // About one vote per step of the circumference: a radius of 10 steps gives 62 angles, and
        // the smallest radius, one step, still gives 6.
        const auto angleCount = static_cast<int>(2.0 * pi * radius / step_);
        for (int k = 0; k < angleCount; ++k) {
            const double angle = k * (2.0 * pi / angleCount);
            const double dx = std::cos(angle) * radius, dy = std::sin(angle) * radius;
            for (const RyGePoint2d& p : points) {
                // Adding 0.5 puts an offset of 2.6 steps in cell 3. Cell k stands for the centre k
                // steps from the corner, and findStrongest reads it back that way.
                const auto column = static_cast<std::int64_t>((dx + p.x - corner_.x) / step_ + 0.5);
                const auto row = static_cast<std::int64_t>((dy + p.y - corner_.y) / step_ + 0.5);
                if (column >= 0 && column < columnCount_ && row >= 0 && row < rowCount_)
                    ++votes_[column * rowCount_ + row];
            }
        }
    }

    std::int32_t findStrongest(RyGePoint2d& centre) const
    {
        const auto strongest = std::max_element(votes_.begin(), votes_.end());
        const std::int64_t cell = strongest - votes_.begin();
        centre = {corner_.x + static_cast<double>(cell / rowCount_) * step_,
                  corner_.y + static_cast<double>(cell % rowCount_) * step_};
        return *strongest;
    }

private:
    RyGePoint2d corner_;
    double step_;
    std::int64_t columnCount_ = 0, rowCount_ = 0;
    std::vector<std::int32_t> votes_;
};

}  // namespace

bool CircleDetector2d::PrepareSearchRange()
{
    if (points.empty() || !(step() > 0.0)) return false;
    RyGePoint2d sum;
    for (const RyGePoint2d& p : points)
        sum += p.asVector();
    const double count = static_cast<double>(points.size());
    const RyGePoint2d centroid = {sum.x / count, sum.y / count};
    double largest = -1.0, smallest = std::numeric_limits<double>::max();
    for (const RyGePoint2d& p : points) {
        largest = std::max(largest, p.distanceTo(centroid));
        smallest = std::min(smallest, p.distanceTo(centroid));
    }

    const auto quantised = [this](double value) { return std::trunc(value / step()) * step(); };
    // With step 1 and distances from 4.5 to 5.2 the radii run from 4 to 10, and the centres 15 to
    // either side. Radii may exceed the distances because the centroid of a short arc lies near
    // the arc, far from the centre of its circle.
    const Range radii = {std::max(quantised(smallest), step()), quantised(2.0 * largest)};
    // Points that all coincide give the maximum 0 and end here, before any member has changed.
    if (!(radii.max > radii.min)) return false;
    const double halfWidth = 1.5 * radii.max;
    const double x = quantised(centroid.x), y = quantised(centroid.y);
    radii_ = radii;
    centresX_ = {x - halfWidth, x + halfWidth};
    centresY_ = {y - halfWidth, y + halfWidth};
    searchRangeReady_ = true;
    return true;
}

bool CircleDetector2d::accept(const Circle& circle)
{
    centre = circle.centre;
    radius = circle.radius;
    return valid = true;
}

bool CircleDetector2d::HoughDetect()
{
    if (!searchRangeReady_ && !PrepareSearchRange()) return false;
    const double radiusCount = std::trunc((radii_.max - radii_.min) / step()) + 1;
    CentreCells cells({centresX_.min, centresY_.min}, centresX_.max - centresX_.min,
                      centresY_.max - centresY_.min, step(), radiusCount);
    if (cells.empty()) return false;
    std::int32_t mostVotes = -1;
    Circle best{};
    for (double i = 0.0; i < radiusCount; ++i) {
        if (progress != nullptr && progress->isCancelled()) return false;
        // Multiplied rather than added up, so that rounding does not grow from radius to radius.
        const double r = i * step() + radii_.min;
        cells.vote(points, r);
        RyGePoint2d strongest;
        const std::int32_t votes = cells.findStrongest(strongest);
        // On a tie the smaller radius stays. The start at -1 lets the first radius in, whatever
        // its count.
        if (votes <= mostVotes) continue;
        mostVotes = votes;
        best = {strongest, r};
    }
    return accept(best);
}

bool CircleDetector2d::drawCircle(Circle& circle) const
{
    // Points on one line never give a circle, so the tries are bounded. A false answer also ends
    // the loops of the callers.
    constexpr int mostRejections = 100000;
    for (int i = 0; i < mostRejections; ++i) {
        double x[3], y[3];
        for (int k = 0; k < 3; ++k) {
            // One point may be drawn twice; the height tests or the cross product in
            // CircleFromThreePoints then reject the draw.
            const RyGePoint2d& p = points[DrawIndex(points.size())];
            x[k] = p.x;
            y[k] = p.y;
        }
        if (std::abs(y[0] - y[1]) < smallestHeight) continue;
        if (!CircleFromThreePoints(x, y, circle.radius, circle.centre.x, circle.centre.y)) continue;
        if (radii_.contains(circle.radius) && centresX_.contains(circle.centre.x) &&
            centresY_.contains(circle.centre.y))
        {
            return true;
        }
    }
    return false;
}

bool CircleDetector2d::RansacVoteDetect()
{
    constexpr int drawCount = 10000;
    if (!searchRangeReady_ && !PrepareSearchRange()) return false;

    struct Candidate {
        int votes = 0, firstDraw = 0;
    };
    using Bins = std::array<std::int64_t, 3>;
    std::map<Bins, Candidate> candidates;
    // With step 0.1 a radius of 1.27 goes to bin 13 and comes back as 1.3, so the answer is no
    // finer than the step.
    const auto binOf = [this](double value) { return static_cast<std::int64_t>(value / step() + 0.5); };
    Circle circle;
    for (int i = 0; i < drawCount && drawCircle(circle); ++i) {
        const Bins bins = {binOf(circle.radius), binOf(circle.centre.x), binOf(circle.centre.y)};
        ++candidates.try_emplace(bins, Candidate{0, i}).first->second.votes;
    }
    if (candidates.empty()) return false;
    const auto& [bins, votes] =
        *std::max_element(candidates.begin(), candidates.end(), [](const auto& a, const auto& b) {
            if (a.second.votes != b.second.votes) return a.second.votes < b.second.votes;
            // Among equal votes the earlier first draw wins. Otherwise the order of the map would
            // decide, which favours small radii.
            return a.second.firstDraw > b.second.firstDraw;
        });
    const auto valueOf = [this](std::int64_t bin) { return static_cast<double>(bin) * step(); };
    return accept({{valueOf(bins[1]), valueOf(bins[2])}, valueOf(bins[0])});
}

bool CircleDetector2d::AlgebraicFit()
{
    return FitCircle2d(points, centre, radius) && (valid = true);
}

/// Of circles through three random points, the one with the smallest sum of fourth roots of distances: far
/// points hardly count, and no band has to know the noise.
bool CircleDetector2d::RobustFit()
{
    constexpr int drawCount = 4000;
    constexpr std::size_t enoughPoints = 500;
    if (!searchRangeReady_ && !PrepareSearchRange()) return false;
    const auto distanceFrom = [](const Circle& circle, const RyGePoint2d& p) {
        return std::abs(p.distanceTo(circle.centre) - circle.radius);
    };
    Circle circle{}, best{};
    double least = std::numeric_limits<double>::infinity();
    // At most 500 points are scored: 1,200 points give a stride of 3 and 400 distances.
    const std::size_t step = 1 + points.size() / enoughPoints;
    for (int i = 0; i < drawCount && drawCircle(circle); ++i) {
        double sum = 0.0;
        // The sum never shrinks, so a circle is given up once it reaches the best one. A distance
        // of 16 adds 2, one of 1 adds 1.
        for (std::size_t k = 0; k < points.size() && sum < least; k += step)
            sum += std::sqrt(std::sqrt(distanceFrom(circle, points[k])));
        if (!(sum < least)) continue;
        least = sum;
        best = circle;
    }
    if (!std::isfinite(least)) return false;

    // A third of normally distributed values lie within 0.43 standard deviations.
    constexpr double third = 1.0 / 3.0, deviations = 2.5 / 0.43;
    std::vector<double> distances;
    for (const RyGePoint2d& p : points)
        distances.push_back(distanceFrom(best, p));
    // A third within 0.0043 means a standard deviation of 0.01 and a band of 0.025.
    const double band = deviations * QuantileOf(distances, third);
    std::vector<RyGePoint2d> inliers;
    for (std::size_t i = 0; i < points.size(); ++i) {
        // With exact points the band can be 0, and <= still keeps those on the circle.
        if (distances[i] <= band) inliers.push_back(points[i]);
    }
    FitCircle2d(inliers, best.centre, best.radius);
    return accept(best);
}

bool CircleDetector2d::EstimateArcExtent()
{
    constexpr double band = 0.05;
    RyGePoint2d sum;
    double count = 0.0;
    for (const RyGePoint2d& p : points) {
        if (!(std::abs(p.distanceTo(centre) - radius) < band * radius)) continue;
        sum += p.asVector();
        count += 1.0;
    }
    const RyGeVector2d toCentroid = RyGePoint2d{sum.x / count, sum.y / count} - centre;
    const double distance = toCentroid.length();
    double fraction = 0.0;
    // Without points near the circle the centroid is 0 / 0, and the negated comparison turns that
    // NaN into false. For points spread evenly over an arc of half angle x the ratio is sin(x) /
    // x.
    if (!(distance > 0.0) || !SolveArcHalfAngle(distance / radius, fraction)) return false;
    const double middle = AngleFromCosSin(toCentroid.x / distance, toCentroid.y / distance);
    // The ends are not wrapped: a middle of 0 and a fraction of 0.5 give -pi / 2 to pi / 2.
    arcStartAngle = middle - fraction * pi;
    arcEndAngle = middle + fraction * pi;
    return true;
}

namespace Norvane::Ko::detail {

bool CircleFromThreePoints(const double x[3], const double y[3], double& radius, double& centreX,
                           double& centreY)
{
    constexpr double collinearLimit = 1e-12;
    if (std::abs(y[2] - y[1]) < smallestHeight) return false;
    const RyGeVector2d a = {x[1] - x[0], y[1] - y[0]}, b = {x[2] - x[0], y[2] - y[0]};
    const double cross = a.x * b.y - a.y * b.x;
    // The cross product over both lengths is the sine of the angle at the first point, so this
    // limit holds at any scale.
    if (!(std::abs(cross) > collinearLimit * a.length() * b.length())) return false;
    // For (0, 0), (2, 0) and (0, 2) the cross product is 4, and the centre (1, 1) lies sqrt(2)
    // away.
    const RyGeVector2d toCentre = {(b.y * a.lengthSquared() - a.y * b.lengthSquared()) / (2.0 * cross),
                                   (a.x * b.lengthSquared() - b.x * a.lengthSquared()) / (2.0 * cross)};
    radius = toCentre.length();
    centreX = x[0] + toCentre.x;
    centreY = y[0] + toCentre.y;
    return true;
}

bool SolveArcHalfAngle(double ratio, double& fraction)
{
    constexpr int mostSteps = 10000;
    constexpr double precision = 1e-10;
    double x = pi;
    for (int step = 0; step < mostSteps; ++step) {
        // Newton's method for sin(x) = ratio * x. The sine is concave up to pi, so from there the
        // steps only go down towards the root; a step up or below 0 means there is none to find. A
        // half circle has the ratio 2 / pi: x goes from pi to 1.92 and on to pi / 2.
        const double next = x - (std::sin(x) - ratio * x) / (std::cos(x) - ratio);
        if (!(next >= 0.0) || next > x + precision) return false;
        const bool converged = std::abs(next - x) < precision * next;
        x = next;
        if (!converged) continue;
        fraction = x / pi;
        // A full circle has the ratio 0 and stays at pi; it has no ends and is refused.
        return x > 0.0 && x < pi;
    }
    return false;
}

}  // namespace Norvane::Ko::detail
