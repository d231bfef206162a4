#pragma once

#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/curves/RyGeImpCurve3d.h"

/// Where two curves meet, or one curve meets itself. The places are found on the first question and again
/// after a change of the curves; without one of them there is none.
///
/// It refers to the curves and keeps the intervals that they had when it got them. A curve that is cut later
/// is still searched as far as it reached then.
class NORVANE_API RyGeImpCurveCurveInt3d final : public RyGeImpEntity3d {
public:
    /// Without curves.
    RyGeImpCurveCurveInt3d() : RyGeImpEntity3d(EntityKind::curveIntersection) {}
    /// `normal` tells the sides of the curves apart; the zero vector stands for the normal of their common
    /// plane.
    RyGeImpCurveCurveInt3d(const RyGeImpCurve3d& first, const RyGeImpCurve3d& second,
                           const RyGeVector3d& normal = RyGeZeroVector3d,
                           const RyGeTol& tol = RyGeDefaultTol);
    RyGeImpCurveCurveInt3d(const RyGeImpCurveCurveInt3d& other);
    RyGeImpCurveCurveInt3d& operator=(const RyGeImpCurveCurveInt3d& other);

    void set(const RyGeImpCurve3d& first, const RyGeImpCurve3d& second,
             const RyGeVector3d& normal = RyGeZeroVector3d, const RyGeTol& tol = RyGeDefaultTol);
    void setIntervals(const RyGeInterval& onFirst, const RyGeInterval& onSecond);

    /// Null when it is gone.
    const RyGeImpCurve3d* firstCurve() const { return first_; }
    const RyGeImpCurve3d* secondCurve() const { return second_; }
    /// (0, 0, 1) for curves without a common plane.
    RyGeVector3d derivePlaneNormal() const;

    const IntersectionRecordList& getRecords() const;

    bool isKindOf(int kind, bool signedKinds) const override;
    int type(bool exact) const override { return exact ? exactType() : EntityKind::curveIntersection; }
    std::unique_ptr<RyGeImpObject> copy() const override
    {
        return std::make_unique<RyGeImpCurveCurveInt3d>(*this);
    }
    /// Whether the curves are equal.
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    /// Moves the places that were found. The curves stay, and so the next change of them brings the places
    /// back.
    void transformBy(const RyGeMatrix3d& transform) override;
    /// Whether the curves share this point.
    bool isOn(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;

    void onLinkedModified(RyGeObjectLink&) override { forget(); }
    void onLinkedErased(RyGeObjectLink& link) override;
    void onLinkedIntervalChanged(RyGeObjectLink&) override { forget(); }

private:
    void follow(const RyGeImpCurve3d* first, const RyGeImpCurve3d* second);
    void forget();
    void compute() const;

    const RyGeImpCurve3d *first_ = nullptr, *second_ = nullptr;
    RyGeInterval onFirst_, onSecond_;
    RyGeVector3d normal_;
    RyGeTol tol_;
    mutable IntersectionRecordList records_;
    mutable bool isComputed_ = false;
};
