/*
 * Relates two linear entities to each other: closest points, crossings, shared stretches,
 * colinearity and merging, and also builds offset lines. Most pair functions first decide whether
 * the directions are parallel, with a tolerance widened by the rounding of the coordinates.
 * Parallel pairs go to FindCurveOverlaps and the others to CrossLinearEnts, which divides by the
 * cross product of the directions and so must not see parallel ones. Curves of other kinds are
 * handed to the other curve or to the base class.
 */
#include "norvane/geometry/lines/LinearEntityPairs.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/curves/ClosestPoints.h"
#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/planes/PlaneIntersections.h"

using namespace Norvane::Ko::detail;

CurvePointPair RyGeImpLinearEnt3d::getClosestPointsToCurve(const RyGeImpCurve3d& other,
                                                           const RyGeTol& tol) const
{
    // The other curve does the work with the roles exchanged, so its answer is swapped back.
    if (!other.isKindOf(EntityKind::linearEntity, false))
        return other.getClosestPointsToCurve(*this, tol).swapped();
    const auto& line = static_cast<const RyGeImpLinearEnt3d&>(other);
    if (isPoint(tol)) return {{0.0, origin_}, line.getClosestPointToPoint(origin_, tol)};
    if (line.isPoint(tol)) return {getClosestPointToPoint(line.origin_, tol), {0.0, line.origin_}};

    const RyGeVector3d normal = direction_.crossProduct(line.direction_);
    if (!direction_.isParallelWithin(line.direction_)) {
        // The closest points of the carriers are the answer when they lie within the bounds.
        const RyGeVector3d between = line.origin_ - origin_;
        // The normal is not zero here, because parallel directions were ruled out above. Example:
        // this line runs from the origin along (1, 0, 0), the other from (2, -3, 5) along (0, 1,
        // 0). Then normal is (0, 0, 1), onThis is 2 and onOther is 3, which gives the points (2,
        // 0, 0) and (2, 0, 5).
        const double scale = 1.0 / normal.lengthSquared();
        const double onThis = scale * between.crossProduct(line.direction_).dotProduct(normal);
        const double onOther = scale * between.crossProduct(direction_).dotProduct(normal);
        if (isOnAtParam(onThis) && line.isOnAtParam(onOther))
            return {{onThis, evalPoint(onThis)}, {onOther, line.evalPoint(onOther)}};
    }
    // Parallel lines come here too, as do those whose carriers are closest beyond a bound. When
    // the ends yield nothing, origin_ serves as the point on this line; between unbounded parallel
    // lines the distance is the same everywhere.
    const std::optional<CurvePointPair> atEnds = ClosestPointsAtCurveEnds(*this, line, tol);
    return atEnds ? *atEnds : CurvePointPair{{0.0, origin_}, line.getClosestPointToPoint(origin_, tol)};
}

bool RyGeImpLinearEnt3d::getIntersectionsWithCurve(const RyGeImpCurve3d& other, const RyGeVector3d& normal,
                                                   IntersectionRecordList& list, const RyGeTol& tol) const
{
    // The qualified call runs the general search of the base class; a virtual call would come back
    // here.
    if (!other.isKindOf(EntityKind::linearEntity, false))
        return RyGeImpCurve3d::getIntersectionsWithCurve(other, normal, list, tol);
    return FindLineIntersections(*this, static_cast<const RyGeImpLinearEnt3d&>(other),
                                 NormalOfCurves(*this, other, normal, tol), list, tol);
}

bool RyGeImpLinearEnt3d::getSelfIntersections(const RyGeInterval&, const RyGeInterval&, const RyGeVector3d&,
                                              IntersectionRecordList& list, const RyGeTol&) const
{
    // A straight line can't meet itself, but records from an earlier call must not remain in the
    // list.
    list.clear();
    return false;
}

bool RyGeImpLinearEnt3d::getOffsetSelfIntersections(double, const RyGeVector3d&, IntersectionRecordList& list,
                                                    const RyGeTol&) const
{
    list.clear();
    return false;
}

namespace Norvane::Ko::detail {

RyGeTol TolOfDirection(const RyGeImpLinearEnt3d& line, RyGeTol tol)
{
    constexpr RyGeTol roundingOnly = {.pointTol = 0.0};
    constexpr double widest = 0.1;  // a line as short as the rounding doesn't run along every other one
    const double rounding = TolNear(line.origin(), line.origin(), roundingOnly).pointTol;
    // An end that is off by the rounding turns the line by about rounding / length. With
    // coordinates of 1e6 the rounding is 1.8e-9, so a line of length 0.001 gets a vectorTol of at
    // least 1.8e-6.
    tol.vectorTol = std::max(tol.vectorTol, std::min(rounding / line.direction().length(), widest));
    return tol;
}

namespace {

bool IsInPlaneZ0(const RyGeImpLinearEnt3d& line)
{
    // The comparison is exact because the 2D classes store z as 0.0.
    return line.origin().z == 0.0 && line.direction().z == 0.0;
}

bool AreParallel(const RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b, const RyGeTol& tol)
{
    // The nested calls keep the larger of the two widened tolerances, so the less exact line
    // decides.
    return a.direction().isParallelWithin(b.direction(), TolOfDirection(a, TolOfDirection(b, tol)));
}

bool CrossLinearEnts(const RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b, RyGePoint3d& point,
                     const RyGeTol& tol)
{
    // The crossing is solved in the coordinate plane in which the lines are farthest from parallel.
    const RyGeVector3d cross = b.direction().crossProduct(a.direction());
    const double x = std::abs(cross.x), y = std::abs(cross.y), z = std::abs(cross.z);
    const auto normal = x >= y && x >= z ? &RyGeVector3d::x : y >= z ? &RyGeVector3d::y : &RyGeVector3d::z;
    // At the crossing, b.origin + t * b.direction - a.origin is parallel to a.direction, so its
    // cross product with that is zero; one component suffices to solve for t. The largest one is
    // the best divisor. Example: a is the X axis, b starts at (3, -4, 0) along (0, 2, 0): -4 / -2
    // gives t = 2 and the point (3, 0, 0).
    const double t = (a.origin() - b.origin()).crossProduct(a.direction()).*normal / cross.*normal;
    if (!b.isOnAtParam(t, tol)) return false;

    // In the plane lines always cross, whatever rounding makes of the point.
    const RyGePoint3d crossing = b.evalPoint(t);
    // One component can't tell skew lines from crossing ones, so in space isOn must confirm that a
    // really passes through the point.
    const bool isOnBoth =
        IsInPlaneZ0(a) && IsInPlaneZ0(b) ? a.isOnWithinBounds(crossing, tol) : a.isOn(crossing, tol);
    if (isOnBoth) point = crossing;
    return isOnBoth;
}

}  // namespace

bool RyGeLinearEntIntersect(const RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b, RyGePoint3d& point,
                            const RyGeTol& tol)
{
    // A point has no direction to cross with, so its origin is the only candidate and must lie on
    // both.
    if (a.isPoint() || b.isPoint()) {
        const RyGePoint3d candidate = a.isPoint() ? a.origin() : b.origin();
        if (!a.isOn(candidate, tol) || !b.isOn(candidate, tol)) return false;
        point = candidate;
        return true;
    }
    if (!AreParallel(a, b, tol)) return CrossLinearEnts(a, b, point, tol);

    IntersectionRecordList shared;
    if (!FindCurveOverlaps(a, b, shared, tol)) return false;
    if (shared.recordCount() > 0) {
        point = shared.getRecord(0).point;
    } else {
        const OverlapRecord overlap = shared.getOverlap(0);
        // The stretch may be open at its start, or at both ends when two unbounded lines coincide;
        // then any point of a will do.
        point = overlap.onThis.boundedBelow   ? overlap.start
                : overlap.onThis.boundedAbove ? overlap.end
                                              : a.origin();
    }
    return true;
}

namespace {

/// `tol` for two lines that may share a stretch: they are parallel when they stay together as far as
/// the shorter one reaches.
RyGeTol TolOfPair(const RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b, const RyGeTol& tol)
{
    const auto lengthOf = [](const RyGeImpLinearEnt3d& line) {
        const RyGeInterval interval = line.getInterval();
        return line.direction().length() * (interval.isBounded() ? interval.upper - interval.lower : 1.0);
    };
    RyGeTol near = TolNear(a.origin(), b.origin(), tol);
    // At this angle the shorter line drifts by pointTol over its length: a pointTol of 1e-6 and a
    // length of 0.01 allow 1e-4.
    near.vectorTol = std::max(near.vectorTol, near.pointTol / std::min(lengthOf(a), lengthOf(b)));
    return near;
}

}  // namespace

bool FindLineIntersections(const RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b,
                           const RyGeVector3d& normal, IntersectionRecordList& list, const RyGeTol& tol)
{
    list.clear();
    if (a.isPoint(tol) || b.isPoint(tol)) return false;
    const RyGeTol near = TolOfPair(a, b, tol);
    if (a.direction().isParallelWithin(b.direction(), near)) return FindCurveOverlaps(a, b, list, near);
    RyGePoint3d point;
    if (!CrossLinearEnts(a, b, point, near)) return false;
    using namespace IntersectionCode;
    // The codes are opposite because each line sees the other cross from the other side. For a
    // along X, b along Y and a normal along Z the product is 1, so the first code is
    // crossingPositive.
    const bool isPositive = a.direction().crossProduct(b.direction()).dotProduct(normal) > 0.0;
    list.append({point, a.paramOf(point, tol), b.paramOf(point, tol),
                 isPositive ? crossingPositive : crossingNegative,
                 isPositive ? crossingNegative : crossingPositive, near.pointTol});
    return true;
}

std::optional<RyGeImpLinearEnt3d> RyGeLinearEntOverlap(const RyGeImpLinearEnt3d& line,
                                                       const RyGeImpCurve3d& other, const RyGeTol& tol)
{
    IntersectionRecordList shared;
    FindCurveOverlaps(line, other, shared, tol);
    // Entities that merely touch give records without an overlap, so the count decides and not the
    // returned value.
    if (shared.overlapCount() == 0) return std::nullopt;
    RyGeImpLinearEnt3d piece = line;
    piece.setInterval(shared.getOverlap(0).onThis);
    return piece;
}

bool RyGeLinearEntIsColinear(const RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b, const RyGeTol& tol)
{
    // The shorter one tells less exactly where its line goes on.
    const bool isShorter = a.direction().lengthSquared() < b.direction().lengthSquared();
    // Parallel directions alone would also accept lines side by side. The carrier has no bounds,
    // so a gap between the two doesn't matter.
    return AreParallel(a, b, tol) &&
           (isShorter ? b.carrier().isOn(a.origin(), tol) : a.carrier().isOn(b.origin(), tol));
}

bool RyGeLinearEntIsOnPlane(const RyGeImpLinearEnt3d& line, const RyGeImpPlanarEnt& plane, const RyGeTol& tol)
{
    // For a line parallel to the plane one point decides, and the origin serves even if it is
    // outside the interval.
    return LineParallelToPlane(plane, line, tol) && IsInPlane(plane, line.origin(), tol);
}

bool MergeColinearSegments(RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b, const RyGeTol& tol)
{
    const auto [intervalA, start, endA] = a.getIntervalWithEnds();
    const auto [intervalB, startB, end] = b.getIntervalWithEnds();
    // The last test keeps the merged segment from shrinking to a point. Segments from 0 to 2 and
    // from 5 to 7 on one line become one from 0 to 7.
    const bool canMerge = intervalA.isBounded() && intervalB.isBounded() &&
                          RyGeLinearEntIsColinear(a, b, tol) &&
                          a.direction().dotProduct(b.direction()) > 0.0 && !start.isEqualTo(end, tol);
    if (canMerge) a.setSegment(start, end);
    return canMerge;
}

}  // namespace Norvane::Ko::detail

CurveOffset RyGeImpLinearEnt3d::makeOffsetCurve(double distance, const RyGeVector3d& normal, OffsetCorner,
                                                const RyGeTol& tol) const
{
    auto line = std::make_unique<RyGeImpLinearEnt3d>(*this);
    // A positive distance moves towards normal x direction: for normal Z and direction X that is
    // +Y. Direction and interval stay, so equal parameters correspond on both lines.
    if (std::abs(distance) > tol.pointTol)
        line->origin_ += distance * normal.crossProduct(direction_).normalized();
    LinkObjects(*line, *this, RelationRule::derivedCurve);
    return {std::move(line), {}};
}
