#pragma once

#include <algorithm>
#include <numbers>
#include <optional>

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

class RyGeImpEllipArc3d;

namespace Norvane::Ko::detail {

inline constexpr double fullTurn = 2.0 * std::numbers::pi;

/// Sets everything but the kind. The axes may have any length; a negative radius turns its axis around. An
/// end before the start is moved on by full turns.
void SetEllipArcData(RyGeImpEllipArc3d& arc, const RyGePoint3d& centre, const RyGeVector3d& majorAxis,
                     const RyGeVector3d& minorAxis, double majorRadius, double minorRadius,
                     double startParam = 0.0, double endParam = fullTurn);
/// Replaces the axes, which may have any length.
void SetEllipArcAxes(RyGeImpEllipArc3d& arc, const RyGeVector3d& majorAxis, const RyGeVector3d& minorAxis);

}  // namespace Norvane::Ko::detail

/// An arc of an ellipse or a circle, up to the full turn. Parameters are angles in radians, from the major
/// towards the minor axis: the point at t is
///     centre + majorRadius cos(a) majorAxis + minorRadius sin(a) minorAxis with a = t + referenceAngle.
///
/// The axes are perpendicular unit vectors; each may carry the longer radius. An axis without length leaves a
/// flat ellipse. Axes that are given askew are replaced by those of the same ellipse, with every point at its
/// parameter.
class NORVANE_API RyGeImpEllipArc3d : public RyGeImpCurve3d {
public:
    /// The unit circle in the plane z = 0.
    RyGeImpEllipArc3d() noexcept : RyGeImpCurve3d(EntityKind::ellipticalArc) {}
    /// Takes what `SetEllipArcData` takes.
    RyGeImpEllipArc3d(const RyGePoint3d& centre, const RyGeVector3d& majorAxis, const RyGeVector3d& minorAxis,
                      double majorRadius, double minorRadius, double startParam = 0.0,
                      double endParam = Norvane::Ko::detail::fullTurn);
    RyGeImpEllipArc3d(const RyGeImpEllipArc3d&) noexcept = default;
    /// Followers of this arc hear of it, as they do of every other change.
    RyGeImpEllipArc3d& operator=(const RyGeImpEllipArc3d& other);

    const RyGePoint3d& centre() const { return centre_; }
    const RyGeVector3d& majorAxis() const { return majorAxis_; }
    const RyGeVector3d& minorAxis() const { return minorAxis_; }
    double majorRadius() const { return majorRadius_; }
    double minorRadius() const { return minorRadius_; }
    double startParam() const { return startParam_; }
    double endParam() const { return endParam_; }
    /// 0 unless the arc was reversed or its axes were askew.
    double referenceAngle() const { return referenceAngle_; }
    /// The unit vector about which the arc runs counterclockwise.
    RyGeVector3d normal() const { return majorAxis_.crossProduct(minorAxis_); }

    int type(bool exact) const override { return exact ? exactType() : EntityKind::ellipticalArc; }
    std::unique_ptr<RyGeImpObject> copy() const override
    {
        return std::make_unique<RyGeImpEllipArc3d>(*this);
    }
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    void transformBy(const RyGeMatrix3d& transform) override;

    /// The longest interval is a full turn.
    RyGeInterval getInterval(bool toEnd = false, bool fromStart = false) const override;
    /// An interval that isn't finite changes nothing.
    void setInterval(const RyGeInterval& interval, bool notify = true) override;
    void resetInterval() override;
    void reverseParam() override;

    void evaluate(int derivCount, RyGeCurveEvalRecord& record) const override;
    RyGePoint3d evalPoint(double param) const override { return centre_ + fromCentre(param); }

    CurvePoint getClosestPointToPoint(const RyGePoint3d& point,
                                      const RyGeTol& tol = RyGeDefaultTol) const override;
    CurvePointPair getClosestPointsToCurve(const RyGeImpCurve3d& other,
                                           const RyGeTol& tol = RyGeDefaultTol) const override;
    /// A circle has none for its centre and for points outside its plane.
    bool getPerpendicularFoot(const RyGePoint3d& point, double& param,
                              const RyGeTol& tol = RyGeDefaultTol) const override;
    /// None when the projection leaves no more than a segment of the ellipse.
    std::optional<CurvePoint> pointFromProjection(const RyGePoint3d& projected, const RyGeImpPlanarEnt& plane,
                                                  const RyGeVector3d& direction,
                                                  const RyGeTol& tol = RyGeDefaultTol) const override;

    bool isOnWithParam(const RyGePoint3d& point, double& param,
                       const RyGeTol& tol = RyGeDefaultTol) const override;
    /// Parameters that are full turns apart are the same place.
    bool isOnAtParam(double param, const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isOnWithinBounds(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;
    /// The parameter at which the ellipse is passed on the way from its centre to the point, within the
    /// interval or as near to it as full turns allow. 0 for the centre.
    double paramOf(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;

    bool isClosed(const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isPeriodic(double& period, bool asCarrier) const override;
    bool isPlanar(RyGeImpPlanarEnt& plane, const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isLinear(RyGeImpLinearEnt3d&, const RyGeTol& = RyGeDefaultTol) const override { return false; }
    std::unique_ptr<RyGeImpEntity3d> getDegenerateEntity(const RyGeTol& tol = RyGeDefaultTol) const override;
    bool extremeParamAlong(const RyGeVector3d& direction, double& param) const override;
    bool chordArea(double fromParam, double toParam, double& area,
                   const RyGeTol& tol = RyGeDefaultTol) const override;
    /// On a circle the way always leads forward, if need be through the start.
    double length(double fromParam, double toParam, double tol = RyGeDefaultTol.pointTol) const override;
    double paramAtLength(double datumParam, double length, bool forward,
                         double tol = RyGeDefaultTol.pointTol) const override;
    RyGeImpBoundBlock3d boundBlock(bool oriented) const override;
    RyGeImpBoundBlock3d boundBlockOverInterval(const RyGeInterval& interval, bool oriented) const override;

    /// At equal steps, no more than 1500.
    std::vector<CurveSample> sampleByChordTolerance(double fromParam, double toParam,
                                                    double chordTol) const override;

    bool getIntersectionsWithCurve(const RyGeImpCurve3d& other, const RyGeVector3d& normal,
                                   IntersectionRecordList& list,
                                   const RyGeTol& tol = RyGeDefaultTol) const override;
    /// An arc never meets itself.
    bool getSelfIntersections(const RyGeInterval& first, const RyGeInterval& second,
                              const RyGeVector3d& normal, IntersectionRecordList& list,
                              const RyGeTol& tol = RyGeDefaultTol) const override;
    bool getOffsetSelfIntersections(double distance, const RyGeVector3d& normal, IntersectionRecordList& list,
                                    const RyGeTol& tol = RyGeDefaultTol) const override;

    /// Of a circle another one around the same centre, or the centre alone.
    CurveOffset makeOffsetCurve(double distance, const RyGeVector3d& normal,
                                OffsetCorner corner = OffsetCorner::arc,
                                const RyGeTol& tol = RyGeDefaultTol) const override;

    CurvePieces splitAtParam(double param) const override;
    bool overlapsCurve(const RyGeImpCurve3d& other, bool& sameDirection,
                       const RyGeTol& tol = RyGeDefaultTol) const override;

private:
    friend void Norvane::Ko::detail::SetEllipArcData(RyGeImpEllipArc3d&, const RyGePoint3d&,
                                                     const RyGeVector3d&, const RyGeVector3d&, double, double,
                                                     double, double);
    friend void Norvane::Ko::detail::SetEllipArcAxes(RyGeImpEllipArc3d&, const RyGeVector3d&,
                                                     const RyGeVector3d&);

    RyGeVector3d fromCentre(double param) const;
    /// The parts of a vector along the two axes.
    RyGeVector2d inPlane(const RyGeVector3d& v) const
    {
        return {v.dotProduct(majorAxis_), v.dotProduct(minorAxis_)};
    }
    /// Whether an axis has no length.
    bool isFlat(const RyGeTol& tol) const { return !(std::min(majorRadius_, minorRadius_) > tol.pointTol); }
    void setEnds(double startParam, double endParam);
    void setAxes(const RyGeVector3d& majorAxis, const RyGeVector3d& minorAxis);
    void straightenAxes();

    RyGePoint3d centre_;
    RyGeVector3d majorAxis_ = {1.0, 0.0, 0.0}, minorAxis_ = {0.0, 1.0, 0.0};
    double majorRadius_ = 1.0, minorRadius_ = 1.0;
    double startParam_ = 0.0, endParam_ = Norvane::Ko::detail::fullTurn;
    double referenceAngle_ = 0.0;
};

namespace Norvane::Ko::detail {

/// Whether both radii are the same.
bool IsCircular(const RyGeImpEllipArc3d& arc, const RyGeTol& tol = RyGeDefaultTol);

/// Lets the arc run from one of its points to another one; all around when they are equal.
void SetEllipArcIntervalByPoints(RyGeImpEllipArc3d& arc, const RyGePoint3d& from, const RyGePoint3d& to,
                                 const RyGeTol& tol = RyGeDefaultTol);

/// Moves `angle` by full turns into [-0.1, 2 pi - 0.1), so that both ends of a closed arc get the same value.
double NormalizeEllipAngle(double angle);
/// Moves `param` by full turns to a place between `start` and `end`; false when there is none. It stays as it
/// is when it isn't finite.
bool WrapEllipArcParam(double start, double end, double& param);
/// The same; a parameter that has no place on the arc comes as close to one of its ends as it can.
double NearestEllipArcParam(const RyGeImpEllipArc3d& arc, double param);

}  // namespace Norvane::Ko::detail
