#pragma once

#include "norvane/geometry/kernel/EvaluationRecords.h"
#include "norvane/geometry/kernel/RyGeImpEntity3d.h"

class RyGeImpCurve3d;
class RyGeImpSurface;

/// Base of the entities that are a single point.
class NORVANE_API RyGeImpPointEnt3d : public RyGeImpEntity3d {
public:
    bool isKindOf(int kind, bool signedKinds) const override;
    bool isOn(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;

    virtual RyGePoint3d point3d() const = 0;

protected:
    using RyGeImpEntity3d::RyGeImpEntity3d;
};

/// A plain position.
class NORVANE_API RyGeImpPosition3d final : public RyGeImpPointEnt3d {
public:
    explicit RyGeImpPosition3d(const RyGePoint3d& point, int typeCode = EntityKind::position)
        : RyGeImpPointEnt3d(typeCode), point_(point)
    {
    }

    int type(bool exact) const override { return exact ? exactType() : EntityKind::position; }
    std::unique_ptr<RyGeImpObject> copy() const override
    {
        return std::make_unique<RyGeImpPosition3d>(*this);
    }
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    void transformBy(const RyGeMatrix3d& transform) override;

    RyGePoint3d point3d() const override { return point_; }

private:
    RyGePoint3d point_;
};

/// What a point on a curve and a point on a surface have in common.
///
/// The point follows its carrier and is evaluated again after the carrier changed. A transform of the point
/// leaves the carrier where it is, and stays with the point until it gets another carrier. When the carrier
/// dies the point keeps the last position that was read.
template <class Carrier, class Record>
class RyGeImpPointOnCarrier : public RyGeImpPointEnt3d {
public:
    using Parameter = decltype(Record::parameter);

    ~RyGeImpPointOnCarrier() override;

    int type(bool) const override { return exactType(); }
    /// The same place on the same carrier, or an equal one, with the same transform.
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    void transformBy(const RyGeMatrix3d& transform) override;

    const Parameter& parameter() const { return record_.parameter; }
    void setParameter(const Parameter& parameter);
    /// Spares the evaluation: `point` is the carrier's point at `parameter`.
    void setParameter(const Parameter& parameter, const RyGePoint3d& point);

    RyGePoint3d point3d() const override { return evaluated(0).point; }

    void onLinkedModified(RyGeObjectLink&) override { record_.known = 0; }
    void onLinkedErased(RyGeObjectLink& link) override;

protected:
    RyGeImpPointOnCarrier(int typeCode, const Carrier& carrier, const Parameter& parameter);
    RyGeImpPointOnCarrier(const RyGeImpPointOnCarrier& other);
    RyGeImpPointOnCarrier& operator=(const RyGeImpPointOnCarrier& other);

    /// Null after the carrier died.
    const Carrier* carrier() const { return carrier_; }
    void setCarrier(const Carrier& carrier);

    /// The record with the point and `derivCount` derivatives.
    const Record& evaluated(int derivCount) const;

private:
    /// Moves the link.
    void follow(const Carrier* carrier);

    const Carrier* carrier_ = nullptr;
    mutable Record record_;
};

extern template class NORVANE_API RyGeImpPointOnCarrier<RyGeImpCurve3d, RyGeCurveEvalRecord>;
extern template class NORVANE_API RyGeImpPointOnCarrier<RyGeImpSurface, RyGeSurfaceEvalRecord>;

/// A parameter on a curve. A new one lies on the X axis.
class NORVANE_API RyGeImpPointOnCurve3d final
    : public RyGeImpPointOnCarrier<RyGeImpCurve3d, RyGeCurveEvalRecord> {
public:
    RyGeImpPointOnCurve3d();
    explicit RyGeImpPointOnCurve3d(const RyGeImpCurve3d& curve, double parameter = 0.0)
        : RyGeImpPointOnCarrier(EntityKind::pointOnCurve, curve, parameter)
    {
    }
    std::unique_ptr<RyGeImpObject> copy() const override;

    const RyGeImpCurve3d* curve() const { return carrier(); }
    void setCurve(const RyGeImpCurve3d& curve) { setCarrier(curve); }

    /// False, with a curvature of 0, where the curve has no direction.
    bool curvature(double& curvature) const;
    /// `normal` is the second derivative without its part along the curve, not normalised.
    bool curvatureAndNormal(double& curvature, RyGeVector3d& normal) const;
};

/// Parameters (u, v) on a surface. A new one lies on the plane z = 0.
class NORVANE_API RyGeImpPointOnSurface final
    : public RyGeImpPointOnCarrier<RyGeImpSurface, RyGeSurfaceEvalRecord> {
public:
    RyGeImpPointOnSurface();
    explicit RyGeImpPointOnSurface(const RyGeImpSurface& surface, const RyGePoint2d& parameter = {})
        : RyGeImpPointOnCarrier(EntityKind::pointOnSurface, surface, parameter)
    {
    }
    std::unique_ptr<RyGeImpObject> copy() const override;

    const RyGeImpSurface* surface() const { return carrier(); }
    void setSurface(const RyGeImpSurface& surface) { setCarrier(surface); }
};
