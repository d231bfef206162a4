#include "norvane/Algorithm/BSpline/BSplineFittingHandler.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "norvane/Algorithm/BSpline/ControlPointAdaptation.h"
#include "norvane/Algorithm/BSpline/LeastSquaresCurve.h"
#include "norvane/Algorithm/BSpline/PointsOrdering.h"
#include "norvane/Algorithm/BSpline/Strokes.h"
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
    Progress first, refinement;
    progress.createSubProgress(0.1, first);
    const ErrorCode code = LSBSplineFitting(points, option.gridCoefficient, first);
    if (code != ErrorCode::Success) return code;
    progress.createSubProgress(0.9, refinement);
    return option.searchControlPointCount ? SearchControlPointCount(option, refinement)
                                          : OptimizeFittingCurve(option, refinement);
}

ErrorCode BSplineFittingHandler::LSBSplineFitting(const std::vector<RyGePoint2d>& points, int gridCoefficient,
                                                  Progress& progress)
{
    constexpr int fewestControlPoints = 5, fewestToThin = 8;
    const ProgressTicker completion(progress, 1);
    initCurve_.reset();
    refined_.reset();
    const auto isFinite = [](const RyGePoint2d& p) { return std::isfinite(p.x) && std::isfinite(p.y); };
    if (!std::ranges::all_of(points, isFinite)) return ErrorCode::InvalidInput;
    points_ = points;
    pointDensity_ = EstimatePointSpacing2d(points);

    const bool isOrdered = orderPoints(gridCoefficient);
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    if (!isOrdered) return ErrorCode::Failed;

    const int count = static_cast<int>(orderedPoints_.size());
    const int thinned = static_cast<int>(count * settings_.controlPointRatio);
    const int controlPointCount = thinned < fewestToThin ? count : thinned;
    if (controlPointCount < fewestControlPoints || !InitFittingCurve(controlPointCount))
        return ErrorCode::Failed;
    return progress.isCancelled() ? ErrorCode::Cancelled : ErrorCode::Success;
}

/// False when no order leads past nearly all points.
bool BSplineFittingHandler::orderPoints(int gridCoefficient)
{
    constexpr int fewestSteps = 8, widestGap = 100;
    if (gridCoefficient < 1) gridCoefficient = SplineOption{}.gridCoefficient;
    // Where points lie at random, some gaps are several times as wide as the others.
    const std::vector<RyGePoint2d> distinct = DistinctPoints(points_);
    const int affordable = std::min(static_cast<int>(distinct.size()) / fewestSteps, widestGap);
    const int widest = std::max(gridCoefficient, affordable);
    for (int count = gridCoefficient; count <= widest; count += std::max(count / 2, 1)) {
        PointsOrdering ordering(distinct);
        ordering.SetGridCoeff(count);
        ordering.Order();
        const std::unique_ptr<std::vector<RyGePoint2d>> ordered(ordering.GetOrderedPoint());
        if (!ordering.IsComplete()) continue;
        orderedPoints_ = std::move(*ordered);
        // The curve runs against the order.
        std::ranges::reverse(orderedPoints_);
        closedCurve_ = ordering.IsCurveClosed();
        return true;
    }
    return false;
}

bool BSplineFittingHandler::InitFittingCurve(int controlPointCount)
{
    initCurve_ =
        BSplineAux::SplineCurveLeastSquares(orderedPoints_, settings_.order, controlPointCount, closedCurve_);
    return initCurve_.has_value();
}

BSplineAux::RefinementLimits BSplineFittingHandler::limitsFor(const SplineOption& option) const
{
    constexpr double shareOfDensity = 0.025 * 0.005;
    return {.maxIterations = option.maxIterations,
            .changeThreshold =
                settings_.densityTolerances ? shareOfDensity * pointDensity_ : option.changeTolerance,
            .fairingWeight = option.fairingWeight};
}

ErrorCode BSplineFittingHandler::keep(std::optional<RefinedCurve> refined, const Progress& progress)
{
    if (progress.isCancelled()) refined.reset();
    refined_ = std::move(refined);
    if (refined_) return ErrorCode::Success;
    return progress.isCancelled() ? ErrorCode::Cancelled : ErrorCode::Failed;
}

ErrorCode BSplineFittingHandler::OptimizeFittingCurve(const SplineOption& option, Progress& progress)
{
    const ProgressTicker completion(progress, 1);
    if (!initCurve_) return ErrorCode::Failed;
    return keep(BSplineAux::RefineCurve(*initCurve_, points_, limitsFor(option), progress), progress);
}

ErrorCode BSplineFittingHandler::CPA_SDMFitting(const SplineOption& option, Progress& progress)
{
    const ProgressTicker completion(progress, 1);
    if (!initCurve_) return ErrorCode::Failed;
    return keep(
        BSplineAux::AdaptControlPoints(*initCurve_, points_, limitsFor(option), pointDensity_, progress),
        progress);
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
    return PlanarPoint(refined_->curve.controlPoints.front()).distanceTo(orderedPoints_.front()) <=
               farthest &&
           PlanarPoint(refined_->curve.controlPoints.back()).distanceTo(orderedPoints_.back()) <= farthest;
}

/// Looks for the fewest control points with which the curve comes near enough to the points, by halving.
/// Keeps the nearest curve when none does.
ErrorCode BSplineFittingHandler::SearchControlPointCount(const SplineOption& option, Progress& progress)
{
    int tooFew = settings_.order, enough = static_cast<int>(orderedPoints_.size());
    std::optional<RefinedCurve> best;
    bool isNear = false;
    do {
        Progress attempt(progress, 1.0 / std::log2(orderedPoints_.size() + 2.0));
        const int count = initCurve_->controlPointCount();
        const ErrorCode code = OptimizeFittingCurve(option, attempt);
        if (code != ErrorCode::Success) return code;
        if (refined_->status == OptimizationStatus::BelowThreshold && endsAtPoints()) {
            enough = count;
            best = refined_;
            isNear = true;
        } else {
            tooFew = count;
            if (!isNear && (!best || refined_->meanError < best->meanError)) best = refined_;
        }
    } while (enough - tooFew > 1 && InitFittingCurve((tooFew + enough) / 2));
    refined_ = best;
    return ErrorCode::Success;
}

double BSplineFittingHandler::ComputePDError(const RyGePoint2d& point, const RyGePoint2d& foot)
{
    return (foot - point).lengthSquared();
}

double BSplineFittingHandler::ComputeSDError(const RyGePoint2d& point, const RyGePoint2d& foot,
                                             double distance, const RyGeVector2d& tangent,
                                             const RyGeVector2d& normal, double radius)
{
    const RyGeVector2d residual = foot - point;
    const double across = residual.dotProduct(normal), along = residual.dotProduct(tangent);
    return across * across + (distance < 0.0 ? distance / (distance - radius) * along * along : 0.0);
}

std::vector<bool> BSplineFittingHandler::FindZeroLines(const DoubleMatrix& system, double tolerance)
{
    std::vector<bool> isZero(system.rows(), true);
    for (int i = 0; i < system.rows(); ++i) {
        for (int j = 0; j < system.cols(); ++j)
            isZero[i] = isZero[i] && !(std::abs(system(i, j)) > tolerance);
    }
    return isZero;
}
