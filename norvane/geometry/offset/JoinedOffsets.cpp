#include <algorithm>
#include <cmath>
#include <map>

#include "norvane/geometry/arcs/RyGeImpEllipArc3d.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/intersection/IntersectionDescent.h"
#include "norvane/geometry/intersection/RyGeCurveSampleData.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/offset/NurbOffset.h"
#include "norvane/geometry/offset/OffsetLoopGraph.h"
#include "norvane/geometry/offset/OffsetOutline.h"
#include "norvane/geometry/offset/RyGeImpOffsetCurve3d.h"
#include "norvane/geometry/offset/SidesOfCurve.h"
#include "norvane/geometry/offset/SplitCorners.h"

using namespace Norvane::Ko::detail;

// How an offset loses its loops: OffsetOutline.h makes a closed outline, loops and all. `OffsetLoopGraph`
// cuts it where it meets itself and joins what is left. Here the result is checked against the original
// curve, which tells in the few cases in which the crossings alone mislead.

namespace {

using Curve = std::unique_ptr<RyGeImpCurve3d>;

/// Whether there is a way along the curve. Of components without a length, which can be points that are no
/// numbers, a composite curve keeps none.
bool HasLength(const RyGeImpCurve3d& curve)
{
    const RyGeInterval interval = curve.getInterval();
    return interval.upper > interval.lower && std::isfinite(interval.upper - interval.lower);
}

/// What is smaller than this, as a part of the distance, comes from the rounding of numbers.
constexpr double slight = 1e-6;

/// Where the outline crosses itself twice at nearly the same point, a speck of it can stay in between.
bool IsSpeck(const RyGeImpCurve3d& curve, double distance, const RyGeTol& tol)
{
    constexpr double flattest = 1e-4;  // radians between ways of which the crossing is found for sure
    constexpr double largest = 1e-3;   // of the distance
    const double length = std::clamp(tol.pointTol / flattest, slight * distance, largest * distance);
    return !(RyGeCurveLength(curve) > length);
}

/// Whether a curve comes nearer to the original one than the distance. Three places tell as a rule. Where the
/// original one crosses itself or corners are prolonged it can be anywhere: then `isThorough` is wanted.
bool ComesTooNear(const RyGeImpCurve3d& curve, const RyGeImpCurve3d& original, bool isThorough,
                  double distance, const RyGeTol& tol)
{
    const double nearest = distance - slight * distance - tol.pointTol;
    const RyGeInterval interval = curve.getInterval();
    constexpr double anywhere = 0.73823613849057;  // no place that a regular shape has in common with others
    for (const double place : {0.0, 1.0, anywhere}) {
        const RyGePoint3d point = curve.evalPoint(std::lerp(interval.lower, interval.upper, place));
        if (original.distanceToPoint(point, tol) < nearest) return true;
    }
    if (!isThorough) return false;
    IntersectionRecordList crossings;
    return curve.getIntersectionsWithCurve(original, RyGeZeroVector3d, crossings, tol) ||
           !StaysAway(curve, interval, original, nearest);
}

/// Removes the curves that belong to loops. Whether one of them was more than a speck.
bool RemoveWrongCurves(std::vector<Curve>& curves, const RyGeImpCurve3d& original, bool isThorough,
                       double distance, const RyGeTol& tol)
{
    std::erase_if(curves, [&](const Curve& curve) { return IsSpeck(*curve, distance, tol); });
    return std::erase_if(curves, [&](const Curve& curve) {
               return ComesTooNear(*curve, original, isThorough, distance, tol);
           }) > 0;
}

struct CurvesLeft {
    std::vector<Curve> curves;
    /// Whether there may be more. Where the outline runs along itself and crosses itself at the same places,
    /// or turns around nearly in one place, it can be unclear what belongs to its loops.
    bool mayLackSome;
};

/// The outline without its loops.
CurvesLeft WithoutLoops(const OffsetOutline& outline, const RyGeImpCurve3d& original, bool isThorough,
                        const RyGeTol& tol)
{
    struct KeepSamples {
        KeepSamples() { RyGeJoinedOffsetBusy = true; }
        ~KeepSamples() { RyGeJoinedOffsetBusy = false; }
    };
    const KeepSamples keepSamples;
    const double distance = std::abs(outline.distance);
    OffsetLoopGraph graph(outline, tol);
    std::vector<Curve> curves = graph.collectCurves();
    const bool hasWrongCurves = RemoveWrongCurves(curves, original, isThorough, distance, tol);
    if (!hasWrongCurves && !graph.hasOpenChain() && !curves.empty()) return {std::move(curves), false};
    if (!graph.keepSpansAwayFrom(original)) return {std::move(curves), !outline.removal};
    curves = graph.collectCurves();
    RemoveWrongCurves(curves, original, isThorough, distance, tol);
    return {std::move(curves), graph.hasOpenChain()};
}

/// Gives offset curves a base of their own, so that they neither follow the original curve nor die with it.
class BaseKeeper {
public:
    ~BaseKeeper()
    {
        for (auto& [base, copy] : copies_)
            ReleaseIfUnowned(std::move(copy));
    }

    Curve settle(Curve curve)
    {
        if (curve->isKindOf(EntityKind::offsetCurve, false))
            return settled(static_cast<const RyGeImpOffsetCurve3d&>(*curve));
        if (!curve->isKindOf(EntityKind::compositeCurve, false)) return curve;
        const auto& composite = static_cast<const RyGeImpCompositeCurve3d&>(*curve);
        auto result = std::make_unique<RyGeImpCompositeCurve3d>();
        if (composite.is2d()) result->setTypeCode(-EntityKind::compositeCurve2d);
        for (int i = 0; i < composite.componentCount(); ++i)
            result->append(settle(CopyOf<RyGeImpCurve3d>(composite.componentAt(i))));
        return result;
    }

private:
    Curve settled(const RyGeImpOffsetCurve3d& curve)
    {
        const ResolvedOffset offset = ResolveOffsetBaseCurve(curve);
        if (offset.base == nullptr) return CopyOf<RyGeImpCurve3d>(curve);
        std::unique_ptr<RyGeImpCurve3d>& base = copies_[offset.base];
        if (base == nullptr) base = CopyOf<RyGeImpCurve3d>(*offset.base);
        auto result = std::make_unique<RyGeImpOffsetCurve3d>(*base, offset.normal, offset.distance,
                                                             RyGeImpOffsetCurve3d::Nesting::keep);
        result->transformBy(offset.transform);
        result->setInterval(offset.baseIntervalOf(curve.getInterval()));
        if (!offset.sameSense) result->reverseParam();
        return result;
    }

    std::map<const RyGeImpCurve3d*, Curve> copies_;
};

constexpr double farthest = 1e100;  // where numbers still tell curves apart

/// Whether a spline has no control points that are no numbers, or so far away that their squares are none.
bool IsWithinReach(const RyGeImpCurve3d& curve)
{
    if (curve.isKindOf(EntityKind::nurbCurve, false)) {
        const auto& spline = static_cast<const RyGeImpNurbCurve3d&>(curve);
        for (int i = 0; i < spline.controlPointCount(); ++i) {
            if (!(spline.controlPointAt(i).distanceTo(RyGeOrigin3d) < farthest)) return false;
        }
    }
    return true;
}

/// A curve with the same points that has better offsets: of a spline that stands still at an end, and of an
/// arc that runs along itself behind a full turn. Null for all others.
Curve StandInFor(const RyGeImpCurve3d& curve, const RyGeTol& tol)
{
    if (curve.isKindOf(EntityKind::nurbCurve, false))
        return RepairDegenerateSplineEnds(static_cast<const RyGeImpNurbCurve3d&>(curve), tol);
    const RyGeInterval interval = curve.getInterval();
    constexpr double trifle = 1e-9;
    if (!curve.isKindOf(EntityKind::ellipticalArc, false) ||
        !(interval.upper - interval.lower > fullTurn + trifle))
        return nullptr;
    Curve turn = CopyOf<RyGeImpCurve3d>(curve);
    turn->setInterval({interval.lower, interval.lower + fullTurn});
    return turn;
}

/// `tol`, but no finer than the points of arcs are rounded. They are calculated from centres that can lie far
/// off.
RyGeTol TolOfArcs(const RyGeImpCurve3d& curve, RyGeTol tol)
{
    if (curve.isKindOf(EntityKind::ellipticalArc, false)) {
        const RyGePoint3d& centre = static_cast<const RyGeImpEllipArc3d&>(curve).centre();
        return TolNear(centre, centre, tol);
    }
    if (curve.isKindOf(EntityKind::compositeCurve, false)) {
        const auto& composite = static_cast<const RyGeImpCompositeCurve3d&>(curve);
        for (int i = 0; i < composite.componentCount(); ++i)
            tol = TolOfArcs(composite.componentAt(i), tol);
    }
    return tol;
}

/// A tolerance with which the components of a curve still meet, if they do with `tol`, but not much more.
/// What is hardly larger than the tolerance can't be told from a joint: a coarse one would cost crossings,
/// and whole contours with them.
RyGeTol TolOfJoints(const RyGeImpCurve3d& curve, const RyGeTol& tol)
{
    double widestGap = 0.0;
    const auto addJoint = [&](const RyGePoint3d& end, const RyGePoint3d& start) {
        if (end.isEqualTo(start, tol)) widestGap = std::max(widestGap, end.distanceTo(start));
    };
    const IntervalWithEnds whole = curve.getIntervalWithEnds();
    addJoint(whole.end, whole.start);
    if (curve.isKindOf(EntityKind::compositeCurve, false)) {
        const auto& composite = static_cast<const RyGeImpCompositeCurve3d&>(curve);
        for (int i = 1; i < composite.componentCount(); ++i)
            addJoint(composite.componentAt(i - 1).getIntervalWithEnds().end,
                     composite.componentAt(i).getIntervalWithEnds().start);
    }
    return {.pointTol = widestGap + RyGeDefaultTol.pointTol};
}

/// What is asked for.
struct OffsetRequest {
    double distance;
    RyGeVector3d normal;  // a unit vector
    OffsetCorner corner;
    RyGeTol tol;
};

/// The outline of a curve without its loops.
CurvesLeft JoinedOffset(const RyGeImpCurve3d& curve, bool isClosed, bool crossesItself,
                        const OffsetRequest& request)
{
    const auto& [distance, normal, corner, tol] = request;
    const auto outline = isClosed ? OutlineOfClosedCurve(curve, distance, normal, corner, tol)
                                  : OutlineOfOpenCurve(curve, distance, normal, corner, tol);
    if (!outline || !HasLength(*outline->curve)) return {{}, false};
    const bool isProlonged = corner == OffsetCorner::extension || corner == OffsetCorner::chamfer;
    CurvesLeft left = WithoutLoops(*outline, curve, crossesItself || isProlonged, tol);
    BaseKeeper bases;
    for (Curve& joined : left.curves)
        joined = bases.settle(std::move(joined));
    return left;
}

double LengthOf(const std::vector<Curve>& curves)
{
    double length = 0.0;
    for (const Curve& curve : curves)
        length += RyGeCurveLength(*curve);
    return length;
}

void AppendJoinedOffset(const RyGeImpCurve3d& curve, bool isClosed, bool crossesItself,
                        const OffsetRequest& request, std::vector<Curve>& curves)
{
    CurvesLeft left = JoinedOffset(curve, isClosed, crossesItself, request);
    if (left.mayLackSome) {
        // In plans, walls often lie exactly twice the distance apart, and corners are rounded by just the
        // distance. A trifle farther out they aren't.
        constexpr double trifle = 1e-6, noticeable = 1e-3;  // of the distance
        OffsetRequest farther = request;
        farther.distance += trifle * request.distance;
        CurvesLeft more = JoinedOffset(curve, isClosed, crossesItself, farther);
        if (LengthOf(more.curves) > LengthOf(left.curves) + noticeable * std::abs(request.distance))
            left.curves = std::move(more.curves);
    }
    std::ranges::move(left.curves, std::back_inserter(curves));
}

void AppendJoinedOffsetOfClosedCurve(const RyGeImpCurve3d& curve, const OffsetRequest& request,
                                     std::vector<Curve>& curves)
{
    IntersectionRecordList crossings;
    const bool crossesItself = curve.getOffsetSelfIntersections(0.0, request.normal, crossings, request.tol);
    std::vector<Curve> borders;
    if (crossesItself) borders = BordersOnSideOf(curve, request.distance > 0.0, request.normal, request.tol);
    if (borders.empty()) AppendJoinedOffset(curve, true, crossesItself, request, curves);
    for (const Curve& border : borders)
        AppendJoinedOffset(*border, true, false, request, curves);
    // An area that is hardly larger than the tolerance may have got its outline on the wrong side.
    if (!borders.empty()) {
        std::erase_if(curves, [&](const Curve& joined) {
            return ComesTooNear(*joined, curve, false, std::abs(request.distance), request.tol);
        });
    }
}

}  // namespace

std::vector<std::unique_ptr<RyGeImpCurve3d>> RyGeImpCurve3d::getJoinedOffsetCurves(double distance,
                                                                                   const RyGeVector3d& normal,
                                                                                   OffsetCorner corner,
                                                                                   const RyGeTol& tol) const
{
    std::vector<Curve> curves;
    const double size = std::abs(distance), normalLength = normal.length();
    if (!(size < farthest) || !(normalLength > tol.vectorTol) || !IsWithinReach(*this)) return curves;
    if (const Curve standIn = StandInFor(*this, tol))
        return standIn->getJoinedOffsetCurves(distance, normal, corner, tol);
    if (isDegenerate(tol)) return curves;
    if (!getInterval().isBounded()) {
        // A line or a ray, which makes no loops.
        CurveOffset offset = makeOffsetCurve(distance, normal, corner, tol);
        if (Curve curve = TakeCurve(offset)) curves.push_back(BaseKeeper().settle(std::move(curve)));
        return curves;
    }

    RyGePoint3d min, max;
    RyGeBoundBlockGetMinMax(boundBlock(false), min, max);
    if (!(min.distanceTo(max) < farthest)) return curves;
    const RyGeVector3d margin = {size, size, size};
    const RyGeTol near = TolOfArcs(*this, TolNear(min - margin, max + margin, tol));
    if (size <= near.pointTol) {
        curves.push_back(CopyOf<RyGeImpCurve3d>(*this));
        return curves;
    }
    if (const Curve clean = WithoutSplitCorners(*this, size, near))
        return clean->getJoinedOffsetCurves(distance, normal, corner, tol);
    const bool isClosedCurve = isClosed(near);
    const RyGeTol tolOfJoints =
        TolOfArcs(*this, TolNear(min - margin, max + margin, TolOfJoints(*this, near)));
    const SearchSeries searches;
    const OffsetRequest request = {distance, 1.0 / normalLength * normal, corner, tolOfJoints};
    if (isClosedCurve)
        AppendJoinedOffsetOfClosedCurve(*this, request, curves);
    else
        AppendJoinedOffset(*this, false, false, request, curves);
    return curves;
}
