#include "norvane/Algorithm/BSpline/BSplineFittingHandler.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "norvane/Algorithm/BSpline/LeastSquaresCurve.h"
#include "norvane/Algorithm/BSpline/PointsOrdering.h"
#include "norvane/Algorithm/profile/ProfilePoints.h"
#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/numeric/PlaneFrame.h"

using namespace Norvane::Ko::detail;
using BSplineAux::OptimizationStatus;
using BSplineAux::PlanarPoint;
using BSplineAux::RefinedCurve;
using Norvane::Ko::ErrorCode;
using Norvane::Ko::Progress;
using Norvane::Ko::ProgressTicker;
using Norvane::Ko::SplineOption;

namespace {

constexpr int curveOrder = 4;

}  // namespace

ErrorCode BSplineFittingHandler::BSplineFitting(const std::vector<RyGePoint3d>& points,
                                                const SplineOption& option, Progress& progress)
{
    PlaneFitRecord plane;
    FitPlaneToPoints(plane, points, points.size());
    planeNormal_ = plane.normal;
    planeCentre_ = plane.centre.asVector();
    // Measured from the origin, so that points in the plane z = 0 keep their coordinates.
    const PlaneFrame frame(RyGeOrigin3d, plane.normal);
    std::vector<RyGePoint2d> projected;
    for (const RyGePoint3d& p : points)
        projected.push_back({frame.v.dotProduct(p.asVector()), frame.u.dotProduct(p.asVector())});
    return BSplineFitting(projected, option, progress);
}

ErrorCode BSplineFittingHandler::BSplineFitting(const std::vector<RyGePoint2d>& points,
                                                const SplineOption& option, Progress& progress)
{
    const ProgressTicker completion(progress, 1);
    fitCurve_.reset();
    initCurve_.reset();
    const auto isFinite = [](const RyGePoint2d& p) { return std::isfinite(p.x) && std::isfinite(p.y); };
    if (!std::ranges::all_of(points, isFinite)) return ErrorCode::InvalidInput;

    Progress first, refinement;
    progress.createSubProgress(0.1, first);
    const ErrorCode code = LSBSplineFitting(points, option.gridCoefficient, first);
    if (code != ErrorCode::Success) return code;
    progress.createSubProgress(0.9, refinement);
    pointDensity_ = EstimatePointSpacing2d(points);
    return option.searchControlPointCount ? SearchControlPointCount(points, option, refinement)
                                          : OptimizeFittingCurve(points, option, refinement);
}

/// Puts the points in order and draws the first curve.
ErrorCode BSplineFittingHandler::LSBSplineFitting(const std::vector<RyGePoint2d>& points, int gridCoefficient,
                                                  Progress& progress)
{
    constexpr int fewestControlPoints = 5, fewestToThin = 8;
    const ProgressTicker completion(progress, 1);
    PointsOrdering ordering(points);
    ordering.SetGridCoeff(gridCoefficient);
    ordering.Order();
    const std::unique_ptr<std::vector<RyGePoint2d>> ordered(ordering.GetOrderedPoint());
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    orderedPoints_ = std::move(*ordered);
    // The curve runs against the order.
    std::ranges::reverse(orderedPoints_);
    closedCurve_ = ordering.IsCurveClosed();

    const int count = static_cast<int>(orderedPoints_.size());
    const int controlPointCount = count / 2 < fewestToThin ? count : count / 2;
    if (controlPointCount < fewestControlPoints || !InitFittingCurve(controlPointCount))
        return ErrorCode::Failed;
    return progress.isCancelled() ? ErrorCode::Cancelled : ErrorCode::Success;
}

bool BSplineFittingHandler::InitFittingCurve(int controlPointCount)
{
    initCurve_ =
        BSplineAux::SplineCurveLeastSquares(orderedPoints_, curveOrder, controlPointCount, closedCurve_);
    return initCurve_.has_value();
}

/// Moves the first curve as close to the points as it goes.
ErrorCode BSplineFittingHandler::OptimizeFittingCurve(const std::vector<RyGePoint2d>& points,
                                                      const SplineOption& option, Progress& progress)
{
    constexpr double shareOfDensity = 0.025 * 0.005;
    const ProgressTicker completion(progress, 1);
    const std::optional<RefinedCurve> refined =
        BSplineAux::RefineCurve(*initCurve_, points,
                                {.maxIterations = option.maxIterations,
                                 .changeThreshold = shareOfDensity * pointDensity_,
                                 .fairingWeight = option.fairingWeight},
                                progress);
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    if (!refined) return ErrorCode::Failed;
    fitCurve_ = refined->curve;
    meanError_ = refined->meanError;
    status_ = refined->status;
    return ErrorCode::Success;
}

/// Whether the curve ends where its points do. With too few control points it may run on beyond them.
bool BSplineFittingHandler::endsAtPoints() const
{
    constexpr double mostSteps = 3.0;
    if (closedCurve_) return true;
    double length = 0.0;
    for (std::size_t i = 1; i < orderedPoints_.size(); ++i)
        length += orderedPoints_[i].distanceTo(orderedPoints_[i - 1]);
    const double farthest = mostSteps * length / static_cast<double>(orderedPoints_.size() - 1);
    return PlanarPoint(fitCurve_->controlPoints.front()).distanceTo(orderedPoints_.front()) <= farthest &&
           PlanarPoint(fitCurve_->controlPoints.back()).distanceTo(orderedPoints_.back()) <= farthest;
}

/// Looks for the fewest control points with which the curve comes near enough to the points, by halving.
/// Keeps the nearest curve when none does.
ErrorCode BSplineFittingHandler::SearchControlPointCount(const std::vector<RyGePoint2d>& points,
                                                         const SplineOption& option, Progress& progress)
{
    int tooFew = curveOrder, enough = static_cast<int>(orderedPoints_.size());
    std::optional<BSplineCurve2d> best;
    double leastError = HUGE_VAL;
    bool isNear = false;
    do {
        Progress attempt;
        progress.createSubProgress(1.0 / std::log2(orderedPoints_.size() + 2.0), attempt);
        const int count = initCurve_->controlPointCount();
        const ErrorCode code = OptimizeFittingCurve(points, option, attempt);
        if (code == ErrorCode::Cancelled) fitCurve_.reset();
        if (code != ErrorCode::Success) return code;
        if (status_ == OptimizationStatus::BelowThreshold && endsAtPoints()) {
            enough = count;
            best = fitCurve_;
            isNear = true;
        } else {
            tooFew = count;
            if (!isNear && meanError_ < leastError) {
                best = fitCurve_;
                leastError = meanError_;
            }
        }
    } while (enough - tooFew > 1 && InitFittingCurve((tooFew + enough) / 2));
    fitCurve_ = best;
    return ErrorCode::Success;
}
