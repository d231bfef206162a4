#pragma once

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

class RyGeImpOffsetCurve3d;

namespace Norvane::Ko::detail {

/// An offset, or a whole chain of them, as a single one of the innermost curve. With u the unit tangent of
/// that curve at s = baseParamOf(t), the point at t is
///     transform (base(s) + distance (normal x u)).
struct ResolvedOffset {
    const RyGeImpCurve3d* base = nullptr;  // null when a curve of the chain is gone
    RyGeVector3d normal;                   // a unit vector, or zero for an offset without a distance
    double distance = 0.0;
    RyGeMatrix3d transform;
    bool sameSense = true;  // whether it runs like its base
    double shift = 0.0;

    double baseParamOf(double param) const { return sameSense ? shift + param : shift - param; }
    double paramOf(double baseParam) const { return sameSense ? baseParam - shift : shift - baseParam; }
    RyGeInterval baseIntervalOf(const RyGeInterval& interval) const;
    RyGeInterval intervalOf(const RyGeInterval& baseInterval) const;

    /// Moves the curve on, as it is seen behind the transform. `outerNormal` is a unit vector, or zero for
    /// the normal that it has. Exact as long as the transform keeps angles.
    void moveOn(double step, const RyGeVector3d& outerNormal);
};

ResolvedOffset ResolveOffsetBaseCurve(const RyGeImpOffsetCurve3d& curve);

}  // namespace Norvane::Ko::detail

/// The curve that runs at a distance beside another one, its base, in the plane with the given normal. The
/// side is that of the base, whichever way the offset runs.
///
/// It refers to the base and follows its changes, but keeps its own interval. A base that nobody else needs
/// can be given up with `ReleaseIfUnowned`: it lives on for the offset and its copies. When the base dies
/// before, the offset is left without points: it stays at the origin, and queries answer that there is
/// nothing.
///
/// Where the base bends to the side of the offset more sharply than the distance allows, the offset runs
/// backwards: see `FindOffsetCuspParams`.
class RyGeImpOffsetCurve3d final : public RyGeImpCurve3d {
public:
    /// Whether the offset of an offset refers to the innermost curve or follows the one that it was given.
    enum class Nesting { flatten, keep };

    /// With the interval of the base. Without a normal a flattened offset keeps that of its base; any other
    /// one runs where the base does.
    RyGeImpOffsetCurve3d(const RyGeImpCurve3d& base, const RyGeVector3d& normal, double distance,
                         Nesting nesting = Nesting::flatten);
    RyGeImpOffsetCurve3d(const RyGeImpOffsetCurve3d& other);
    RyGeImpOffsetCurve3d& operator=(const RyGeImpOffsetCurve3d&) = delete;

    /// Null when it is gone.
    const RyGeImpCurve3d* baseCurve() const { return own_.base; }
    const RyGeVector3d& normal() const { return own_.normal; }
    double distance() const { return own_.distance; }

    bool isKindOf(int kind, bool signedKinds) const override;
    int type(bool exact) const override { return exact ? exactType() : EntityKind::offsetCurve; }
    std::unique_ptr<RyGeImpObject> copy() const override
    {
        return std::make_unique<RyGeImpOffsetCurve3d>(*this);
    }
    /// The same offset of equal curves. The intervals may differ.
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    /// The base stays where it is.
    void transformBy(const RyGeMatrix3d& transform) override;

    void onLinkedModified(RyGeObjectLink& link) override;
    void onLinkedErased(RyGeObjectLink& link) override;

    RyGeInterval getInterval(bool toEnd = false, bool fromStart = false) const override;
    void setInterval(const RyGeInterval& interval, bool notify = true) override;
    void resetInterval() override;
    void reverseParam() override;

    /// There are two derivatives; the third one is zero.
    void evaluate(int derivCount, RyGeCurveEvalRecord& record) const override;

    CurvePoint getClosestPointToPoint(const RyGePoint3d& point,
                                      const RyGeTol& tol = RyGeDefaultTol) const override;
    CurvePointPair getClosestPointsToCurve(const RyGeImpCurve3d& other,
                                           const RyGeTol& tol = RyGeDefaultTol) const override;

    double paramOf(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isClosed(const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isPeriodic(double& period, bool asCarrier) const override;
    bool isPlanar(RyGeImpPlanarEnt& plane, const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isLinear(RyGeImpLinearEnt3d& line, const RyGeTol& tol = RyGeDefaultTol) const override;
    std::unique_ptr<RyGeImpEntity3d> getDegenerateEntity(const RyGeTol& tol = RyGeDefaultTol) const override;
    double length(double fromParam, double toParam, double tol = RyGeDefaultTol.pointTol) const override;
    std::vector<CurveSample> sampleByChordTolerance(double fromParam, double toParam,
                                                    double chordTol) const override;

    /// Both pieces keep their parameters.
    CurvePieces splitAtParam(double param) const override;
    /// The offsets of what the base is made of.
    std::vector<std::unique_ptr<RyGeImpCurve3d>> getComponentCurves() const override;
    /// Those of the base, parted at the cusps: near these the offset runs back and forth in next to no time.
    std::vector<double> getStretches() const override;
    std::vector<double> getStretchesOfBase() const;

    bool getOffsetSelfIntersections(double distance, const RyGeVector3d& normal, IntersectionRecordList& list,
                                    const RyGeTol& tol = RyGeDefaultTol) const override;

    /// Another offset of the same base. Its distance counts from this curve.
    CurveOffset makeOffsetCurve(double distance, const RyGeVector3d& normal,
                                OffsetCorner corner = OffsetCorner::arc,
                                const RyGeTol& tol = RyGeDefaultTol) const override;
    /// The innermost base.
    const RyGeImpCurve3d* getLinkedCurve() const override;

private:
    friend Norvane::Ko::detail::ResolvedOffset Norvane::Ko::detail::ResolveOffsetBaseCurve(
        const RyGeImpOffsetCurve3d&);

    /// Calls visit(piece) with the stretches between `ends` as curves of their own until none of the others
    /// can come closer than the distance that it answered. distanceTo(point) tells how far away things are.
    template <class DistanceTo, class Visit>
    void visitNearestStretches(const std::vector<double>& ends, const DistanceTo& distanceTo,
                               const Visit& visit) const;
    /// The closest points of the stretches, of which closestTo(piece) answers those to the other curve.
    template <class ClosestTo>
    CurvePointPair closestOfStretches(const RyGeImpCurve3d& other, const ClosestTo& closestTo,
                                      const RyGeTol& tol) const;
    /// A copy of the innermost base for the interval of this curve, running the way it does itself.
    std::unique_ptr<RyGeImpCurve3d> partOfBase() const;
    void follow(const RyGeImpCurve3d* base);

    Norvane::Ko::detail::ResolvedOffset own_;  // as to the curve that it was made from
    RyGeInterval interval_;
};
