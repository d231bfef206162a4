#include "norvane/Algorithm/profile/ProfileNoise.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "norvane/core/fitting/LineFit2d.h"
#include "norvane/core/numeric/Quantile.h"

namespace Norvane::Ko::detail {

namespace {

/// Evenly spread over their order, no more than `most`.
std::vector<RyGePoint2d> SomeOf(const std::vector<RyGePoint2d>& points, std::size_t most)
{
    std::vector<RyGePoint2d> some;
    for (std::size_t i = 0; i < points.size(); i += points.size() / most + 1)
        some.push_back(points[i]);
    return some;
}

std::vector<RyGePoint2d> NearestTo(const RyGePoint2d& p, std::size_t count, const KNNProducer& index,
                                   const std::vector<RyGePoint2d>& points)
{
    std::vector<Neighbour> found;
    index.findNearest({p.x, p.y, 0.0}, count, found);
    std::vector<RyGePoint2d> nearest;
    for (const Neighbour& neighbour : found)
        nearest.push_back(points[neighbour.index]);
    return nearest;
}

/// The line through a neighbourhood, and how its points scatter about it.
struct LocalLine {
    RyGeVector2d direction;
    double deviation = 0.0;
    /// Whether they form a line at all.
    bool isLine = true;
};

/// Whether points beside each other lie on the same side of their line, as on the steps of a staircase. Noise
/// moves each point by itself. `points` come by their place along the line and their distance from it.
bool FollowSteps(std::vector<RyGePoint2d> points)
{
    constexpr std::size_t fewest = 20;  // fewer do so by chance
    constexpr double most = 0.25;       // of noise, about 0
    if (points.size() < fewest) return false;
    std::ranges::sort(points, {}, &RyGePoint2d::x);
    double products = 0.0, squares = points[0].y * points[0].y;
    for (std::size_t i = 1; i < points.size(); ++i) {
        products += points[i - 1].y * points[i].y;
        squares += points[i].y * points[i].y;
    }
    return products > most * squares;
}

LocalLine LineThrough(std::span<const RyGePoint2d> nearest)
{
    constexpr double thin = 0.2;
    RyGePoint2d centroid;
    LocalLine line;
    FitLine2d(nearest, centroid, line.direction);
    double squares = 0.0;
    std::vector<RyGePoint2d> places;
    for (const RyGePoint2d& p : nearest) {
        const RyGeVector2d d = p - centroid;
        const double aside = d.x * line.direction.y - d.y * line.direction.x;
        squares += aside * aside;
        places.push_back({d.dotProduct(line.direction), aside});
    }
    line.deviation = std::sqrt(squares / static_cast<double>(nearest.size() - 2));
    line.isLine = line.deviation <= thin * nearest.front().distanceTo(nearest.back()) &&
                  !FollowSteps(std::move(places));
    return line;
}

bool RunAlong(const LocalLine& a, const LocalLine& b)
{
    constexpr double sameDirection = 0.966;  // cosine of 15 degrees
    return std::abs(a.direction.dotProduct(b.direction)) >= sameDirection;
}

/// Through 5, 10, 20 and so on of the points around `p`, up to the most that form a line.
std::vector<LocalLine> LinesAround(const RyGePoint2d& p, std::size_t most, const KNNProducer& index,
                                   const std::vector<RyGePoint2d>& points)
{
    constexpr std::size_t fewest = 5;
    const std::vector<RyGePoint2d> nearest = NearestTo(p, most, index, points);
    std::vector<LocalLine> lines;
    for (std::size_t count = fewest; count <= nearest.size(); count *= 2)
        lines.push_back(LineThrough(std::span(nearest).first(count)));
    while (lines.size() > 1 && !lines.back().isLine)
        lines.pop_back();
    return lines;
}

/// Of the fewest points around `p` that tell which way the profile runs. More would take a step in a wall for
/// noise; the direction of fewer is chance, or that of the rows in which a camera sets its points.
double DeviationAround(const RyGePoint2d& p, const KNNProducer& index, const std::vector<RyGePoint2d>& points)
{
    constexpr std::size_t most = 80;
    std::vector<LocalLine> lines = LinesAround(p, most, index, points);
    if (lines.empty()) return 0.0;
    const LocalLine widest = lines.back();
    while (lines.size() > 1 && RunAlong(lines[lines.size() - 2], widest))
        lines.pop_back();
    return lines.back().deviation;
}

}  // namespace

ProfileNoise::ProfileNoise(const std::vector<RyGePoint2d>& points)
    : places_(SomeOf(points, 400)), index_(&places_)
{
    constexpr std::size_t around = 15;
    // No noise grows so far within one scan. Corners look like it, and in sparse sections hardly a point is
    // far from one: the quietest third tells what is noise.
    constexpr double quietest = 0.3, most = 6.0;
    const KNNProducer index(&points);
    std::vector<double> found;
    for (const RyGePoint2d& p : places_)
        found.push_back(DeviationAround(p, index, points));
    if (found.empty()) return;
    const double largest = most * QuantileOf(found, quietest);
    for (const RyGePoint2d& p : places_) {
        std::vector<Neighbour> nearest;
        index_.findNearest({p.x, p.y, 0.0}, around, nearest);
        std::vector<double> deviations;
        for (const Neighbour& neighbour : nearest)
            deviations.push_back(found[neighbour.index]);
        deviations_.push_back(std::min(largest, MedianOf(deviations)));
    }
}

double ProfileNoise::at(const RyGePoint2d& p) const
{
    std::vector<Neighbour> nearest;
    index_.findNearest({p.x, p.y, 0.0}, 1, nearest);
    return nearest.empty() ? 0.0 : deviations_[nearest.front().index];
}

double UsualNoise(const std::vector<RyGePoint2d>& points)
{
    constexpr std::size_t samples = 100;
    constexpr double quietest = 0.2;
    // Of millions, those nearest to a point form a blob, or a row across the profile.
    const std::vector<RyGePoint2d> some = SomeOf(points, 100'000);
    const std::size_t most = some.size() / 20;
    const KNNProducer index(&some);
    std::vector<double> deviations = {0.0};
    for (const RyGePoint2d& p : SomeOf(some, samples)) {
        const std::vector<LocalLine> lines = LinesAround(p, most, index, some);
        const auto first = std::ranges::find_if(
            lines, [&](const LocalLine& line) { return line.isLine && RunAlong(line, lines.back()); });
        if (first != lines.end()) deviations.push_back(first->deviation);
    }
    return QuantileOf(deviations, quietest);
}

}  // namespace Norvane::Ko::detail
