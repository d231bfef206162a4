#pragma once

#include <optional>
#include <vector>

#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"
#include "norvane/Algorithm/BSpline/SquaredDistanceFit.h"
#include "norvane/Export.h"
#include "norvane/api/Splines.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/numeric/DoubleMatrix.h"

/// What `SplineOption` leaves to the fitter.
struct BSplineFitterSettings {
    int order = 4;
    /// Control points of the first curve for each point that has its place in the order.
    double controlPointRatio = 0.5;
    /// Whether the point spacing tells when a refinement ends. Otherwise the change tolerance of the option
    /// does.
    bool densityTolerances = true;
};

/// Fits one open or closed B-spline to scattered points along a curve. The points are put in order, a first
/// curve is drawn through them, and that is moved as close to all of them as it goes.
class NORVANE_API BSplineFittingHandler {
public:
    explicit BSplineFittingHandler(const BSplineFitterSettings& settings = {}) : settings_(settings) {}

    /// Failed for too few points to tell a curve, InvalidInput when one is not finite or beyond 1e50, and for
    /// an order below 2 or a ratio that is none. Without success there is no curve.
    Norvane::Ko::ErrorCode BSplineFitting(const std::vector<RyGePoint2d>& points,
                                          const Norvane::Ko::SplineOption& option,
                                          Norvane::Ko::Progress& progress);
    /// The same in the plane that is nearest to the points.
    Norvane::Ko::ErrorCode BSplineFitting(const std::vector<RyGePoint3d>& points,
                                          const Norvane::Ko::SplineOption& option,
                                          Norvane::Ko::Progress& progress);

    // The same step by step: the first one, and then one of the others.

    /// Puts the points in order and draws the first curve.
    Norvane::Ko::ErrorCode LSBSplineFitting(const std::vector<RyGePoint2d>& points, int gridCoefficient,
                                            Norvane::Ko::Progress& progress);
    /// Draws the first curve anew, with another number of control points. False when there is none.
    bool InitFittingCurve(int controlPointCount);
    /// Moves the first curve as close to the points as it goes.
    Norvane::Ko::ErrorCode OptimizeFittingCurve(const Norvane::Ko::SplineOption& option,
                                                Norvane::Ko::Progress& progress);
    /// The same, with more control points where the curve is still far from the points, and fewer where it
    /// needs none.
    Norvane::Ko::ErrorCode CPA_SDMFitting(const Norvane::Ko::SplineOption& option,
                                          Norvane::Ko::Progress& progress);

    /// The last results; null without one.
    const BSplineCurve2d* GetInitCurve() const { return initCurve_ ? &*initCurve_ : nullptr; }
    const BSplineCurve2d* GetFitCurve() const { return refined_ ? &refined_->curve : nullptr; }
    /// Whether that curve came near enough to the points, or else why it was moved no further. Nothing
    /// without one.
    std::optional<BSplineAux::OptimizationStatus> GetFitStatus() const
    {
        return refined_ ? std::optional(refined_->status) : std::nullopt;
    }
    /// Mean distance of neighbouring points.
    double GetPointDensity() const { return pointDensity_; }
    /// The plane of points in space.
    const RyGeVector3d& GetPlaneNormal() const { return planeNormal_; }
    const RyGeVector3d& GetPlaneCenter() const { return planeCentre_; }

    // Measures of the fit, for hosts that go about it in their own way.

    /// The squared distance of a point from the place of the curve that is closest to it.
    static double ComputePDError(const RyGePoint2d& point, const RyGePoint2d& foot);
    /// The same for a curve that may still move: a distance along it hardly counts. Tangent and normal have
    /// length 1, and `distance` is negative on the side to which the normal doesn't point.
    static double ComputeSDError(const RyGePoint2d& point, const RyGePoint2d& foot, double distance,
                                 const RyGeVector2d& tangent, const RyGeVector2d& normal, double radius);
    /// The rows of a system without any entry above `tolerance`: the unknowns that no point has a say in.
    static std::vector<bool> FindZeroLines(const DoubleMatrix& system, double tolerance);

private:
    Norvane::Ko::ErrorCode fitOnce(const std::vector<RyGePoint2d>& points,
                                   const Norvane::Ko::SplineOption& option, Norvane::Ko::Progress& progress);
    bool orderPoints(int gridCoefficient);
    bool orderByClusters(const std::vector<RyGePoint2d>& points, int gridCoefficient, int widestGap);
    bool orderAlongGrid(const std::vector<RyGePoint2d>& points, int gridCoefficient, int widestGap);
    BSplineAux::RefinementLimits limitsFor(const Norvane::Ko::SplineOption& option) const;
    Norvane::Ko::ErrorCode keep(std::optional<BSplineAux::RefinedCurve> refined,
                                const Norvane::Ko::Progress& progress);
    bool endsAtPoints() const;
    Norvane::Ko::ErrorCode SearchControlPointCount(const Norvane::Ko::SplineOption& option,
                                                   Norvane::Ko::Progress& progress);

    BSplineFitterSettings settings_;
    std::vector<RyGePoint2d> points_, orderedPoints_;
    bool closedCurve_ = false;
    double pointDensity_ = 0.0;
    double neighbourReach_ = 0.0;  // how far the nearest neighbours of a point reach on average
    double firstCluster_ = 2.0;    // how wide clusters are at first, in reaches
    std::optional<BSplineCurve2d> initCurve_;
    std::optional<BSplineAux::RefinedCurve> refined_;
    RyGeVector3d planeNormal_, planeCentre_;
};
