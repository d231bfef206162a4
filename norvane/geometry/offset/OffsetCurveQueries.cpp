/*
 * Answers queries on an offset curve by going back to the curve it is offset from. A query that
 * needs the base resolves the offset anew into base, distance, normal, transform and sense, asks
 * the base or a copy cut to the same interval, and maps points and parameters back. Where one
 * search over the whole interval would see too little, the interval is cut into stretches at those
 * of the base and, for some queries, also at cusps. The general algorithms of RyGeImpCurve3d then
 * run on single stretches, through qualified calls that don't lead back into the overrides here.
 * Closest-point searches take the stretches by a lower bound of their distance, length and
 * sampling in the order of the parameters.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/offset/OffsetCusps.h"
#include "norvane/geometry/offset/OffsetResult.h"
#include "norvane/geometry/offset/RyGeImpOffsetCurve3d.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

using namespace Norvane::Ko::detail;

// A copy of the base, cut to the interval that corresponds to this one. It lies in the space of
// the base, without the transform and with the base's own sense, so callers have to map what they
// get from it. Null without a base; the callers that dereference the result directly test for that
// first.
std::unique_ptr<RyGeImpCurve3d> RyGeImpOffsetCurve3d::partOfBase() const
{
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    if (offset.base == nullptr) return nullptr;
    auto part = CopyOf<RyGeImpCurve3d>(*offset.base);
    const RyGeInterval interval = offset.baseIntervalOf(interval_);
    if (!RyGeIntervalEquals(part->getInterval(), interval)) part->setInterval(interval);
    return part;
}

// Visits the stretches between neighbouring ends, the most promising first, until no other can be
// nearer. The visitor has to return the least distance found so far, as that is what ends the
// search. With lower bounds 1, 4 and 9 and a first visit that returns 3, the other two are
// skipped.
template <class DistanceTo, class Visit>
void RyGeImpOffsetCurve3d::visitNearestStretches(const std::vector<double>& ends,
                                                 const DistanceTo& distanceTo, const Visit& visit) const
{
    struct Stretch {
        double from, to, leastDistance;
    };
    // Five places tell how far a stretch of the base reaches, and the offset can't be much farther away.
    constexpr double safety = 1.5;
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    // A sample on the offset lies up to the distance away from the base, and another point of the
    // offset lies as far from it again, hence twice. The scale turns this into lengths after the
    // transform, in which the samples are measured.
    const double margin = 2.0 * std::abs(offset.distance) * offset.transform.scale();
    std::vector<Stretch> stretches;
    for (std::size_t i = 1; i < ends.size(); ++i) {
        const RyGePoint3d middle = evalPoint(std::midpoint(ends[i - 1], ends[i]));
        double reach = 0.0;
        // The middle itself is the fifth place and needs no test, since its distance from itself
        // is zero.
        for (const double part : {0.0, 0.25, 0.75, 1.0})
            reach = std::max(reach, evalPoint(std::lerp(ends[i - 1], ends[i], part)).distanceTo(middle));
        // With the middle 10 away, a reach of 2 and a margin of 1 the bound is 10 - 3 - 1 = 6. It
        // may turn out negative for a stretch close by, which only puts that one early in the
        // order.
        stretches.push_back({ends[i - 1], ends[i], distanceTo(middle) - safety * reach - margin});
    }
    std::ranges::sort(stretches, {}, &Stretch::leastDistance);

    // One copy serves for the stretches in turn. Only its interval changes, so parameters found on
    // it hold for the whole curve as they are.
    RyGeImpOffsetCurve3d piece = *this;
    double distance = HUGE_VAL;
    for (const Stretch& stretch : stretches) {
        // The bounds ascend from here on, so the remaining stretches can't do better either.
        if (stretch.leastDistance >= distance) break;
        piece.setInterval({stretch.from, stretch.to});
        distance = visit(piece);
    }
}

// Cuts only at the stretches of the base and so saves the search for cusps.
CurvePoint RyGeImpOffsetCurve3d::getClosestPointToPoint(const RyGePoint3d& point, const RyGeTol& tol) const
{
    const std::vector<double> ends = getStretchesOfBase();
    if (ends.size() <= 2) return RyGeImpCurve3d::getClosestPointToPoint(point, tol);
    // The start of the curve is the first candidate, so there is a valid answer even if no stretch
    // improves on it. On a tie the earlier candidate stays.
    CurvePoint closest = {interval_.lower, evalPoint(interval_.lower)};
    visitNearestStretches(
        ends, [&point](const RyGePoint3d& p) { return p.distanceTo(point); },
        [&](const RyGeImpOffsetCurve3d& piece) {
            const CurvePoint candidate = piece.RyGeImpCurve3d::getClosestPointToPoint(point, tol);
            if (candidate.point.distanceTo(point) < closest.point.distanceTo(point)) closest = candidate;
            return closest.point.distanceTo(point);
        });
    return closest;
}

// The nearest pair between this curve and another one, found stretch by stretch. `closestTo` has
// to return its pairs with the point on the piece first, as the pair that starts the comparison is
// laid out this way too.
template <class ClosestTo>
CurvePointPair RyGeImpOffsetCurve3d::closestOfStretches(const RyGeImpCurve3d& other,
                                                        const ClosestTo& closestTo, const RyGeTol& tol) const
{
    const std::vector<double> ends = getStretches();
    if (ends.size() <= 2) return closestTo(*this);
    const RyGePoint3d start = evalPoint(interval_.lower);
    CurvePointPair closest = {{interval_.lower, start}, other.getClosestPointToPoint(start, tol)};
    visitNearestStretches(
        ends, [&](const RyGePoint3d& p) { return other.distanceToPoint(p, tol); },
        [&](const RyGeImpOffsetCurve3d& piece) {
            const CurvePointPair pair = closestTo(piece);
            if (pair.distance() < closest.distance()) closest = pair;
            return closest.distance();
        });
    return closest;
}

CurvePointPair RyGeImpOffsetCurve3d::getClosestPointsToCurve(const RyGeImpCurve3d& other,
                                                             const RyGeTol& tol) const
{
    // The search that serves all curves sees enough of a single stretch. A piece is one, even if rounding
    // makes out another cusp in it.
    const bool isOtherSingle = other.getStretches().size() <= 2;
    if (!isOtherSingle && IsAnsweredBy(other, *this))
        return RyGeImpCurve3d::getClosestPointsToCurve(other, tol);
    // Here it is enough to cut this curve. If both are offsets with several stretches, both have
    // to be cut, which happens further down.
    if (isOtherSingle || !other.isKindOf(EntityKind::offsetCurve, false)) {
        return closestOfStretches(
            other,
            [&](const RyGeImpOffsetCurve3d& piece) {
                // Asked itself, a spline would send a piece with such a cusp back.
                if (other.isKindOf(EntityKind::nurbCurve, false))
                    return other.RyGeImpCurve3d::getClosestPointsToCurve(piece, tol).swapped();
                return piece.RyGeImpCurve3d::getClosestPointsToCurve(other, tol);
            },
            tol);
    }
    // The cast relies on the branch above, which has returned for any other kind of curve.
    const auto& offset = static_cast<const RyGeImpOffsetCurve3d&>(other);
    return closestOfStretches(
        offset,
        [&](const RyGeImpOffsetCurve3d& piece) {
            // The inner search runs over the stretches of the other offset, with a piece of this
            // one held fixed. Its pairs have the other curve first, so they are swapped once, on
            // the way out to the outer search.
            const auto closestToPiece = [&](const RyGeImpOffsetCurve3d& otherPiece) {
                return otherPiece.RyGeImpCurve3d::getClosestPointsToCurve(piece, tol);
            };
            return offset.closestOfStretches(piece, closestToPiece, tol).swapped();
        },
        tol);
}

double RyGeImpOffsetCurve3d::paramOf(const RyGePoint3d& point, const RyGeTol& tol) const
{
    // The way from a line to its offset is perpendicular to both.
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    // The foot of the point on the base line has the parameter sought, once it is mapped to the
    // offset. This needs an identity transform, because the point is given in the space of the
    // offset and goes to the base unchanged.
    if (offset.base != nullptr && offset.base->isKindOf(EntityKind::linearEntity, false) &&
        offset.transform == RyGeMatrix3d())
        return offset.paramOf(offset.base->paramOf(point, tol));
    return RyGeImpCurve3d::paramOf(point, tol);
}

bool RyGeImpOffsetCurve3d::isClosed(const RyGeTol& tol) const
{
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    if (offset.base == nullptr) return false;
    // This compares the ends of the offset itself. What follows is a second chance for an offset
    // whose ends lie apart merely because of a large distance: at 1000, directions that differ by
    // 1e-6 put them 1e-3 apart, although the base closes smoothly.
    if (RyGeImpCurve3d::isClosed(tol)) return true;
    if (!interval_.isBounded()) return false;
    // The distance multiplies what the directions of the base differ by.
    RyGeVector3d atStart, atEnd;
    const RyGeInterval interval = offset.baseIntervalOf(interval_);
    const RyGePoint3d start = offset.base->evalPointAndDerivs(interval.lower, {&atStart, 1});
    const RyGePoint3d end = offset.base->evalPointAndDerivs(interval.upper, {&atEnd, 1});
    return start.isEqualTo(end, TolNear(start, end, tol)) && atStart.isEqualTo(atEnd, tol);
}

// As a carrier the offset is periodic if its base is. Otherwise it also has to cover the whole
// interval of the base, since a part of a periodic curve doesn't close.
bool RyGeImpOffsetCurve3d::isPeriodic(double& period, bool asCarrier) const
{
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    return offset.base != nullptr && offset.base->isPeriodic(period, asCarrier) &&
           (asCarrier || RyGeIntervalEquals(offset.base->getInterval(), offset.baseIntervalOf(interval_)));
}

bool RyGeImpOffsetCurve3d::isPlanar(RyGeImpPlanarEnt& plane, const RyGeTol& tol) const
{
    RyGeImpLinearEnt3d line;
    // An offset along a straight line lies in a plane whatever its normal, so the comparison of
    // normals below must not get to decide about it.
    if (isLinear(line, tol)) return line.isPlanar(plane, tol);
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    if (offset.base == nullptr || !offset.base->isPlanar(plane, tol)) return false;
    // The sine of the angle between the two normals. The offset leaves the plane of the base by up
    // to this times the distance: 100 times 0.001 makes 0.1.
    const double tilt = PlaneNormal(plane).crossProduct(offset.normal).length();
    const bool isInPlane =
        std::abs(offset.distance) * tilt <= TolNear(plane.origin(), plane.origin(), tol).pointTol;
    // Only now, because the normal and the distance compared above belong to the space of the
    // base. The plane is changed even if the answer is false.
    plane.transformBy(offset.transform);
    return isInPlane;
}

bool RyGeImpOffsetCurve3d::isLinear(RyGeImpLinearEnt3d& line, const RyGeTol& tol) const
{
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    if (offset.base == nullptr || !offset.base->isLinear(line, tol)) return false;
    // The base supplies only the direction, and one point of the offset fixes the line. It is
    // taken at an end that exists, so that a ray open below is evaluated at its upper end.
    const double anywhere = interval_.boundedBelow ? interval_.lower : interval_.upper;
    line.set(evalPoint(anywhere), offset.transform * line.direction(), false, false);
    return true;
}

std::unique_ptr<RyGeImpEntity3d> RyGeImpOffsetCurve3d::getDegenerateEntity(const RyGeTol& tol) const
{
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    if (offset.base == nullptr || !interval_.isBounded()) return nullptr;
    // Without a noticeable distance the offset degenerates just where its base does, so the base
    // decides and its entity is carried over by the transform.
    if (std::abs(offset.distance) < tol.pointTol) {
        std::unique_ptr<RyGeImpEntity3d> entity = partOfBase()->getDegenerateEntity(tol);
        if (entity) entity->transformBy(offset.transform);
        return entity;
    }

    // Around a centre of curvature nothing but the centre is left.
    const std::vector<double> ends = getStretches();
    const RyGePoint3d start = evalPoint(ends.front());
    const auto isAtStart = [&, near = TolNear(start, start, tol)](double param) {
        return evalPoint(param).isEqualTo(start, near);
    };
    for (std::size_t i = 1; i < ends.size(); ++i) {
        const double step = (ends[i] - ends[i - 1]) / 3.0;
        // The ends alone wouldn't do, as a closed offset also comes back to its start. Two places
        // inside each stretch are tested as well: for one from 0 to 3 these are 1 and 2, then the
        // end 3.
        if (!isAtStart(ends[i - 1] + step) || !isAtStart(ends[i] - step) || !isAtStart(ends[i]))
            return nullptr;
    }
    return std::make_unique<RyGeImpPosition3d>(start,
                                               is2d() ? -EntityKind::position2d : EntityKind::position);
}

namespace {

/// Calls visit(from, to) with the stretches of the curve between two parameters, in this order. Beyond the
/// ends of the curve the outermost ones go on.
template <class Visit>
void ForEachStretch(const RyGeImpOffsetCurve3d& curve, double fromParam, double toParam, const Visit& visit)
{
    // The cusps of a long curve take a while to find: those elsewhere don't matter.
    const auto [lowest, highest] = std::minmax(fromParam, toParam);
    RyGeInterval interval = curve.getInterval();
    if (interval.isBounded()) {
        interval.lower = std::max(interval.lower, lowest);
        interval.upper = std::min(interval.upper, highest);
    }
    std::vector<double> ends;
    // If both parameters lie beyond the same end of the curve, nothing is left of the interval.
    // There are no inner ends then, and the range is visited in one go.
    if (interval.lower < interval.upper) {
        RyGeImpOffsetCurve3d part = curve;
        part.setInterval(interval, false);
        ends = part.getStretches();
    }
    // Only ends strictly inside the range remain, as the two parameters themselves are added
    // separately. From 5 to 1 with inner ends 2 and 4, the visits are (5, 4), (4, 2) and (2, 1).
    std::erase_if(ends, [&](double end) { return !(end > lowest && end < highest); });
    if (toParam < fromParam) std::ranges::reverse(ends);
    ends.push_back(toParam);
    double from = fromParam;
    for (const double to : ends) {
        visit(from, to);
        from = to;
    }
}

}  // namespace

// Sums up the stretches, because the speed has a kink at a cusp, where it drops to zero. The
// tolerance applies to a single stretch, not to the sum.
double RyGeImpOffsetCurve3d::length(double fromParam, double toParam, double tol) const
{
    double sum = 0.0;
    ForEachStretch(*this, fromParam, toParam,
                   [&](double from, double to) { sum += RyGeImpCurve3d::length(from, to, tol); });
    return sum;
}

std::vector<CurveSample> RyGeImpOffsetCurve3d::sampleByChordTolerance(double fromParam, double toParam,
                                                                      double chordTol) const
{
    std::vector<CurveSample> samples;
    ForEachStretch(*this, fromParam, toParam, [&](double from, double to) {
        const std::vector<CurveSample> piece = RyGeImpCurve3d::sampleByChordTolerance(from, to, chordTol);
        // The first sample of a later stretch repeats the last one of the stretch before and is
        // left out: three stretches with 5 samples make 13. This relies on a piece having at least
        // one sample.
        samples.insert(samples.end(), piece.begin() + (samples.empty() ? 0 : 1), piece.end());
    });
    return samples;
}

CurvePieces RyGeImpOffsetCurve3d::splitAtParam(double param) const
{
    const double tolerance = interval_.tolerance;
    // A cut at an end, within the tolerance, or outside gives no pieces. The negated comparisons
    // also turn away a parameter that is not a number. An open side sets no limit.
    if ((interval_.boundedBelow && !(param - interval_.lower > tolerance)) ||
        (interval_.boundedAbove && !(interval_.upper - param > tolerance)))
        return {};
    CurvePieces pieces(CopyOf<RyGeImpCurve3d>(*this), CopyOf<RyGeImpCurve3d>(*this));
    RyGeInterval before = interval_, behind = interval_;
    before.upper = behind.lower = param;
    // The cut is a real end for both pieces, even where this curve had none on that side.
    before.boundedAbove = behind.boundedBelow = true;
    pieces.first->setInterval(before);
    pieces.second->setInterval(behind);
    return pieces;
}

std::vector<std::unique_ptr<RyGeImpCurve3d>> RyGeImpOffsetCurve3d::getComponentCurves() const
{
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    if (offset.base == nullptr) return {};
    std::vector<std::unique_ptr<RyGeImpCurve3d>> components;
    for (std::unique_ptr<RyGeImpCurve3d>& part : partOfBase()->getComponentCurves()) {
        // The offset is built in the space of the base, where its normal and distance hold, and
        // only then transformed and reversed.
        auto component = std::make_unique<RyGeImpOffsetCurve3d>(*part, offset.normal, offset.distance);
        ReleaseIfUnowned(std::move(part));  // from here on it lives for its offset
        component->transformBy(offset.transform);
        if (!offset.sameSense) component->reverseParam();
        components.push_back(std::move(component));
    }
    // Reversing the single components isn't enough: those of a, b, c have to follow as c, b, a to
    // meet end to end.
    if (!offset.sameSense) std::ranges::reverse(components);
    return components;
}

std::vector<double> RyGeImpOffsetCurve3d::getStretches() const
{
    std::vector<double> ends = getStretchesOfBase();
    for (const RyGeInterval& backward : FindOffsetCuspParams(*this)) {
        for (const double cusp : {backward.lower, backward.upper}) {
            const auto place = std::ranges::lower_bound(ends, cusp);
            // Keeps the ends ascending and free of duplicates. Ends 0 and 10 with a backward part
            // from 3 to 5 become 0, 3, 5, 10. A cusp past the last end is dropped.
            if (place != ends.end() && *place != cusp) ends.insert(place, cusp);
        }
    }
    return ends;
}

std::vector<double> RyGeImpOffsetCurve3d::getStretchesOfBase() const
{
    const ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    if (offset.base == nullptr) return {interval_.lower, interval_.upper};
    std::vector<double> ends = partOfBase()->getStretches();
    for (double& end : ends)
        end = offset.paramOf(end);
    // With the opposite sense the mapped parameters descend, while callers count on ascending
    // ones.
    if (!offset.sameSense) std::ranges::reverse(ends);
    // On the way to the base and back, an end of the interval may come to lie beside the knot that it was.
    const double rounding = 4.0 * std::numeric_limits<double>::epsilon() *
                            std::max(std::abs(interval_.lower), std::abs(interval_.upper));
    std::erase_if(ends, [&](double end) {
        return !(end - interval_.lower > rounding && interval_.upper - end > rounding);
    });
    // The exact ends replace the rounded ones that were just removed. So there are at least two
    // entries, and two mean a single stretch.
    ends.insert(ends.begin(), interval_.lower);
    ends.push_back(interval_.upper);
    return ends;
}

bool RyGeImpOffsetCurve3d::getOffsetSelfIntersections(double distance, const RyGeVector3d& normal,
                                                      IntersectionRecordList& list, const RyGeTol& tol) const
{
    list.clear();
    ResolvedOffset offset = ResolveOffsetBaseCurve(*this);
    if (offset.base == nullptr) return false;
    // Adds the further offset to the one that this curve already has, so that the base is asked
    // only once, for both together.
    offset.moveOn(distance, normal.normalized());
    IntersectionRecordList found;
    partOfBase()->getOffsetSelfIntersections(offset.distance, offset.normal, found, tol);
    for (int i = 0; i < found.recordCount(); ++i) {
        IntersectionRecord record = found.getRecord(i);
        record.point = offset.transform * record.point;
        record.paramThis = offset.paramOf(record.paramThis);
        record.paramOther = offset.paramOf(record.paramOther);
        list.append(record);
    }
    return !list.isEmpty();
}

CurveOffset RyGeImpOffsetCurve3d::makeOffsetCurve(double distance, const RyGeVector3d& normal, OffsetCorner,
                                                  const RyGeTol& tol) const
{
    auto offset = std::make_unique<RyGeImpOffsetCurve3d>(*this);
    // Changes the offset data of the copy instead of wrapping this curve in a second offset. The
    // kind of corner plays no part here.
    offset->own_.moveOn(distance, normal.normalized());
    return BuildOffsetResult(*this, std::move(offset), tol);
}

const RyGeImpCurve3d* RyGeImpOffsetCurve3d::getLinkedCurve() const
{
    return ResolveOffsetBaseCurve(*this).base;
}
