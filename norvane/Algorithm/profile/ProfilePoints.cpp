/*
 * Estimates how far apart the points of a section lie, and smooths them by moving each onto a
 * curve through its neighbours. `SmoothPoints2dMLS` gathers the neighbours of a point, may reduce
 * them with `KeepOwnLine` to those on the point's own line, and passes them to `MoveOntoCurve`,
 * which fits a line for the direction and a parabola for the height. Neighbours have to come
 * sorted by distance, as the reach is read from the last one.
 */
#include "norvane/Algorithm/profile/ProfilePoints.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>

#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/fitting/LineFit2d.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/numeric/Diagonal.h"
#include "norvane/core/numeric/MatrixRoutines.h"
#include "norvane/core/numeric/Quantile.h"

namespace Norvane::Ko::detail {

double EstimatePointSpacing2d(const std::vector<RyGePoint2d>& points)
{
    std::vector<Point3d> lifted;
    lifted.reserve(points.size());
    for (const RyGePoint2d& p : points)
        lifted.push_back({p.x, p.y, 0.0});
    PCDataDefault data(lifted);
    return MeanSpacing(data, SpacingBy::ten, 100);
}

double UsualPointSpacing2d(const std::vector<RyGePoint2d>& points, double mean)
{
    constexpr std::size_t others = 9, mostSamples = 300;
    if (points.size() < 2) return mean;
    KNNProducer index(&points);
    index.SetK(others);
    std::vector<double> distances;
    std::vector<std::size_t> neighbours;
    // The step keeps the samples to 300 at most: 1000 points give a step of 4 and 250 samples.
    for (std::size_t i = 0; i < points.size(); i += points.size() / mostSamples + 1) {
        index.ProduceKNN(i, neighbours, false);
        double sum = 0.0;
        for (const std::size_t j : neighbours)
            sum += points[i].distanceTo(points[j]);
        distances.push_back(sum / (others + 1.0));
    }
    const double median = MedianOf(std::move(distances));
    // A median of 0 comes from many coinciding points and says nothing about the spacing, so the
    // mean stands in.
    return median > 0.0 ? std::min(median, mean) : mean;
}

namespace {

/// Height at u = 0 of the parabola through `neighbours`, in the frame of `p` and the unit direction `u`. The
/// farthest neighbour, `reach` away, weighs half as much as one at `p`. None when all of them coincide with
/// it.
std::optional<double> ParabolaHeight(const RyGePoint2d& p, const RyGeVector2d& u,
                                     const std::vector<RyGePoint2d>& neighbours, double reach)
{
    if (!(reach > 0.0)) return std::nullopt;
    const RyGeVector2d v = {-u.y, u.x};
    double matrix[9] = {}, rhs[3] = {};
    for (const RyGePoint2d& q : neighbours) {
        const RyGeVector2d d = 1.0 / reach * (q - p);
        const double along = d.dotProduct(u), height = d.dotProduct(v);
        const double s = 0.5 * d.lengthSquared();
        // `s` is half the squared distance in units of the reach: 0 at `p`, where the weight is 1,
        // and 0.5 at the farthest neighbour, where it is 1 - 0.75 + 0.25 = 0.5.
        const double weight = 1.0 - 3.0 * s * s + 2.0 * s * s * s;
        const double row[3] = {along * along, along, 1.0};
        for (int i = 0; i < 3; ++i) {
            for (int j = 0; j < 3; ++j)
                matrix[3 * i + j] += weight * row[i] * row[j];
            rhs[i] += weight * row[i] * height;
        }
    }
    if (!TryInvertMatrix(matrix, 3)) return std::nullopt;
    // The height at 0 is the constant term, so the last row of the inverse is enough. The factor
    // undoes the division by the reach.
    return reach * (matrix[6] * rhs[0] + matrix[7] * rhs[1] + matrix[8] * rhs[2]);
}

}  // namespace

double ReachAround(const RyGePoint2d& p, const std::vector<RyGePoint2d>& neighbours)
{
    return neighbours.empty() ? 0.0 : p.distanceTo(neighbours.back());
}

void KeepOwnLine(const RyGePoint2d& p, std::vector<RyGePoint2d>& neighbours)
{
    constexpr std::ptrdiff_t fewest = 5;
    if (std::ssize(neighbours) < fewest) return;
    // Of two lines side by side, each holds half of the neighbours, before and behind the point. Noise stays
    // below the distance from one to the next.
    constexpr double width = 0.75;  // of that distance
    // Twenty neighbours within a reach of 10 put five on each side in each of two lines, 2 apart,
    // which is 4 * 10 / 20. The half width is then 1.5.
    const double halfWidth =
        width * 4.0 * ReachAround(p, neighbours) / static_cast<double>(neighbours.size());
    const auto distanceFrom = [&p](const RyGeVector2d& line, const RyGePoint2d& q) {
        const RyGeVector2d d = q - p;
        return std::abs(d.x * line.y - d.y * line.x);
    };

    std::ptrdiff_t most = 0;
    RyGeVector2d own;
    for (const RyGePoint2d& q : neighbours | std::views::reverse) {
        RyGeVector2d line = q - p;
        line.normalizeInPlace();
        const std::ptrdiff_t count = std::ranges::count_if(
            neighbours, [&](const RyGePoint2d& other) { return distanceFrom(line, other) <= halfWidth; });
        if (count == std::ssize(neighbours)) return;
        // The farthest neighbours are tried first, so a tie keeps the direction that noise turns
        // least.
        if (count <= most) continue;
        most = count;
        own = line;
    }
    const auto isBeside = [&](const RyGePoint2d& q) { return distanceFrom(own, q) > halfWidth; };
    const auto isBetween = [&](const RyGePoint2d& q) {
        return isBeside(q) && distanceFrom(own, q) <= 2.0 * halfWidth;
    };
    // Neighbours go only if an empty band sets them apart. With a half width of 1.5, a second line
    // at a distance of 5 is dropped, but a single point at 2 keeps them all.
    if (most >= fewest && std::ranges::none_of(neighbours, isBetween)) std::erase_if(neighbours, isBeside);
}

std::optional<SmoothedPoint> MoveOntoCurve(const RyGePoint2d& p, const std::vector<RyGePoint2d>& neighbours)
{
    RyGePoint2d centroid;
    RyGeVector2d direction;
    if (!FitLine2d(neighbours, centroid, direction)) return std::nullopt;
    const double height = ParabolaHeight(p, direction, neighbours, ReachAround(p, neighbours)).value_or(0.0);
    // Only the height changes, square to the fitted line, so the points don't slide along the
    // profile.
    return SmoothedPoint{p + height * RyGeVector2d{-direction.y, direction.x}, direction};
}

std::vector<RyGePoint2d> SmoothPoints2dMLS(const std::vector<RyGePoint2d>& points,
                                           const NearestPoints& nearest, bool tellLinesApart)
{
    if (points.empty()) return {};
    const double smallestReach = 1e-12 * DiagonalAround(points);
    std::vector<RyGePoint2d> smoothed, neighbours;
    smoothed.reserve(points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        const RyGePoint2d& p = points[i];
        neighbours.clear();
        for (const int j : nearest.of(i))
            neighbours.push_back(points[j]);
        // Drops a point that has no neighbours or only coinciding ones, so the result can be
        // shorter than the input and its indices need not match.
        if (ReachAround(p, neighbours) <= smallestReach) continue;
        if (tellLinesApart) KeepOwnLine(p, neighbours);
        const std::optional<SmoothedPoint> moved = MoveOntoCurve(p, neighbours);
        smoothed.push_back(moved ? moved->position : p);
    }
    return smoothed;
}

}  // namespace Norvane::Ko::detail
