/*
 * Measures, searches and cuts a chain of straight segments whose parameter is the distance
 * travelled from the first vertex. A change of single vertices ends in `updateParamsFrom`, which
 * brings the knots, the interval and the followers up to date; the queries rely on one knot for
 * each vertex. Length and closest point go through the segments with `forEachSpan`, which hands
 * over the part of each that lies in the wanted range. Splitting, projecting and breaking into
 * segments start from `pointsWithin` and build new curves, so this one stays as it is.
 */
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/lines/RyGeImpLinearEnt3d.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

using namespace Norvane::Ko::detail;

RyGeImpPolyline3d::RyGeImpPolyline3d(std::span<const RyGePoint3d> vertices) : RyGeImpPolyline3d()
{
    points_.setPhysicalLength(static_cast<int>(vertices.size()));
    for (const RyGePoint3d& vertex : vertices)
        points_.append(vertex);
    updateParams();
}

RyGeImpPolyline3d& RyGeImpPolyline3d::operator=(const RyGeImpPolyline3d& other)
{
    RyGeImpSplineEnt3d::operator=(other);
    NotifyModified(*this);
    return *this;
}

void RyGeImpPolyline3d::updateParamsFrom(int first)
{
    const int oldCount = knots_.length();
    // Has to be decided while the old knots are still there.
    const bool coversAll =
        oldCount == 0 || (interval_.lower <= knots_[0] && interval_.upper >= knots_[oldCount - 1]);
    // Knots before `first` depend only on vertices that haven't moved. With vertices (0, 0, 0),
    // (3, 0, 0) and (3, 4, 0) the knots are 0, 3, 7; moving the last vertex to (3, 1, 0) keeps 0
    // and 3 and makes the last knot 4.
    knots_.removeFrom(first);
    for (int i = knots_.length(); i < controlPointCount(); ++i)
        knots_.insertAt(i, i == 0 ? 0.0 : knots_[i - 1] + points_[i].distanceTo(points_[i - 1]));

    const RyGeInterval range = knotRange();
    // If the polyline now ends at 4 instead of 7, the interval [0, 7] becomes [0, 4], [1, 6]
    // becomes [1, 4], and [5, 6] shrinks to [4, 4].
    interval_ = coversAll ? range
                          : RyGeInterval(std::min(interval_.lower, range.upper),
                                         std::min(interval_.upper, range.upper));
    NotifyModified(*this);
}

void RyGeImpPolyline3d::setControlPointAt(int i, const RyGePoint3d& point)
{
    points_[i] = point;
    updateParamsFrom(i);
}

void RyGeImpPolyline3d::insertPointAt(int i, const RyGePoint3d& point)
{
    points_.insertAt(i, point);
    updateParamsFrom(i);
}

void RyGeImpPolyline3d::removePointAt(int i)
{
    points_.removeAt(i);
    updateParamsFrom(i);
}

void RyGeImpPolyline3d::removeCoincidentPoints(const RyGeTol& tol)
{
    if (controlPointCount() < 2) return;
    const RyGePoint3d last = points_[controlPointCount() - 1];
    int kept = 1;
    for (int i = 1; i < controlPointCount(); ++i) {
        // Compares with the last vertex kept, not with the one just dropped, so a row of closely
        // spaced vertices doesn't vanish as a whole. At 0, 0.6 and 1.2 with a tolerance of 1, only
        // 0.6 goes.
        if (!points_[i].isEqualTo(points_[kept - 1], tol)) points_[kept++] = points_[i];
    }
    // If the last vertex was dropped, it takes the place of the one that it coincided with, so the
    // end doesn't move. When all coincide, the last is the one that remains.
    points_[kept - 1] = last;
    points_.setLogicalLength(kept);
    updateParams();
}

namespace {

/// Exactly `a` at 0 and `b` at 1.
RyGePoint3d PointBetween(const RyGePoint3d& a, const RyGePoint3d& b, double fraction)
{
    // Starting from `a` alone could miss `b` by rounding: for coordinates 1 and 1e-17, b - a
    // rounds to -1 and the sum would be 0.
    return fraction < 0.5 ? a + fraction * (b - a) : b - (1.0 - fraction) * (b - a);
}

}  // namespace

void RyGeImpPolyline3d::evaluate(int, RyGeCurveEvalRecord& record) const
{
    record.point = isEmpty() ? RyGeOrigin3d : points_[0];
    record.derivatives = {};
    record.known = 4;
    // Without a range there is no segment to divide by: the first vertex, or the origin for an
    // empty polyline, stands with zero derivatives.
    if (const RyGeInterval range = knotRange(); range.lower < range.upper) {
        const int i = spanAt(record.parameter);
        const double length = knots_[i + 1] - knots_[i];
        record.point = PointBetween(points_[i], points_[i + 1], (record.parameter - knots_[i]) / length);
        record.derivatives[0] = 1.0 / length * (points_[i + 1] - points_[i]);
    }
    record.applyTransform();
}

namespace {

constexpr auto wholeVector = [](const RyGeVector3d& v) { return v; };

}  // namespace

/// `measured`(v) is the part of a vector that counts as distance.
template <class Measured>
CurvePoint RyGeImpPolyline3d::closestPointWithin(const RyGeInterval& part, const RyGePoint3d& point,
                                                 const Measured& measured) const
{
    // The start of the part is the answer until a segment offers something closer.
    CurvePoint closest = {part.lower, evalPoint(part.lower)};
    double least = measured(closest.point - point).lengthSquared();
    forEachSpan(part.lower, part.upper, [&](int i, double from, double to) {
        const RyGeVector3d segment = measured(points_[i + 1] - points_[i]);
        const double length = knots_[i + 1] - knots_[i];
        // The foot of the perpendicular as a fraction of the segment, not yet limited to it. For a
        // segment from (0, 0, 0) to (10, 0, 0) with knots 0 and 10, the point (3, 4, 0) gives 30 /
        // 100 = 0.3 and so parameter 3.
        const double foot = (point - points_[i]).dotProduct(segment) / segment.lengthSquared();
        // The order of the arguments matters. A segment whose measured length is zero makes `foot`
        // NaN; both comparisons then fail, and the result is `from`.
        const double param = std::max(from, std::min(knots_[i] + foot * length, to));
        const RyGePoint3d candidate = PointBetween(points_[i], points_[i + 1], (param - knots_[i]) / length);
        const double distance = measured(candidate - point).lengthSquared();
        if (!(distance < least)) return;
        least = distance;
        closest = {param, candidate};
    });
    return closest;
}

CurvePoint RyGeImpPolyline3d::getClosestPointToPoint(const RyGePoint3d& point, const RyGeTol&) const
{
    return closestPointWithin(interval_, point, wholeVector);
}

CurvePoint RyGeImpPolyline3d::getProjectedClosestPointToPoint(const RyGePoint3d& point,
                                                              const RyGeVector3d& direction,
                                                              const RyGeTol& tol) const
{
    if (direction.isEqualTo(RyGeZeroVector3d)) return getClosestPointToPoint(point, tol);
    const RyGeVector3d sight = direction.normalized();
    // Leaves out the part along the line of sight, so distances count as seen in that direction.
    // The point returned still lies on the polyline itself.
    return closestPointWithin(interval_, point,
                              [&](const RyGeVector3d& v) { return v - v.dotProduct(sight) * sight; });
}

double RyGeImpPolyline3d::paramOf(const RyGePoint3d& point, const RyGeTol&) const
{
    return closestPointWithin(knotRange(), point, wholeVector).parameter;
}

double RyGeImpPolyline3d::length(double fromParam, double toParam, double tol) const
{
    if (toParam < fromParam) return -length(toParam, fromParam, tol);
    double sum = 0.0;
    forEachSpan(fromParam, toParam, [&](int i, double from, double to) {
        // Takes the share of the knot span times the real distance, so the result holds even when
        // knots and distances differ. With knots 0 and 2 and vertices 6 apart, 0.5 to 1.5 gives 1
        // / 2 * 6 = 3.
        sum += (to - from) / (knots_[i + 1] - knots_[i]) * points_[i].distanceTo(points_[i + 1]);
    });
    return sum;
}

RyGeImpBoundBlock3d RyGeImpPolyline3d::boundBlockOverInterval(const RyGeInterval& interval,
                                                              bool oriented) const
{
    const RyGeInterval range = knotRange();
    const double from = interval.boundedBelow ? std::max(interval.lower, range.lower) : range.lower;
    const double to = interval.boundedAbove ? std::min(interval.upper, range.upper) : range.upper;
    return BoundBlockAround(pointsWithin(from, to), oriented);
}

RyArray<RyGePoint3d> RyGeImpPolyline3d::pointsWithin(double from, double to) const
{
    RyArray<RyGePoint3d> points;
    points.append(evalPoint(from));
    // For knots 0, 3, 7 and the part from 1 to 5, the points are those at 1, 3 and 5.
    forEachSpan(from, to, [&](int, double, double end) { points.append(evalPoint(end)); });
    return points;
}

CurvePieces RyGeImpPolyline3d::splitAtParam(double param) const
{
    const double tolerance = knots_.tolerance();
    // No pieces at or near an end, where one would have no length; a NaN parameter fails the test
    // too.
    if (!(param - interval_.lower > tolerance && interval_.upper - param > tolerance)) return {};
    const auto piece = [this](double from, double to) {
        const RyArray<RyGePoint3d> points = pointsWithin(from, to);
        auto result = std::make_unique<RyGeImpPolyline3d>(std::span(points.begin(), points.end()));
        result->setTypeCode(typeCode());
        return result;
    };
    return {piece(interval_.lower, param), piece(param, interval_.upper)};
}

std::unique_ptr<RyGeImpEntity3d> RyGeImpPolyline3d::projectOnPlane(const RyGeImpPlanarEnt& plane,
                                                                   const RyGeVector3d& direction,
                                                                   const RyGeTol& tol) const
{
    if (isEmpty() || direction.isPerpendicularWithin(PlaneNormal(plane))) return nullptr;
    const RyGeMatrix3d projection = RyGeMatrix3d::makeParallelProjection(plane, direction);
    RyArray<RyGePoint3d> vertices = pointsWithin(interval_.lower, interval_.upper);
    for (RyGePoint3d& vertex : vertices)
        vertex.setToProduct(projection, vertex);
    auto polyline = std::make_unique<RyGeImpPolyline3d>(std::span(vertices.begin(), vertices.end()));
    // Segments along the direction shrink to a point. Projected along z onto the xy plane, (0, 0,
    // 0), (0, 0, 5), (3, 0, 5) keeps two vertices; if just one is left, the result is a position.
    polyline->removeCoincidentPoints(tol);
    if (polyline->controlPointCount() > 1) return polyline;
    return std::make_unique<RyGeImpPosition3d>(vertices[0]);
}

std::vector<std::unique_ptr<RyGeImpCurve3d>> RyGeImpPolyline3d::getComponentCurves() const
{
    const RyArray<RyGePoint3d> points = pointsWithin(interval_.lower, interval_.upper);
    std::vector<std::unique_ptr<RyGeImpCurve3d>> segments;
    // The first and last segment may be only parts, cut by the interval; a single point yields no
    // segments.
    for (int i = 1; i < points.logicalLength(); ++i) {
        segments.push_back(
            std::make_unique<RyGeImpLinearEnt3d>(points[i - 1], points[i] - points[i - 1], true, true));
        if (is2d()) segments.back()->setTypeCode(-EntityKind::segment2d);
    }
    return segments;
}
