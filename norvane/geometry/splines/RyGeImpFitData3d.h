#pragma once

#include <optional>

#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

/// How fit points get their parameters.
enum class KnotParametrization {
    chordLength = 0,
    squareRootOfChord = 1,
    uniform = 2,
    custom = 15,  // as given; they are never calculated again
};

/// What a spline is interpolated from: a polyline whose vertices are the fit points and whose knots are their
/// parameters.
///
/// A tangent is the derivative by the parameter, so its length matters. A zero vector stands for none.
class NORVANE_API RyGeImpFitData3d final : public RyGeImpPolyline3d {
public:
    RyGeImpFitData3d() = default;
    /// With custom parametrisation they start as lengths of chords.
    explicit RyGeImpFitData3d(std::span<const RyGePoint3d> points,
                              KnotParametrization parametrization = KnotParametrization::chordLength,
                              const RyGeTol& fitTolerance = RyGeDefaultTol);

    KnotParametrization parametrization() const { return parametrization_; }
    /// How far the curve may pass from the fit points.
    const RyGeTol& fitTolerance() const { return fitTolerance_; }
    const RyGeVector3d& startTangent() const { return startTangent_; }
    const RyGeVector3d& endTangent() const { return endTangent_; }
    /// One for each fit point, or none when only the ends may have one.
    const std::vector<RyGeVector3d>& tangents() const { return tangents_; }
    /// The fit points, between the first and the last one, at which the curve has a corner. They ascend.
    const std::vector<int>& cornerIndices() const { return corners_; }

    void setStartTangent(const RyGeVector3d& tangent);
    void setEndTangent(const RyGeVector3d& tangent);
    /// Takes a tangent for each fit point; closed data need none for the last one. False, with nothing
    /// changed, for any other number.
    bool setTangents(std::span<const RyGeVector3d> tangents);
    /// Leaves out what is no index of an inner fit point.
    void setCornerIndices(std::vector<int> indices);
    /// Makes the parametrisation a custom one. False, with nothing changed, unless there is one parameter for
    /// each fit point and they ascend.
    bool setFitParams(std::span<const double> params);
    /// Moves the fit points. There are as many as before.
    void setFitPoints(std::span<const RyGePoint3d> points);

    /// Leads the data back to the first fit point, with the same tangent at both ends.
    void makeClosed();

    // Corners and custom parameters stay with their points. Tangents remain only at the ends.

    void insertPointAt(int i, const RyGePoint3d& point) override;
    void removePointAt(int i) override;
    /// Also removes points with the parameter of the one before them.
    void removeCoincidentPoints(const RyGeTol& tol = RyGeDefaultTol) override;

    std::unique_ptr<RyGeImpObject> copy() const override { return std::make_unique<RyGeImpFitData3d>(*this); }
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    /// The parameters stay, while a curve through the points has them calculated again. Tangents follow as
    /// if they were.
    void transformBy(const RyGeMatrix3d& transform) override;
    void reverseParam() override;
    /// Whether it is one of the fit points.
    bool isOnWithParam(const RyGePoint3d& point, double& param,
                       const RyGeTol& tol = RyGeDefaultTol) const override;

private:
    void updateParamsFrom(int first) override;
    /// The custom parameter of a point that is to be inserted.
    double paramForPointAt(int i, const RyGePoint3d& point) const;
    RyGeVector3d transformed(const RyGeVector3d& tangent, const RyGeMatrix3d& transform) const;

    KnotParametrization parametrization_ = KnotParametrization::chordLength;
    RyGeTol fitTolerance_;
    RyGeVector3d startTangent_, endTangent_;
    std::vector<RyGeVector3d> tangents_;
    std::vector<int> corners_;
};

namespace Norvane::Ko::detail {

/// The parametrisation that gives these points parameters in proportion to `params`; custom when there is
/// none. Of several, the preferred one. Undefined unless there are as many parameters as points, at least
/// two.
std::optional<KnotParametrization> DetectKnotParametrization(
    std::span<const RyGePoint3d> points, std::span<const double> params,
    std::optional<KnotParametrization> preferred = {});

}  // namespace Norvane::Ko::detail
