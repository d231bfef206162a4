/*
 * Makes flat plates of known outline, scans of them and measures to compare outlines with.
 * ScanOfPlate scans a square larger than the plate, then projects the points into the plate's
 * frame and keeps those inside the outline and outside the hole. TurnAt gives the side of a line
 * on which a point lies, and the tests for inside, area and crossing build on it.
 */
#include "tests/support/Plates.h"

#include <algorithm>
#include <cmath>

#include "tests/support/Scenes.h"

using Norvane::Ko::detail::PlaneFrame;

namespace {

/// Positive when the way from `a` over `b` to `c` turns left.
double TurnAt(const RyGePoint2d& a, const RyGePoint2d& b, const RyGePoint2d& c)
{
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

bool IsInside(const std::vector<RyGePoint2d>& polygon, const RyGePoint2d& p)
{
    bool inside = false;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const RyGePoint2d &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        // Counts the edges to the right of `p`. Taking one end as strictly above and the other not
        // counts a corner at the height of `p` once and skips level edges.
        if ((a.y > p.y) != (b.y > p.y) && (TurnAt(a, b, p) > 0.0) == (b.y > a.y)) inside = !inside;
    }
    return inside;
}

}  // namespace

Plate RectangularPlate()
{
    return {"rectangle", {{0, 0}, {4, 0}, {4, 3}, {0, 3}}, {}};
}

Plate PlateWithHole()
{
    return {"hole", RectangularPlate().outline, {{1, 1}, {2, 1}, {2, 2}, {1, 2}}};
}

Plate PlateWithNotch()
{
    return {"notch", {{0, 0}, {4, 0}, {4, 3}, {2.5, 3}, {2.5, 2.2}, {1.5, 2.2}, {1.5, 3}, {0, 3}}, {}};
}

Plate PlateWithRoundEnd()
{
    constexpr double radius = 1.25, halfWidth = 1.0, length = 3.0;
    constexpr int steps = 60;
    Plate plate = {"round end", {{0, 0}}, {}};
    // The sine is 0.8 and the cosine 0.6, so the centre lies at 2.25. The arc runs from (3, 0) out
    // to 3.5 and back to (3, 2).
    const double halfAngle = std::asin(halfWidth / radius), middle = length - radius * std::cos(halfAngle);
    for (int i = 0; i <= steps; ++i) {
        const double angle = halfAngle * (2.0 * i / steps - 1.0);
        plate.outline.push_back({middle + radius * std::cos(angle), halfWidth + radius * std::sin(angle)});
    }
    plate.outline.push_back({0, 2.0 * halfWidth});
    return plate;
}

PlaneFrame TurnedFrame(const PlaneFrame& frame, double angle)
{
    PlaneFrame turned = frame;
    // Both lines read the old axes from `frame`; using `turned.u` in the second would skew the
    // result.
    turned.u = std::cos(angle) * frame.u + std::sin(angle) * frame.v;
    turned.v = std::cos(angle) * frame.v - std::sin(angle) * frame.u;
    return turned;
}

std::vector<RyGePoint3d> ScanOfPlate(const Plate& plate, const PlaneFrame& frame, double spacing,
                                     unsigned seed)
{
    // A square around the plate is scanned in rows that don't follow the plate's sides.
    constexpr double noise = 0.002, angleOfRows = 1.0, reach = 2.6;
    PlaneFrame rows = TurnedFrame(frame, angleOfRows);
    rows.origin = frame.lift(RyGePoint2d{2.0, 1.5});
    Scene scene(spacing, noise, seed);
    // Half the diagonal of a 4 x 3 plate is 2.5, so a reach of 2.6 covers it however the rows are
    // turned.
    scene.addRectangle(rows.lift(RyGePoint2d{-reach, -reach}), 2.0 * reach * rows.u, 2.0 * reach * rows.v);
    scene.shuffle();
    std::vector<RyGePoint3d> points = scene.points();
    std::erase_if(points, [&](const RyGePoint3d& p) {
        const RyGePoint2d q = frame.project(p);
        // An empty hole contains no point, so plates without one lose nothing here.
        return !IsInside(plate.outline, q) || IsInside(plate.hole, q);
    });
    return points;
}

double AreaOfPolygon(const std::vector<RyGePoint2d>& polygon)
{
    double twice = 0.0;
    // Adds signed triangles from the first corner, so notches cancel out. Fewer than three corners
    // give 0.
    for (std::size_t i = 2; i < polygon.size(); ++i)
        twice += TurnAt(polygon[0], polygon[i - 1], polygon[i]);
    return std::abs(twice) / 2.0;
}

bool CrossesItself(const std::vector<RyGePoint2d>& polygon)
{
    const auto corner = [&](std::size_t i) { return polygon[i % polygon.size()]; };
    const auto areApart = [&](std::size_t i, std::size_t j) {
        return TurnAt(corner(i), corner(i + 1), corner(j)) *
                   TurnAt(corner(i), corner(i + 1), corner(j + 1)) >=
               0.0;
    };
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        for (std::size_t j = 0; j < i; ++j) {
            // Edges cross only if each has its ends on different sides of the other. A product of
            // 0 counts as apart, so neighbours that share a corner don't cross.
            if (!areApart(i, j) && !areApart(j, i)) return true;
        }
    }
    return false;
}

double DistanceOfCorners(const std::vector<RyGePoint2d>& corners, const std::vector<RyGePoint2d>& polygon)
{
    // Looks one way only: corners of `polygon` that `corners` lacks go unnoticed. No `corners`
    // give 0, an empty polygon infinity.
    double farthest = 0.0;
    for (const RyGePoint2d& corner : corners) {
        double nearest = INFINITY;
        for (const RyGePoint2d& p : polygon)
            nearest = std::min(nearest, p.distanceTo(corner));
        farthest = std::max(farthest, nearest);
    }
    return farthest;
}
