#pragma once

#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

/// A polyline that was sampled from another curve. Its vertices keep the parameters and the derivatives that
/// they have on that curve, until a change of the vertices gives them parameters of their own.
class NORVANE_API RyGeImpAugPolyline3d final : public RyGeImpPolyline3d {
public:
    /// Without vertices.
    RyGeImpAugPolyline3d() noexcept { setTypeCode(EntityKind::augmentedPolyline); }
    /// Between the samples the source is no farther than `chordTolerance` from the polyline.
    explicit RyGeImpAugPolyline3d(std::span<const CurveSample> samples, double chordTolerance = 0.0);
    /// The samples of `source` from one parameter to the other, the lower one first.
    RyGeImpAugPolyline3d(const RyGeImpCurve3d& source, double fromParam, double toParam,
                         double chordTolerance);

    double chordTolerance() const { return chordTolerance_; }
    double paramAt(int i) const { return knots_[i]; }
    /// Of the source at vertex `i`. They are gone when the vertices have parameters of their own.
    bool hasDerivatives() const { return !derivatives_.empty(); }
    const RyGeVector3d& firstDerivativeAt(int i) const { return derivatives_[i].first; }
    const RyGeVector3d& secondDerivativeAt(int i) const { return derivatives_[i].second; }

    bool isKindOf(int kind, bool signedKinds) const override;
    int type(bool exact) const override { return exact ? exactType() : EntityKind::augmentedPolyline; }
    std::unique_ptr<RyGeImpObject> copy() const override
    {
        return std::make_unique<RyGeImpAugPolyline3d>(*this);
    }
    /// Also the same first derivatives.
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    void transformBy(const RyGeMatrix3d& transform) override;

    /// The samples of a curve that changed are worth nothing, but they can move along with it.
    void onLinkedModified(RyGeObjectLink& link) override;
    void onLinkedTransformed(RyGeObjectLink& link, const RyGeMatrix3d& transform) override;

    /// Both pieces keep their parameters.
    CurvePieces splitAtParam(double param) const override;

private:
    struct Derivatives {
        RyGeVector3d first, second;
    };

    void updateParamsFrom(int first) override;
    /// Without a notification.
    void move(const RyGeMatrix3d& transform);
    CurveSample sampleAt(double param) const;

    std::vector<Derivatives> derivatives_;  // one for each vertex, or none
    double chordTolerance_ = 0.0;
};

namespace Norvane::Ko::detail {

/// Samples of the curve between two parameters, the lower one first, with chords that stay within
/// `chordTolerance` of it. The curve keeps them until it changes, so that the same question costs nothing a
/// second time. They are gone when a smaller tolerance is asked for.
NORVANE_API const RyGeImpAugPolyline3d& CachedCurveSamples(const RyGeImpCurve3d& curve, double fromParam,
                                                           double toParam, double chordTolerance);

}  // namespace Norvane::Ko::detail
