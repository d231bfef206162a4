/*
 * Represents straight curves with a linear parametrization, one class serving for line, ray and
 * segment. A parameter counts multiples of the direction vector, so a distance along the curve is
 * the parameter difference times the length of that vector. `paramOf` undoes `evalPoint` for
 * points on the carrier, and the closest-point query chains the two with a clamp to the interval
 * in between. The kind goes to the base class on construction, while `interval_` holds the bounds.
 * Since `setInterval` keeps the kind, code that needs the actual ends has to read the interval and
 * not the kind.
 */
#pragma once

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

/// A line, a ray or a segment: the points origin + t direction for the t of its interval. The direction may
/// have any length; without length the entity is a point.
class NORVANE_API RyGeImpLinearEnt3d : public RyGeImpCurve3d {
public:
    /// The X axis.
    constexpr RyGeImpLinearEnt3d() noexcept : RyGeImpLinearEnt3d({}, {1.0, 0.0, 0.0}, false, false) {}
    /// Bounded below at the origin, bounded above at origin + direction.
    constexpr RyGeImpLinearEnt3d(const RyGePoint3d& origin, const RyGeVector3d& direction, bool boundedBelow,
                                 bool boundedAbove) noexcept
        : RyGeImpCurve3d(KindOf(boundedBelow, boundedAbove)),
          origin_(origin),
          direction_(direction),
          interval_(NaturalInterval(boundedBelow, boundedAbove))
    {
    }
    // Declaring the copy operations suppresses the implicit moves, so assigning from a temporary
    // also goes through the `operator=` below.
    RyGeImpLinearEnt3d(const RyGeImpLinearEnt3d&) noexcept = default;
    /// Followers of this entity hear of it, as they do of every other change.
    RyGeImpLinearEnt3d& operator=(const RyGeImpLinearEnt3d& other);

    /// Sets everything as the constructor does. An entity in the plane z = 0 stays one.
    void set(const RyGePoint3d& origin, const RyGeVector3d& direction, bool boundedBelow, bool boundedAbove);
    // The parameter runs from 0 at `start` to 1 at `end`, whatever their distance. Equal points
    // give a zero direction, which `isPoint` reports.
    void setSegment(const RyGePoint3d& start, const RyGePoint3d& end) { set(start, end - start, true, true); }

    const RyGePoint3d& origin() const { return origin_; }
    const RyGeVector3d& direction() const { return direction_; }
    /// Whether the direction has no length.
    bool isPoint(const RyGeTol& tol = RyGeDefaultTol) const
    {
        // The vector is compared within the tolerance, so a very short direction can count as no
        // length as well as an exact zero.
        return direction_.isEqualTo(RyGeZeroVector3d, tol);
    }
    /// The unbounded line through this entity.
    RyGeImpLinearEnt3d carrier() const;

    bool isKindOf(int kind, bool signedKinds) const override;
    // A caller that passes false gets the same answer for all three kinds; only `exact` tells a
    // line from a ray or a segment.
    int type(bool exact) const override { return exact ? exactType() : EntityKind::linearEntity; }
    std::unique_ptr<RyGeImpObject> copy() const override
    {
        // The copy takes over the current interval, not the natural one of its kind. A derived
        // class has to override this, or its copies would be cut down to this type.
        return std::make_unique<RyGeImpLinearEnt3d>(*this);
    }
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isEquivalentTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    void transformBy(const RyGeMatrix3d& transform) override;

    RyGeInterval getInterval(bool toEnd = false, bool fromStart = false) const override;
    /// Keeps the kind, so that a part of a line is still called a line.
    void setInterval(const RyGeInterval& interval, bool notify = true) override;
    void resetInterval() override;
    void reverseParam() override;

    void evaluate(int derivCount, RyGeCurveEvalRecord& record) const override;
    // The interval is not consulted: a parameter beyond the bounds gives a point on the carrier.
    // Callers that must stay on the entity clamp first, as `getClosestPointToPoint` does.
    RyGePoint3d evalPoint(double param) const override { return origin_ + param * direction_; }

    CurvePoint getClosestPointToPoint(const RyGePoint3d& point,
                                      const RyGeTol& tol = RyGeDefaultTol) const override
    {
        // The foot on the carrier comes first and is then moved to the nearer bound, which is the
        // closest point because distance grows steadily away from the foot. For the segment from
        // (0, 0, 0) to (2, 0, 0) and the point (5, 1, 0), t is 10 / 4 = 2.5, is cut to 1 and
        // yields (2, 0, 0).
        double t = paramOf(point, tol);
        // The flag has to be tested before the limit, since an unbounded side stores a number too
        // and would otherwise cut off a line.
        if (interval_.boundedBelow && t < interval_.lower) t = interval_.lower;
        if (interval_.boundedAbove && t > interval_.upper) t = interval_.upper;
        return {t, evalPoint(t)};
    }
    CurvePointPair getClosestPointsToCurve(const RyGeImpCurve3d& other,
                                           const RyGeTol& tol = RyGeDefaultTol) const override;
    /// The parameters stay.
    std::unique_ptr<RyGeImpEntity3d> projectOnPlane(const RyGeImpPlanarEnt& plane,
                                                    const RyGeVector3d& direction,
                                                    const RyGeTol& tol = RyGeDefaultTol) const override;
    bool getPerpendicularFoot(const RyGePoint3d& point, double& param,
                              const RyGeTol& tol = RyGeDefaultTol) const override;

    bool isOnWithParam(const RyGePoint3d& point, double& param,
                       const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isOnWithinBounds(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;
    /// The parameter of the point's foot on the carrier; 0 on an entity without length.
    double paramOf(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override
    {
        // Keeps the division below away from a squared length that is zero or nearly so.
        if (isPoint(tol)) return 0.0;
        // Dividing by the squared length, not the length, gives multiples of the direction: with
        // direction (2, 0, 0), a point 4 along it has the parameter 8 / 4 = 2.
        return (point - origin_).dotProduct(direction_) / direction_.lengthSquared();
    }

    // Holds for a segment without length too, although its ends coincide.
    bool isClosed(const RyGeTol& = RyGeDefaultTol) const override { return false; }
    // The first argument stays unwritten, so a caller must not read it after the call.
    bool isPeriodic(double&, bool) const override { return false; }
    bool isPlanar(RyGeImpPlanarEnt& plane, const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isLinear(RyGeImpLinearEnt3d& line, const RyGeTol& tol = RyGeDefaultTol) const override;
    std::unique_ptr<RyGeImpEntity3d> getDegenerateEntity(const RyGeTol& tol = RyGeDefaultTol) const override;
    bool extremeParamAlong(const RyGeVector3d& direction, double& param) const override;
    bool chordArea(double fromParam, double toParam, double& area,
                   const RyGeTol& tol = RyGeDefaultTol) const override;
    /// Never negative.
    double length(double fromParam, double toParam, double tol = RyGeDefaultTol.pointTol) const override;
    double paramAtLength(double datumParam, double length, bool forward,
                         double tol = RyGeDefaultTol.pointTol) const override;
    RyGeImpBoundBlock3d boundBlockOverInterval(const RyGeInterval& interval, bool oriented) const override;

    bool getIntersectionsWithCurve(const RyGeImpCurve3d& other, const RyGeVector3d& normal,
                                   IntersectionRecordList& list,
                                   const RyGeTol& tol = RyGeDefaultTol) const override;
    // A line never meets itself.
    bool getSelfIntersections(const RyGeInterval& first, const RyGeInterval& second,
                              const RyGeVector3d& normal, IntersectionRecordList& list,
                              const RyGeTol& tol = RyGeDefaultTol) const override;
    bool getOffsetSelfIntersections(double distance, const RyGeVector3d& normal, IntersectionRecordList& list,
                                    const RyGeTol& tol = RyGeDefaultTol) const override;

    /// A copy that was moved aside.
    CurveOffset makeOffsetCurve(double distance, const RyGeVector3d& normal,
                                OffsetCorner corner = OffsetCorner::arc,
                                const RyGeTol& tol = RyGeDefaultTol) const override;

    CurvePieces splitAtParam(double param) const override;
    bool setEndPoint(bool atStart, const RyGePoint3d& point) override;
    bool overlapsCurve(const RyGeImpCurve3d& other, bool& sameDirection,
                       const RyGeTol& tol = RyGeDefaultTol) const override;

private:
    // Static, because the constructor needs the kind for the base class, before the members of
    // this class exist.
    static constexpr int KindOf(bool boundedBelow, bool boundedAbove)
    {
        // Either bound alone makes a ray. One bounded only above ends at origin + direction and
        // extends against the direction.
        if (boundedBelow != boundedAbove) return EntityKind::ray;
        return boundedBelow ? EntityKind::segment : EntityKind::line;
    }
    // Limits are in multiples of the direction: a segment gets 0 to 1, a ray bounded below starts
    // at 0, and a ray bounded above ends at 1.
    static constexpr RyGeInterval NaturalInterval(bool boundedBelow, bool boundedAbove)
    {
        RyGeInterval interval(0.0, boundedAbove ? 1.0 : 0.0);
        // Both flags are assigned outright, so they do not depend on what the interval's
        // constructor chose for them.
        interval.boundedBelow = boundedBelow;
        interval.boundedAbove = boundedAbove;
        return interval;
    }

    // The point at parameter 0, which need not lie within the interval once that has been changed.
    RyGePoint3d origin_;
    // Not normalized: its length sets the scale of the parameter, so changing it alone moves every
    // point except the origin.
    RyGeVector3d direction_;
    // A limit counts only while its flag is set.
    RyGeInterval interval_;
};
