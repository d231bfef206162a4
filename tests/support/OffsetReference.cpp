/*
 * Computes the offset of a curve by brute force, as a length and a number of curves. The curve is
 * sampled into a polygon with normals, the samples are moved along them with arcs filled in at
 * corners, and segments of that outline that come nearer to the polygon than the distance are
 * dropped. The lengths of the rest are summed, and its parts are joined into curves.
 */
#include "tests/support/OffsetReference.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_map>

namespace {

struct Vertex {
    RyGePoint2d point;
    RyGeVector2d leftward;  // unit normal of the curve
};

/// The curve as a polygon in its plane. Corners are there twice, with the normals before and behind.
std::vector<Vertex> Samples(const RyGeImpCurve3d& curve, const RyGeVector3d& normal)
{
    const RyGeVector3d z = normal.normalized(), x = z.perpendicularVector().normalized(),
                       y = z.crossProduct(x);
    const std::vector<double> ends = curve.getStretches();
    const RyGePoint3d origin = curve.evalPoint(ends.front());
    // Five ends give four stretches of 400 steps; where there are very many stretches, each still
    // gets 8.
    const int steps = std::max<int>(8, 2000 / static_cast<int>(ends.size()));

    std::vector<Vertex> samples;
    for (std::size_t i = 1; i < ends.size(); ++i) {
        for (int k = 0; k <= steps; ++k) {
            RyGeVector3d tangent;
            const double t = std::lerp(ends[i - 1], ends[i], k / static_cast<double>(steps));
            // At the ends of a stretch the tangent is taken from inside it, so that a corner gets
            // both of its directions.
            const RyGePoint3d p = k == 0       ? curve.evalPointAbove(t, {&tangent, 1})
                                  : k == steps ? curve.evalPointBelow(t, {&tangent, 1})
                                               : curve.evalPointAndDerivs(t, {&tangent, 1});
            const RyGeVector3d left = z.crossProduct(tangent.normalized());
            samples.push_back({{x.dotProduct(p - origin), y.dotProduct(p - origin)},
                               {x.dotProduct(left), y.dotProduct(left)}});
        }
    }
    return samples;
}

/// Tells whether a point is nearer to any sample than a distance, from the cells of a grid around it.
class Surroundings {
public:
    Surroundings(const std::vector<Vertex>& samples, double distance) : distance_(distance)
    {
        for (const Vertex& sample : samples)
            cells_[cellAt(sample.point, 0, 0)].push_back(sample.point);
    }

    bool isNear(const RyGePoint2d& p) const
    {
        // Cells are as wide as the distance, so a sample nearer than that is at most one cell away
        // in either direction. Distant cells that share a key do no harm, since the distance
        // itself is checked.
        for (int neighbour = 0; neighbour < 9; ++neighbour) {
            const auto cell = cells_.find(cellAt(p, neighbour % 3 - 1, neighbour / 3 - 1));
            if (cell != cells_.end() && std::ranges::any_of(cell->second, [&](const RyGePoint2d& sample) {
                    return sample.distanceTo(p) < distance_;
                }))
                return true;
        }
        return false;
    }

private:
    long cellAt(const RyGePoint2d& p, int right, int up) const
    {
        return (std::lround(p.x / distance_) + right) * 1000003 + std::lround(p.y / distance_) + up;
    }

    double distance_;
    std::unordered_map<long, std::vector<RyGePoint2d>> cells_;
};

}  // namespace

namespace {

/// The offset of the polygon, with arcs at its corners.
std::vector<RyGePoint2d> RawOffset(const std::vector<Vertex>& polygon, double distance)
{
    constexpr double turn = 0.01;  // radians from one point of an arc to the next
    std::vector<RyGePoint2d> outline;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const auto& [p, n] = polygon[i];
        // At a corner the point stays while the normal turns.
        const Vertex& before = polygon[i > 0 ? i - 1 : 0];
        const RyGeVector2d last =
            before.point.distanceTo(p) < 1e-4 * std::abs(distance) ? before.leftward : n;
        // The signed turn from the former normal to this one. A quarter turn, 1.571, takes 158
        // steps; away from corners the angle is 0 and one point is added.
        const double angle = std::atan2(last.x * n.y - last.y * n.x, last.x * n.x + last.y * n.y);
        const int steps = 1 + static_cast<int>(std::abs(angle) / turn);
        for (int k = i > 0 ? 1 : steps; k <= steps; ++k) {
            // Runs up to 0, which is the vertex's own normal. The former normal is left out, as
            // the vertex before has already added its point.
            const double a = angle * (k - steps) / steps;
            outline.push_back(p + distance * RyGeVector2d{n.x * std::cos(a) - n.y * std::sin(a),
                                                          n.x * std::sin(a) + n.y * std::cos(a)});
        }
    }
    return outline;
}

/// How many curves the parts of an outline make when they are joined where they meet.
std::size_t CountCurves(const std::vector<std::pair<RyGePoint2d, RyGePoint2d>>& parts, double reach)
{
    std::vector<std::size_t> curveOf(parts.size());
    std::iota(curveOf.begin(), curveOf.end(), 0);
    std::size_t count = parts.size();
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const auto next = std::ranges::min_element(
            parts, {}, [&](const auto& part) { return part.first.distanceTo(parts[i].second); });
        if (next->first.distanceTo(parts[i].second) > reach) continue;
        const std::size_t from = curveOf[next - parts.begin()], to = curveOf[i];
        // A part whose end meets its own curve closes it, and the count stays. Otherwise two
        // curves become one: three parts in a chain bring the count from 3 to 1.
        if (from != to) --count;
        std::ranges::replace(curveOf, from, to);
    }
    return count;
}

}  // namespace

OffsetLeft OffsetWithoutLoops(const RyGeImpCurve3d& curve, double distance, const RyGeVector3d& normal)
{
    std::vector<Vertex> polygon = Samples(curve, normal);
    // The first sample again, so that a corner where the curve closes gets its arc too.
    if (curve.isClosed()) polygon.push_back(polygon.front());
    const std::vector<RyGePoint2d> outline = RawOffset(polygon, distance);
    // Outline points lie at the full distance from their own sample; the slightly smaller radius
    // keeps rounding from dropping them.
    const Surroundings surroundings(polygon, std::abs(distance) * (1.0 - 1e-7));

    OffsetLeft left;
    std::vector<std::pair<RyGePoint2d, RyGePoint2d>> parts;
    bool wasKept = false;
    double longest = 0.0;
    for (std::size_t i = 1; i < outline.size(); ++i) {
        const RyGePoint2d &from = outline[i - 1], &to = outline[i];
        const bool isKept = !surroundings.isNear(from) && !surroundings.isNear(to);
        if (isKept) {
            left.length += from.distanceTo(to);
            longest = std::max(longest, from.distanceTo(to));
            // The first kept segment after a dropped one opens a part, whose end then moves along
            // with the segments that follow.
            if (!wasKept) parts.push_back({from, to});
            parts.back().second = to;
        }
        wasKept = isKept;
    }
    // Segments that cross into the dropped region are lost whole, which leaves small gaps where
    // parts meet; the reach bridges them. If nothing was kept, the count is 0.
    left.curves = CountCurves(parts, 4.0 * longest);
    return left;
}
