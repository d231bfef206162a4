#pragma once

#include "norvane/geometry/curves/RyGeImpCurve3d.h"
#include "norvane/geometry/kernel/BBox.h"
#include "norvane/geometry/kernel/RyArray.h"
#include "norvane/geometry/splines/RyGeKnotVector.h"

/// Base of the curves that consist of polynomials, each from one knot to the next one. Control points give
/// them their shape.
///
/// The interval never leaves the range of the knots. A spline without control points is empty: it stays at
/// the origin.
class NORVANE_API RyGeImpSplineEnt3d : public RyGeImpCurve3d {
public:
    const RyGeKnotVector& knots() const { return knots_; }
    int controlPointCount() const { return points_.logicalLength(); }
    const RyGePoint3d& controlPointAt(int i) const { return points_[i]; }
    virtual void setControlPointAt(int i, const RyGePoint3d& point) = 0;
    virtual double weightAt(int) const { return 1.0; }

    virtual int degree() const = 0;
    int order() const { return degree() + 1; }
    /// How many derivatives run smoothly across the knot at `i`; -1 where the curve may jump.
    int continuityAtKnot(int i) const { return degree() - knots_.multiplicityAt(i); }

    /// The parameters for which the knots define the curve.
    RyGeInterval knotRange() const;
    double startParam() const { return interval_.lower; }
    double endParam() const { return interval_.upper; }
    RyGePoint3d startPoint() const { return evalPoint(interval_.lower); }
    RyGePoint3d endPoint() const { return evalPoint(interval_.upper); }

    bool isKindOf(int kind, bool signedKinds) const override;
    /// Same kind and control points. The intervals may differ.
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    /// The parameters stay.
    void transformBy(const RyGeMatrix3d& transform) override;

    RyGeInterval getInterval(bool toEnd = false, bool fromStart = false) const override;
    /// Takes the part within the range of the knots. An interval without such a part changes nothing.
    void setInterval(const RyGeInterval& interval, bool notify = true) override;
    void resetInterval() override;
    void reverseParam() override;

    CurvePointPair getClosestPointsToCurve(const RyGeImpCurve3d& other,
                                           const RyGeTol& tol = RyGeDefaultTol) const override;

    /// A box that holds the curve between two parameters, made from the control points there.
    BBox boxAround(double from, double to) const;

    bool isClosed(const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isPeriodic(double&, bool) const override { return false; }
    bool isPlanar(RyGeImpPlanarEnt& plane, const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isLinear(RyGeImpLinearEnt3d& line, const RyGeTol& tol = RyGeDefaultTol) const override;
    /// A point when the interval is next to nothing. A copy of the spline when it is empty or stands still at
    /// a knot, so that it has no direction there.
    std::unique_ptr<RyGeImpEntity3d> getDegenerateEntity(const RyGeTol& tol = RyGeDefaultTol) const override;
    bool extremeParamAlong(const RyGeVector3d& direction, double& param) const override;
    /// Of the part within the range of the knots.
    double length(double fromParam, double toParam, double tol = RyGeDefaultTol.pointTol) const override;
    /// A periodic curve is sampled no farther than once around, any other one not beyond the range of its
    /// knots.
    std::vector<CurveSample> sampleByChordTolerance(double fromParam, double toParam,
                                                    double chordTol) const override;
    RyGeImpBoundBlock3d boundBlock(bool oriented) const override;
    std::vector<double> getBreakParams(const RyGeTol& tol = RyGeDefaultTol) const override;
    /// From knot to knot.
    std::vector<double> getStretches() const override;

protected:
    explicit RyGeImpSplineEnt3d(int typeCode) noexcept : RyGeImpCurve3d(typeCode), interval_(0.0, 0.0) {}
    RyGeImpSplineEnt3d(const RyGeImpSplineEnt3d&) = default;
    RyGeImpSplineEnt3d& operator=(const RyGeImpSplineEnt3d&) = default;

    bool isEmpty() const { return points_.isEmpty(); }
    /// How many knots lie before the range of the knots, and as many behind it.
    int outerKnots() const { return std::max(knots_.length() - points_.logicalLength() - 1, 0); }
    /// The index of the knot at which the polynomial for `t` begins.
    int spanAt(double t) const { return knots_.findSpan(outerKnots() + 1, t); }

    /// The parameters inside a part of it at which it reaches farther along `direction`, or less far, than on
    /// either side.
    virtual std::vector<double> findExtremes(int /*span*/, double /*from*/, double /*to*/,
                                             const RyGeVector3d& /*direction*/) const
    {
        return {};
    }

    /// Calls `visit(span, from, to)` for each polynomial in turn, with the index of the knot at which it
    /// begins and its parameters between the given ones.
    template <class Visit>
    void forEachSpan(double from, double to, Visit visit) const
    {
        if (isEmpty() || !(from < to)) return;
        const int last = knots_.length() - 1 - outerKnots();
        for (int i = spanAt(from); i < last && knots_[i] < to; ++i) {
            const double lower = std::max(from, knots_[i]), upper = std::min(to, knots_[i + 1]);
            if (lower < upper) visit(i, lower, upper);
        }
    }

    RyGeKnotVector knots_;
    RyArray<RyGePoint3d> points_;
    RyGeInterval interval_;
};
