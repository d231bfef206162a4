/*
 * Turns a scattered band of points into an ordered run along a curve. Repeated thinning pulls the
 * points together and records a direction for each; two walks from a middle point then hop through
 * the thinned set. The second walk is left out if the first one finds the curve closed.
 */
#include "norvane/Algorithm/BSpline/MovingLeastSquaresOrdering.h"

#include <cstddef>
#include <utility>

#include "norvane/Algorithm/profile/ProfilePoints.h"
#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

/// Points on a curve with the directions of the curve there.
struct ThinCurve {
    std::vector<RyGePoint2d> points;
    std::vector<RyGeVector2d> directions;
};

/// Pulls each point onto the curve through its neighbours. Points with fewer than 2 neighbours are dropped.
ThinCurve ThinningPoints(const std::vector<RyGePoint2d>& points, int neighbourCount)
{
    ThinCurve thin;
    KNNProducer index(&points);
    index.SetK(neighbourCount);
    // Results are kept by input index, since the points are visited in spatial order. Each move
    // reads the unchanged input, so the order of visits doesn't affect it.
    std::vector<std::optional<SmoothedPoint>> moved(points.size());
    std::vector<std::size_t> nearest;
    std::vector<RyGePoint2d> neighbours;
    for (const std::size_t i : index.spatialOrder()) {
        index.ProduceKNN(i, nearest, false);
        neighbours.clear();
        for (const std::size_t j : nearest)
            neighbours.push_back(points[j]);
        moved[i] = MoveOntoCurve(points[i], neighbours);
    }
    for (const std::optional<SmoothedPoint>& point : moved) {
        if (!point) continue;
        thin.points.push_back(point->position);
        thin.directions.push_back(point->direction);
    }
    return thin;
}

/// The points met on the way from `start`, first in the direction `ahead`, without the start itself. `closed`
/// tells whether the way came back to a point it had passed.
std::vector<std::size_t> Walk(const ThinCurve& curve, KNNProducer& index, double radius, std::size_t start,
                              RyGeVector2d ahead, bool& closed)
{
    std::vector<std::size_t> way, nearby;
    std::vector<bool> passed(curve.points.size());
    std::size_t current = start;
    while (true) {
        passed[current] = true;
        const RyGePoint2d& here = curve.points[current];
        index.ProduceFRKNN(current, radius, nearby, false);
        std::optional<std::size_t> next;
        double longest = 0.0;
        for (const std::size_t i : nearby) {
            const RyGeVector2d step = curve.points[i] - here;
            // Points behind are skipped, among them the one just left, which would otherwise count
            // as a closed curve. Points in the same place give 0 and are skipped too.
            if (step.dotProduct(ahead) <= 0.0) continue;
            // A passed point ahead ends the walk even if an unpassed one lies farther out. Points
            // that were hopped over are not marked and don't end it.
            if (passed[i]) {
                closed = true;
                return way;
            }
            if (step.lengthSquared() > longest) {
                longest = step.lengthSquared();
                next = i;
            }
        }
        if (!next) return way;
        way.push_back(*next);
        ahead = curve.directions[*next];
        // A stored direction may point either way along the curve, so it is turned to agree with
        // the step just made. Without this the walk could turn back.
        if (ahead.dotProduct(curve.points[*next] - here) <= 0.0) ahead = -ahead;
        current = *next;
    }
}

}  // namespace

std::optional<CurveWalk> WalkAlongCurve(const std::vector<RyGePoint2d>& points, int neighbourCount)
{
    constexpr int passes = 3;
    ThinCurve curve{points, {}};
    // Each pass works on the result of the last one, so points dropped once stay out and the
    // directions belong to the final positions.
    for (int pass = 0; pass < passes; ++pass)
        curve = ThinningPoints(curve.points, neighbourCount);
    if (curve.points.empty()) return std::nullopt;

    const double radius = 2.0 * EstimatePointSpacing2d(curve.points);
    KNNProducer index(&curve.points);
    const std::size_t middle = curve.points.size() / 2;
    const RyGeVector2d ahead = curve.directions[middle];

    CurveWalk walk;
    const std::vector<std::size_t> forward = Walk(curve, index, radius, middle, ahead, walk.closed);
    // The forward way is reversed to give one run: forward A, B and backward C, D around the
    // middle M become B, A, M, C, D.
    for (auto i = forward.rbegin(); i != forward.rend(); ++i)
        walk.ordered.push_back(curve.points[*i]);
    walk.ordered.push_back(curve.points[middle]);
    if (!walk.closed) {
        for (const std::size_t i : Walk(curve, index, radius, middle, -ahead, walk.closed))
            walk.ordered.push_back(curve.points[i]);
    }
    // Moved only now, because both walks and the lines above still read these points.
    walk.thinned = std::move(curve.points);
    return walk;
}

}  // namespace Norvane::Ko::detail
