#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "norvane/geometry/curves/CurveOffset.h"
#include "norvane/geometry/kernel/EvaluationRecords.h"
#include "norvane/geometry/kernel/RyGeImpEntity3d.h"
#include "norvane/geometry/kernel/RyGeInterval.h"

class IntersectionRecordList;
class RyGeImpBoundBlock3d;
class RyGeImpLinearEnt3d;
class RyGeImpPlanarEnt;
class RyGeImpSurface;

/// A point of a curve and its parameter.
struct CurvePoint {
    double parameter = 0.0;
    RyGePoint3d point;
};

/// The same with the first two derivatives.
struct CurveSample {
    double parameter;
    RyGePoint3d point;
    RyGeVector3d firstDerivative, secondDerivative;
};

/// A point of the curve that was asked and one of the other curve.
struct CurvePointPair {
    CurvePoint onThis, onOther;

    double distance() const { return onThis.point.distanceTo(onOther.point); }
    /// As the other curve sees it.
    CurvePointPair swapped() const { return {onOther, onThis}; }
};

/// The same without parameters, also for surfaces.
struct PointPair {
    RyGePoint3d onThis, onOther;

    double distance() const { return onThis.distanceTo(onOther); }
};

/// The interval of a curve and the points at its bounded ends.
struct IntervalWithEnds {
    RyGeInterval interval;
    RyGePoint3d start, end;
};

/// Where a point lies as to a closed curve. It is undecided on the curve itself.
enum class PointLocation { inside, outside, undecided };

class RyGeImpCurve3d;
using CurvePieces = std::pair<std::unique_ptr<RyGeImpCurve3d>, std::unique_ptr<RyGeImpCurve3d>>;

/// Base of all curves: a point in space for each parameter of an interval.
///
/// A class states its interval, evaluates itself and answers a few questions about its structure. All other
/// operations build on that; a class overrides those that it can answer directly.
///
/// Distances, closest points and point tests are about the curve within its interval. Its carrier is the same
/// curve without bounds.
class NORVANE_API RyGeImpCurve3d : public RyGeImpEntity3d {
public:
    bool isKindOf(int kind, bool signedKinds) const override;
    bool isOn(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;

    // Interval and direction.

    /// The interval; or, on the carrier, the longest one to the current end, or from the current start.
    virtual RyGeInterval getInterval(bool toEnd = false, bool fromStart = false) const = 0;
    IntervalWithEnds getIntervalWithEnds() const;
    virtual void setInterval(const RyGeInterval& interval, bool notify = true) = 0;
    /// Back to the natural interval of the curve.
    virtual void resetInterval() = 0;
    /// Lets the curve run the other way over the same points.
    virtual void reverseParam() = 0;

    // Evaluation. A curve has up to three derivatives; those beyond are zero.

    /// Fills what `record` doesn't know yet of the point and the derivatives 1 to `derivCount`, or more.
    virtual void evaluate(int derivCount, RyGeCurveEvalRecord& record) const = 0;
    virtual RyGePoint3d evalPoint(double param) const;
    /// Fills as many derivatives as `derivs` holds, the first one first.
    RyGePoint3d evalPointAndDerivs(double param, std::span<RyGeVector3d> derivs) const;
    /// The same just before or behind `param`, which tells the two sides of a corner apart.
    RyGePoint3d evalPointBelow(double param, std::span<RyGeVector3d> derivs) const;
    RyGePoint3d evalPointAbove(double param, std::span<RyGeVector3d> derivs) const;

    // Closest points: ClosestPoints.cpp.

    virtual CurvePoint getClosestPointToPoint(const RyGePoint3d& point,
                                              const RyGeTol& tol = RyGeDefaultTol) const;
    virtual CurvePointPair getClosestPointsToCurve(const RyGeImpCurve3d& other,
                                                   const RyGeTol& tol = RyGeDefaultTol) const;

    RyGePoint3d closestPointToPoint(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const
    {
        return getClosestPointToPoint(point, tol).point;
    }
    double distanceToPoint(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const
    {
        return closestPointToPoint(point, tol).distanceTo(point);
    }
    double distanceToCurve(const RyGeImpCurve3d& other, const RyGeTol& tol = RyGeDefaultTol) const
    {
        return getClosestPointsToCurve(other, tol).distance();
    }
    double distanceToSurface(const RyGeImpSurface& surface, const RyGeTol& tol = RyGeDefaultTol) const;

    // The same as seen along a direction, in which distances don't count; without a direction they do:
    // CurveProjections.cpp.

    virtual CurvePoint getProjectedClosestPointToPoint(const RyGePoint3d& point,
                                                       const RyGeVector3d& direction,
                                                       const RyGeTol& tol = RyGeDefaultTol) const;
    CurvePointPair getProjectedClosestPointsToCurve(const RyGeImpCurve3d& other,
                                                    const RyGeVector3d& direction,
                                                    const RyGeTol& tol = RyGeDefaultTol) const;

    /// What the curve looks like in `plane` when it is moved there along `direction`: a curve, or a point
    /// when nothing else is left of it. Null when the direction never leads to the plane.
    virtual std::unique_ptr<RyGeImpEntity3d> projectOnPlane(const RyGeImpPlanarEnt& plane,
                                                            const RyGeVector3d& direction,
                                                            const RyGeTol& tol = RyGeDefaultTol) const;

    /// The point that lands on `projected`, a point of `plane`, when the curve is projected along
    /// `direction`.
    virtual std::optional<CurvePoint> pointFromProjection(const RyGePoint3d& projected,
                                                          const RyGeImpPlanarEnt& plane,
                                                          const RyGeVector3d& direction,
                                                          const RyGeTol& tol = RyGeDefaultTol) const;

    /// A parameter at which the way to `point` is perpendicular to the curve, or has no length: the one
    /// nearest to `param`, which receives it. False when there is none.
    virtual bool getPerpendicularFoot(const RyGePoint3d& point, double& param,
                                      const RyGeTol& tol = RyGeDefaultTol) const;

    // Tests of points and parameters.

    /// Whether the interval holds `param`, or the curve's start or end point lies there.
    virtual bool isOnAtParam(double param, const RyGeTol& tol = RyGeDefaultTol) const;
    /// `param` receives the parameter of the closest point in any case.
    virtual bool isOnWithParam(const RyGePoint3d& point, double& param,
                               const RyGeTol& tol = RyGeDefaultTol) const;
    /// Whether a point of the carrier lies within the interval.
    virtual bool isOnWithinBounds(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const;
    virtual double paramOf(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const;

    /// Whether the curve, seen along the Z axis, runs around a point, and in which direction. When it runs
    /// around it several times, only an odd number counts as inside. `counterClockwise` is set only inside.
    PointLocation classifyPoint2d(const RyGePoint2d& point, bool& counterClockwise,
                                  const RyGeTol& tol = RyGeDefaultTol) const;
    /// Looks from a point near the middle of the curve towards +x, also along the Z axis. 0 when the curve
    /// runs downwards there and the ray crosses the rest of it an even number of times, otherwise 1.
    int rayParityFromCurvePoint() const;

    // Shape: CurveMeasures.cpp and CurveSamples.cpp.

    virtual bool isClosed(const RyGeTol& tol = RyGeDefaultTol) const;
    /// Asked `asCarrier`, an arc is periodic even when it is no full turn.
    virtual bool isPeriodic(double& period, bool asCarrier) const = 0;
    /// Sets `plane` to one that holds the curve.
    virtual bool isPlanar(RyGeImpPlanarEnt& plane, const RyGeTol& tol = RyGeDefaultTol) const = 0;
    /// Sets `line` to the unbounded line that holds the curve.
    virtual bool isLinear(RyGeImpLinearEnt3d& line, const RyGeTol& tol = RyGeDefaultTol) const = 0;
    /// What the curve has shrunk to, a point or another curve; null for a proper curve.
    virtual std::unique_ptr<RyGeImpEntity3d> getDegenerateEntity(
        const RyGeTol& tol = RyGeDefaultTol) const = 0;
    bool isDegenerate(const RyGeTol& tol = RyGeDefaultTol) const
    {
        return getDegenerateEntity(tol) != nullptr;
    }
    /// Whether nothing but a point is left of it.
    bool hasShrunkToPoint(const RyGeTol& tol = RyGeDefaultTol) const;

    /// The parameter of the point farthest along `direction`; false when there is none.
    virtual bool extremeParamAlong(const RyGeVector3d& direction, double& param) const;
    /// The area between the curve and its chord. False when it is undefined.
    virtual bool chordArea(double fromParam, double toParam, double& area,
                           const RyGeTol& tol = RyGeDefaultTol) const;

    /// Negative when `toParam` comes first. `tol` is the accuracy relative to the length.
    virtual double length(double fromParam, double toParam, double tol = RyGeDefaultTol.pointTol) const;
    /// The parameter `length` away from `datumParam`, or `datumParam` itself when the curve ends before.
    virtual double paramAtLength(double datumParam, double length, bool forward,
                                 double tol = RyGeDefaultTol.pointTol) const;

    /// `count` points at equal steps of the parameter, from end to end. A curve that goes on smoothly at its
    /// start doesn't repeat that point. An unbounded end counts as 1000 away, or as +-1000 when both are.
    std::vector<CurvePoint> samplePoints(int count) const;
    /// Samples from one parameter to the other, both included, so close that the chords between them stay
    /// within `chordTol` of the curve.
    virtual std::vector<CurveSample> sampleByChordTolerance(double fromParam, double toParam,
                                                            double chordTol) const;

    virtual RyGeImpBoundBlock3d boundBlock(bool oriented) const;
    virtual RyGeImpBoundBlock3d boundBlockOverInterval(const RyGeInterval& interval, bool oriented) const;

    // Structure.

    /// New curves for the parts before and behind `param`; both null when it doesn't lie between the ends.
    virtual CurvePieces splitAtParam(double param) const = 0;
    /// This curve and then the other one, as a single curve: a segment when both are segments that run on in
    /// one line, else a composite curve. Null for unbounded curves.
    virtual std::unique_ptr<RyGeImpCurve3d> joinWith(const RyGeImpCurve3d& other,
                                                     const RyGeTol& tol = RyGeDefaultTol) const;
    /// Moves the start or the end point; false when the curve can't do that.
    virtual bool setEndPoint(bool /*atStart*/, const RyGePoint3d&) { return false; }
    /// The parameters at which the curve jumps, turns or changes its pace.
    virtual std::vector<double> getBreakParams(const RyGeTol& = RyGeDefaultTol) const { return {}; }

    /// New curves for what this one is made of: the segments of a polyline, the components of a composite
    /// curve, the pieces between the corners of any other. None for a smooth curve.
    virtual std::vector<std::unique_ptr<RyGeImpCurve3d>> getComponentCurves() const;

    /// The interval in stretches, by their ends: at least from corner to corner. They are short enough that
    /// one can tell how the curve runs from a few places on each.
    virtual std::vector<double> getStretches() const;

    // Intersections: CurveIntersections.cpp. Each function replaces the list and answers whether it then
    // holds anything. `normal` tells the sides of the curves apart; the zero vector stands for the normal of
    // their common plane.

    virtual bool getIntersectionsWithCurve(const RyGeImpCurve3d& other, const RyGeVector3d& normal,
                                           IntersectionRecordList& list,
                                           const RyGeTol& tol = RyGeDefaultTol) const;
    /// Where a part of the curve meets another part, or the same one, itself.
    virtual bool getSelfIntersections(const RyGeInterval& first, const RyGeInterval& second,
                                      const RyGeVector3d& normal, IntersectionRecordList& list,
                                      const RyGeTol& tol = RyGeDefaultTol) const;
    /// Where the offset of the curve by `distance` meets itself, in parameters of the curve. The sides of a
    /// polyline or of a composite curve are moved one by one: what would join them at the corners isn't
    /// asked.
    virtual bool getOffsetSelfIntersections(double distance, const RyGeVector3d& normal,
                                            IntersectionRecordList& list,
                                            const RyGeTol& tol = RyGeDefaultTol) const;

    // Offsets: OffsetResult.cpp and JoinedOffsets.cpp in offset/. They lie in the plane with the given
    // normal. A positive distance leads to the left, as seen against the normal.

    /// The offset of a smooth spline or of an ellipse refers to the curve: it follows its changes, and has no
    /// points any more when the curve is gone. All others are made for the curve as it is now.
    virtual CurveOffset makeOffsetCurve(double distance, const RyGeVector3d& normal,
                                        OffsetCorner corner = OffsetCorner::arc,
                                        const RyGeTol& tol = RyGeDefaultTol) const;
    /// The outline at `distance`, without the loops that an offset makes where the curve is too narrow for
    /// it. There may be several curves, or none. They don't follow this curve.
    ///
    /// An open curve gets the outline on one side, as far as it stays away from the whole curve. A closed one
    /// that crosses itself gets an outline in each area that is wide enough and lies on that side of it: most
    /// of the area's border tells. A spline that stands still between its ends, as where control points were
    /// repeated for a corner, has none: join its parts to a composite curve instead.
    ///
    /// `tol` says which ends of the curve and of its components meet. Contours are no less exact when it is
    /// coarse.
    std::vector<std::unique_ptr<RyGeImpCurve3d>> getJoinedOffsetCurves(
        double distance, const RyGeVector3d& normal, OffsetCorner corner = OffsetCorner::arc,
        const RyGeTol& tol = RyGeDefaultTol) const;
    /// The curve that this one is an offset of; null when it is none, or when that curve is gone.
    virtual const RyGeImpCurve3d* getLinkedCurve() const;

    /// Whether both lie on one carrier, so that they may share a stretch.
    virtual bool overlapsCurve(const RyGeImpCurve3d& other, bool& sameDirection,
                               const RyGeTol& tol = RyGeDefaultTol) const;

protected:
    using RyGeImpEntity3d::RyGeImpEntity3d;

    /// Whether the curve jumps or turns at `param`. A change of its pace counts, too, unless `atAnyPace`.
    bool hasCornerAt(double param, const RyGeTol& tol, bool atAnyPace = false) const;
};

namespace Norvane::Ko::detail {

/// The length of the whole curve.
inline double RyGeCurveLength(const RyGeImpCurve3d& curve)
{
    const RyGeInterval interval = curve.getInterval();
    return curve.length(interval.lower, interval.upper);
}

}  // namespace Norvane::Ko::detail
