/*
 * Outlines the points of a plane by working in two dimensions: the points are projected into a
 * frame on the plane, a polygon is found there, and its corners are lifted back. The convex hull
 * is built here from sorted points and then freed of nearly straight corners, while the concave
 * one comes from `TraceBoundaryPolygon`. Both use the same frame, so that their sense of rotation
 * refers to the same normal.
 */
#include "norvane/Algorithm/plane/BoundaryPolygons.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/plane/BoundaryTrace.h"
#include "norvane/core/numeric/Diagonal.h"
#include "norvane/core/numeric/PlaneFrame.h"

namespace Norvane::Ko::detail {

namespace {

/// Coordinates in which counterclockwise means about the normal.
PlaneFrame FrameOfPolygons(const RyGePoint3d& centre, const RyGeVector3d& normal)
{
    PlaneFrame frame;
    frame.origin = centre;
    frame.w = normal;
    frame.u = normal.perpendicularVector();
    // For w = (0, 0, 1) and u = (1, 0, 0) this is (0, 1, 0), so u turns counterclockwise into v. A
    // normal that isn't of unit length would make v longer or shorter than u.
    frame.v = normal.crossProduct(frame.u);
    return frame;
}

/// Twice the area of the triangle, positive when it runs counterclockwise.
double TurnAt(const RyGePoint2d& a, const RyGePoint2d& b, const RyGePoint2d& c)
{
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

/// Drops the corners that enclose next to no area with their neighbours.
void DropStraightCorners(std::vector<RyGePoint2d>& polygon)
{
    // The limit is an area and so grows with the square of the size: a diagonal of 10 gives 1e-5.
    const double diagonal = DiagonalAround(polygon), smallestTurn = 1e-7 * diagonal * diagonal;
    const auto isStraight = [&](const RyGePoint2d& a, const RyGePoint2d& b, const RyGePoint2d& c) {
        // The dot product asks for an angle of at least 90 degrees at b, so the tip of a thin
        // spike stays.
        return std::abs(TurnAt(a, b, c)) < smallestTurn && (a - b).dotProduct(c - b) <= 0.0;
    };
    std::vector<RyGePoint2d> corners;
    for (const RyGePoint2d& p : polygon) {
        // Without p's predecessor, the corner before it may have become straight, too.
        while (corners.size() > 1 && isStraight(corners.end()[-2], corners.back(), p))
            corners.pop_back();
        corners.push_back(p);
    }
    // The loop above doesn't see the corners where the polygon closes, so its end and its
    // beginning are tested here.
    while (corners.size() > 2 && isStraight(corners.end()[-2], corners.back(), corners.front()))
        corners.pop_back();
    while (corners.size() > 2 && isStraight(corners.back(), corners[0], corners[1]))
        corners.erase(corners.begin());
    polygon = std::move(corners);
}

}  // namespace

std::vector<RyGePoint2d> ConvexHull(std::vector<RyGePoint2d> points)
{
    std::ranges::sort(points, {}, [](const RyGePoint2d& p) { return std::pair(p.x, p.y); });
    const auto repeated = std::ranges::unique(points);
    points.erase(repeated.begin(), repeated.end());

    std::vector<RyGePoint2d> hull;
    const auto addSide = [&](auto begin, auto end) {
        const std::size_t sideBegin = hull.size();
        for (auto p = begin; p != end; ++p) {
            while (hull.size() > sideBegin && hull.size() > 1 &&
                   TurnAt(hull.end()[-2], hull.back(), *p) <= 0.0)
                hull.pop_back();
            hull.push_back(*p);
        }
    };
    // From the last point back to the first, then forward again. The second side can't pop the
    // first point, which ends the first side, as `sideBegin` lies behind it.
    addSide(points.rbegin(), points.rend());
    addSide(points.begin() + 1, points.end());
    // The last point was added by both sides. A unit square gives (1,1), (0,1), (0,0), (1,0),
    // (1,1), of which the first goes.
    if (hull.size() > 1) hull.erase(hull.begin());
    DropStraightCorners(hull);
    return hull;
}

std::vector<RyGePoint3d> ConcaveHullBoundary(const std::vector<RyGePoint3d>& points,
                                             const RyGeVector3d& normal, const RyGePoint3d& centre)
{
    constexpr std::size_t fewestPoints = 4, neighbours = 40;
    if (points.size() < fewestPoints) return {};
    const PlaneFrame frame = FrameOfPolygons(centre, normal);
    std::vector<RyGePoint2d> polygon;
    TraceBoundaryPolygon(frame.project(points), neighbours, polygon);
    return frame.lift(polygon);
}

std::vector<RyGePoint3d> ConvexHullBoundary(const std::vector<RyGePoint3d>& points,
                                            const RyGeVector3d& normal, const RyGePoint3d& centre)
{
    // `ConvexHull` starts its second side behind the first point, so there must be one.
    if (points.empty()) return {};
    const PlaneFrame frame = FrameOfPolygons(centre, normal);
    return frame.lift(ConvexHull(frame.project(points)));
}

}  // namespace Norvane::Ko::detail
