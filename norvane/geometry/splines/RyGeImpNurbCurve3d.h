#pragma once

#include <span>

#include "norvane/geometry/splines/RyGeEvalDataNurbCrv.h"
#include "norvane/geometry/splines/RyGeImpFitData3d.h"

namespace Norvane::Ko::detail {
struct CubicSpline;
}

/// A spline of any degree; a rational one, in which each control point has a weight, can be an exact circle.
///
/// A curve of degree p with n control points has n + p + 1 knots. Unless it is periodic, its first and last
/// knot repeat p + 1 times, so that it runs from the first control point to the last one. A periodic curve
/// goes on smoothly from its end to its start: its knots go on, too, and its last p control points are its
/// first p again.
class NORVANE_API RyGeImpNurbCurve3d final : public RyGeImpSplineEnt3d {
public:
    /// The segment from the origin to (1, 0, 0).
    RyGeImpNurbCurve3d();
    /// What `set` makes of this. The curve is empty when it can't.
    RyGeImpNurbCurve3d(int degree, const RyGeKnotVector& knots, std::span<const RyGePoint3d> points,
                       std::span<const double> weights = {});
    /// The Bezier curve with these control points, from 0 to 1.
    explicit RyGeImpNurbCurve3d(std::span<const RyGePoint3d> controlPoints);
    /// A cubic that leaves the start and reaches the end along the two tangents. The farther away their lines
    /// meet, the longer it follows them.
    RyGeImpNurbCurve3d(const RyGePoint3d& start, const RyGeVector3d& startTangent, const RyGePoint3d& end,
                       const RyGeVector3d& endTangent, double fromParam, double toParam);
    /// The cubic through the fit points, which keeps the fit data. It is empty without fit points.
    explicit RyGeImpNurbCurve3d(const RyGeImpFitData3d& fitData);
    RyGeImpNurbCurve3d(const RyGeImpNurbCurve3d&) = default;
    /// Followers of this curve hear of it, as they do of every other change.
    RyGeImpNurbCurve3d& operator=(const RyGeImpNurbCurve3d& other);

    /// Takes n control points and
    /// - n + degree + 1 knots. When the ends don't repeat, the curve goes as far as the knots define it;
    /// - n + 1 knots for a periodic curve, which are those of one period; or n knots, and the last point is
    ///   left out as the first one again.
    /// Weights count when there is one for each point. False, with the curve unchanged, when the numbers
    /// don't match or the knots don't ascend.
    bool set(int degree, const RyGeKnotVector& knots, std::span<const RyGePoint3d> points,
             std::span<const double> weights = {});

    int degree() const override { return degree_; }
    bool isRational() const { return !weights_.empty(); }
    double weightAt(int i) const override { return isRational() ? weights_[i] : 1.0; }
    /// The weight stays. A periodic curve gets the point wherever it appears.
    void setControlPointAt(int i, const RyGePoint3d& point) override;

    // A curve through fit points keeps them as long as it is one. It loses them with new control points, a
    // higher degree, a removed knot and when it is joined; other knots give it other fit points.

    bool hasFitData() const { return fitData_.has_value(); }
    /// Null for a curve without them.
    const RyGeImpFitData3d* fitData() const { return fitData_ ? &*fitData_ : nullptr; }
    /// Makes this the curve through other fit points. Corners stay when there are as many points as before.
    /// When they lead back to the first one, with the same tangent, the curve becomes periodic if it can.
    /// False, with the curve unchanged, when there are no points.
    bool setFitData(std::span<const RyGePoint3d> points, const RyGeVector3d& startTangent,
                    const RyGeVector3d& endTangent,
                    KnotParametrization parametrization = KnotParametrization::chordLength,
                    const RyGeTol& fitTolerance = RyGeDefaultTol);
    /// The curve stays as it is.
    void purgeFitData();

    int type(bool exact) const override { return exact ? exactType() : EntityKind::nurbCurve; }
    std::unique_ptr<RyGeImpObject> copy() const override
    {
        return std::make_unique<RyGeImpNurbCurve3d>(*this);
    }
    /// Also the same knots and weights.
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;

    void transformBy(const RyGeMatrix3d& transform) override;

    /// A periodic curve that gets only a part of its period is no longer periodic.
    void setInterval(const RyGeInterval& interval, bool notify = true) override;
    void reverseParam() override;

    /// Beyond its ends the curve goes on as the polynomial there, a periodic one from the other end.
    void evaluate(int derivCount, RyGeCurveEvalRecord& record) const override;

    CurvePoint getClosestPointToPoint(const RyGePoint3d& point,
                                      const RyGeTol& tol = RyGeDefaultTol) const override;
    /// The parameter of the closest point, also beyond the interval.
    double paramOf(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;

    bool isPeriodic(double& period, bool asCarrier) const override;
    /// Also a copy of the curve when so many control points coincide that it has a corner or turns back.
    std::unique_ptr<RyGeImpEntity3d> getDegenerateEntity(const RyGeTol& tol = RyGeDefaultTol) const override;
    double length(double fromParam, double toParam, double tol = RyGeDefaultTol.pointTol) const override;
    double paramAtLength(double datumParam, double length, bool forward,
                         double tol = RyGeDefaultTol.pointTol) const override;
    RyGeImpBoundBlock3d boundBlockOverInterval(const RyGeInterval& interval, bool oriented) const override;
    /// Smooth piece by smooth piece.
    bool getIntersectionsWithCurve(const RyGeImpCurve3d& other, const RyGeVector3d& normal,
                                   IntersectionRecordList& list,
                                   const RyGeTol& tol = RyGeDefaultTol) const override;
    bool getOffsetSelfIntersections(double distance, const RyGeVector3d& normal, IntersectionRecordList& list,
                                    const RyGeTol& tol = RyGeDefaultTol) const override;
    /// With corners, that of its smooth pieces, joined. Null when the curve stands still somewhere: see
    /// `RepairDegenerateSplineEnds`.
    CurveOffset makeOffsetCurve(double distance, const RyGeVector3d& normal,
                                OffsetCorner corner = OffsetCorner::arc,
                                const RyGeTol& tol = RyGeDefaultTol) const override;
    CurvePieces splitAtParam(double param) const override;
    /// With another NURBS curve a single one, unless one of them is periodic.
    std::unique_ptr<RyGeImpCurve3d> joinWith(const RyGeImpCurve3d& other,
                                             const RyGeTol& tol = RyGeDefaultTol) const override;

    // Other knots and control points for the same curve.

    /// Adds the knot `t` up to `count` times, at most until the curve could be cut there. Beyond the range of
    /// the knots nothing happens.
    void insertKnot(double t, int count = 1);
    /// Cuts off what lies beyond the two parameters.
    void trimKnots(double from, double to);
    /// True when the curve is periodic afterwards, or isn't, as wanted. A curve can become periodic when its
    /// end goes on smoothly at its start.
    bool setPeriodic(bool periodic);
    /// A periodic curve becomes an ordinary one.
    void elevateDegree(int increase);
    /// Takes a knot equal to `t` away once, if the curve stays the same. An end of the curve stays, and so
    /// does a periodic curve.
    void removeKnot(double t, const RyGeTol& tol = RyGeDefaultTol);
    /// Lets the other curve follow at the end of this one, both as far as their intervals go. When they don't
    /// meet there, the curve jumps. False, with nothing done, when one of them is periodic or empty.
    bool joinNurbs(const RyGeImpNurbCurve3d& other, const RyGeTol& tol = RyGeDefaultTol);

    /// Leads an open curve back to its start: through its fit points, or else as the periodic curve with the
    /// same control points, of which three and as many as its degree must be left without the repeated ones.
    void closeCurve();

    /// The curve whose points are the derivatives of this one; for a rational curve, those of its weighted
    /// points. The segment from the origin to (1, 0, 0) when `order` is above the degree. An empty curve
    /// stays one.
    RyGeImpNurbCurve3d getDerivativeCurve(int order) const;

private:
    std::vector<double> findExtremes(int span, double from, double to,
                                     const RyGeVector3d& direction) const override;

    /// The polynomial that begins at a knot, with its points measured from `origin`.
    RyGeEvalDataNurbCrv spanFrom(int knot, const RyGePoint3d& origin = RyGeOrigin3d) const;
    RyGePoint3d originOfSpan(int knot) const;
    /// `param` moved into the range of the knots by whole periods.
    double wrapParam(double param) const;
    /// Finds the control points with which the curve stays the same over the range of other knots. Its new
    /// degree may be higher by one.
    void changeKnots(const RyGeKnotVector& knots, int newDegree);
    void changeKnots(const RyGeKnotVector& knots) { changeKnots(knots, degree_); }
    /// What `changeKnots` needs of the polynomial that begins at knot `span`: its polar form at `count`
    /// parameters, one more than the degree when that is to grow.
    WeightedPoint blossomAt(int span, const double* params, int count) const;
    bool hasSameControlPoint(int i, const RyGeImpNurbCurve3d& other, int j, const RyGeTol& tol) const;
    /// Multiplies all weights by the same factor, which leaves the curve as it is.
    void scaleWeights(double factor);
    void clampTo(double from, double to);
    /// The knots of one period, from end to end.
    RyGeKnotVector knotsOfPeriod() const;
    std::vector<Norvane::Ko::detail::KnotGroup> knotGroupsInRange() const;

    /// Makes this the curve through the fit points, which keeps the data. False, with the curve unchanged,
    /// when there are no points, or when a coordinate or a parameter is no number.
    bool interpolate(RyGeImpFitData3d data);
    /// The same from corner to corner. Where this curve still fits its data, it stays as it is.
    Norvane::Ko::detail::CubicSpline interpolateBetweenCorners(const RyGeImpFitData3d& data) const;
    bool fits(const RyGeImpFitData3d& data, const std::vector<double>& params, int first, int last) const;
    /// Finds fit data with which the curve is interpolated again: its points at the knots.
    void buildFitData(std::optional<KnotParametrization> preferred);

    /// The control points of a part of the polynomial that begins at knot `span`, as a Bezier curve.
    InlineArray<WeightedPoint, 8> bezierPoints(int span, double from, double to) const;
    /// A step of Newton's iteration towards the place where the way to `point` is perpendicular to the curve.
    double nextTowardsFoot(double param, const RyGePoint3d& point) const;
    CurvePoint closestPointWithin(const RyGeInterval& part, const RyGePoint3d& point) const;

    int degree_ = 1;
    std::vector<double> weights_;  // none unless the curve is rational
    bool isPeriodic_ = false;
    std::optional<RyGeImpFitData3d> fitData_;
};
