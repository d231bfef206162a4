#pragma once

#include <optional>
#include <vector>

#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"
#include "norvane/Algorithm/BSpline/SquaredDistanceFit.h"
#include "norvane/Export.h"
#include "norvane/api/Splines.h"
#include "norvane/core/progress/Progress.h"

/// Fits one open or closed cubic B-spline to scattered points along a curve. The points are put in order, a
/// first curve is drawn through them, and that is moved as close to all of them as it goes.
class NORVANE_API BSplineFittingHandler {
public:
    /// Failed for too few points to tell a curve, InvalidInput when one is not finite. Without success there
    /// is no curve.
    Norvane::Ko::ErrorCode BSplineFitting(const std::vector<RyGePoint2d>& points,
                                          const Norvane::Ko::SplineOption& option,
                                          Norvane::Ko::Progress& progress);
    /// The same in the plane that is nearest to the points.
    Norvane::Ko::ErrorCode BSplineFitting(const std::vector<RyGePoint3d>& points,
                                          const Norvane::Ko::SplineOption& option,
                                          Norvane::Ko::Progress& progress);

    /// The last result; null without one.
    const BSplineCurve2d* GetFitCurve() const { return fitCurve_ ? &*fitCurve_ : nullptr; }
    /// Mean distance of neighbouring points.
    double GetPointDensity() const { return pointDensity_; }
    /// The plane of points in space.
    const RyGeVector3d& GetPlaneNormal() const { return planeNormal_; }
    const RyGeVector3d& GetPlaneCenter() const { return planeCentre_; }

private:
    Norvane::Ko::ErrorCode LSBSplineFitting(const std::vector<RyGePoint2d>& points, int gridCoefficient,
                                            Norvane::Ko::Progress& progress);
    bool InitFittingCurve(int controlPointCount);
    Norvane::Ko::ErrorCode OptimizeFittingCurve(const std::vector<RyGePoint2d>& points,
                                                const Norvane::Ko::SplineOption& option,
                                                Norvane::Ko::Progress& progress);
    bool endsAtPoints() const;
    Norvane::Ko::ErrorCode SearchControlPointCount(const std::vector<RyGePoint2d>& points,
                                                   const Norvane::Ko::SplineOption& option,
                                                   Norvane::Ko::Progress& progress);

    std::vector<RyGePoint2d> orderedPoints_;
    bool closedCurve_ = false;
    double pointDensity_ = 0.0;
    std::optional<BSplineCurve2d> initCurve_, fitCurve_;
    /// Of the last refinement.
    double meanError_ = 0.0;
    BSplineAux::OptimizationStatus status_{};
    RyGeVector3d planeNormal_, planeCentre_;
};
