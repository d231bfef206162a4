#include "norvane/Algorithm/BSpline/BSplineFittingHandler.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <utility>

#include "norvane/Algorithm/BSpline/ClassifyGrids.h"
#include "norvane/Algorithm/BSpline/ClusterOrdering.h"
#include "norvane/Algorithm/BSpline/ControlPointAdaptation.h"
#include "norvane/Algorithm/BSpline/CurveKnots.h"
#include "norvane/Algorithm/BSpline/KnotVectors.h"
#include "norvane/Algorithm/BSpline/LeastSquaresCurve.h"
#include "norvane/Algorithm/BSpline/PointsOrdering.h"
#include "norvane/Algorithm/BSpline/StrayingCurve.h"
#include "norvane/Algorithm/BSpline/Strokes.h"
#include "norvane/Algorithm/profile/ProfilePoints.h"
#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/numeric/Diagonal.h"
#include "norvane/core/numeric/IsCoordinate.h"
#include "norvane/core/numeric/PlaneFrame.h"

using namespace Norvane::Ko::detail;
using BSplineAux::PlanarPoint;
using BSplineAux::RefinedCurve;
using Norvane::Ko::ErrorCode;
using Norvane::Ko::Progress;
using Norvane::Ko::ProgressTicker;
using Norvane::Ko::SplineOption;

namespace {

constexpr int fewestControlPoints = 5;
/// How wide the first clusters are where bends are tight, in reaches.
constexpr double narrowCluster = 0.7;

/// The next larger number of neighbours to try.
int Wider(int neighbourCount)
{
    return neighbourCount + std::max(neighbourCount / 2, 1);
}

/// Cuts off what runs on beyond the last points at either end, where nothing holds the curve.
void EndAtPoints(RefinedCurve& refined)
{
    constexpr double smallestCut = 1e-5;
    BSplineCurve2d& curve = refined.curve;
    if (curve.periodic) return;
    const double start = curve.startParam(), end = curve.endParam();
    const auto [first, last] = std::ranges::minmax(refined.footParams);
    if (first - start < smallestCut && end - last < smallestCut) return;
    const std::optional<BSplineCurve2d> part = BSplineAux::SplineCurveExtract(curve, first, last);
    if (!part) return;
    curve = *part;
    curve.knots = BSplineAux::SplineKnotMapped(curve.knots, curve.startParam(), curve.endParam(), start, end);
    for (double& param : refined.footParams)
        param = std::lerp(start, end, (param - first) / (last - first));
}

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
    const ErrorCode code = fitOnce(points, option, progress);
    if (code != ErrorCode::Success || refined_->status == BSplineAux::OptimizationStatus::BelowThreshold)
        return code;

    // Wide clusters pass over noise, but also over tight bends. Narrower ones tell which of them it was:
    // noise keeps the curve as far off.
    constexpr double muchNearer = 0.25;  // errors are squares
    BSplineFittingHandler finer = *this;
    finer.firstCluster_ = narrowCluster;
    SplineOption onlyFirstCurve = option;
    onlyFirstCurve.maxIterations = 0;
    onlyFirstCurve.searchControlPointCount = false;
    Progress rest(progress, 0.0);
    const auto isMuchNearer = [&](const SplineOption& how) {
        return finer.fitOnce(points, how, rest) == ErrorCode::Success &&
               finer.refined_->meanError < muchNearer * refined_->meanError;
    };
    if (isMuchNearer(onlyFirstCurve) && isMuchNearer(option)) {
        finer.firstCluster_ = firstCluster_;
        *this = std::move(finer);
    }
    if (!progress.isCancelled()) return code;
    refined_.reset();
    return ErrorCode::Cancelled;
}

ErrorCode BSplineFittingHandler::fitOnce(const std::vector<RyGePoint2d>& points, const SplineOption& option,
                                         Progress& progress)
{
    const ProgressTicker completion(progress, 1);
    Progress first, refinement;
    progress.createSubProgress(0.1, first);
    ErrorCode code = LSBSplineFitting(points, option.gridCoefficient, first);
    if (code != ErrorCode::Success) return code;
    progress.createSubProgress(0.9, refinement);
    code = option.searchControlPointCount ? SearchControlPointCount(option, refinement)
                                          : OptimizeFittingCurve(option, refinement);
    if (code != ErrorCode::Success ||
        !BSplineAux::TurnsBackAwayFromPoints(refined_->curve, points_, neighbourReach_))
        return code;
    refined_.reset();
    return ErrorCode::Failed;
}

ErrorCode BSplineFittingHandler::LSBSplineFitting(const std::vector<RyGePoint2d>& points, int gridCoefficient,
                                                  Progress& progress)
{
    constexpr int fewestToThin = 8;
    const ProgressTicker completion(progress, 1);
    initCurve_.reset();
    refined_.reset();
    const auto isPlace = [](const RyGePoint2d& p) { return IsCoordinate(p.x) && IsCoordinate(p.y); };
    const double mostControlPoints = settings_.controlPointRatio * static_cast<double>(points.size());
    if (!std::ranges::all_of(points, isPlace) || settings_.order < 2 ||
        !(std::abs(mostControlPoints) <= std::numeric_limits<int>::max()))
        return ErrorCode::InvalidInput;
    pointDensity_ = EstimatePointSpacing2d(points);
    // Points that follow each other lie at neighbouring places of the curve, which are found faster.
    points_ = points;
    std::ranges::sort(points_, {}, [](const RyGePoint2d& p) { return std::pair(p.y, p.x); });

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
    const std::vector<RyGePoint2d> distinct = DistinctPoints(points_);
    gridCoefficient = std::min(gridCoefficient, static_cast<int>(distinct.size()));
    const int affordable = std::min(static_cast<int>(distinct.size()) / fewestSteps, widestGap);
    neighbourReach_ = MeanReach(distinct, gridCoefficient);
    return orderByClusters(distinct, gridCoefficient, affordable) ||
           orderAlongGrid(distinct, gridCoefficient, affordable);
}

/// For all but the shortest curves, whatever gaps they have.
bool BSplineFittingHandler::orderByClusters(const std::vector<RyGePoint2d>& points, int gridCoefficient,
                                            int widestGap)
{
    // Clusters are to be wider than the band, which may be any number of points wide. Few and large ones no
    // longer tell where a curve runs, but those of a short curve in a thin line are just that.
    constexpr double growth = 1.4, widest = 6.0, largestShare = 0.1;
    const double reach = neighbourReach_;
    if (!(reach > 0.0)) return false;
    // Half of the neighbours of a point in a thin line lie on each side of it.
    const double gap = widestGap * 2.0 / (gridCoefficient + 1) * reach;
    const double widestStep = std::max(widest * reach, largestShare * DiagonalAround(points));
    for (double step = firstCluster_ * reach; step <= widestStep; step *= growth) {
        std::optional<CurveOrder> order = OrderByClusters(points, step, std::max(gap, 2.0 * step));
        if (!order || order->points.size() < fewestControlPoints) continue;
        orderedPoints_ = std::move(order->points);
        closedCurve_ = order->closed;
        return true;
    }
    return false;
}

/// For the shortest curves, and those that turn too sharply beside a crossing. Wider cells reach across gaps.
bool BSplineFittingHandler::orderAlongGrid(const std::vector<RyGePoint2d>& points, int gridCoefficient,
                                           int widestGap)
{
    for (int count = gridCoefficient; count <= std::max(gridCoefficient, widestGap); count = Wider(count)) {
        PointsOrdering ordering(points);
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
    // Errors are squares: 0.001 square metres where neighbours are 0.2 m apart on average.
    constexpr double nearEnough = 0.025;
    // One point in a million that lies more than its spacing off, as at an end that the curve doesn't reach.
    constexpr double smallChange = 1e-6;
    // The parameter runs from 0 to 1 however long the curve is, so that the same bends weigh the more, the
    // more of them there are. As many control points as these lose a thousandth of the tightest wave that
    // they can follow; longer curves are to lose no more.
    constexpr double fewControlPoints = 10.0;

    const double square = pointDensity_ * pointDensity_;
    const double share = std::min(1.0, fewControlPoints / initCurve_->controlPointCount());
    return {.maxIterations = option.maxIterations,
            .errorThreshold = nearEnough * square,
            .changeThreshold = settings_.densityTolerances ? smallChange * square : option.changeTolerance,
            .fairingWeight = option.fairingWeight * share * share * share};
}

ErrorCode BSplineFittingHandler::keep(std::optional<RefinedCurve> refined, const Progress& progress)
{
    if (progress.isCancelled()) refined.reset();
    if (refined) EndAtPoints(*refined);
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
ErrorCode BSplineFittingHandler::SearchControlPointCount(const SplineOption& option, Progress& progress)
{
    // Noise keeps every curve off the points: then one is near enough that is hardly farther off than the
    // first.
    constexpr double hardlyFarther = 1.1;
    int tooFew = settings_.order, enough = initCurve_->controlPointCount();
    double nearEnough = limitsFor(option).errorThreshold;
    std::optional<RefinedCurve> best;
    do {
        Progress attempt(progress, 1.0 / std::log2(orderedPoints_.size() + 2.0));
        const int count = initCurve_->controlPointCount();
        const ErrorCode code = OptimizeFittingCurve(option, attempt);
        if (code != ErrorCode::Success) return code;
        if (!best) nearEnough = std::max(nearEnough, hardlyFarther * refined_->meanError);
        if (!best || (refined_->meanError <= nearEnough && endsAtPoints())) {
            enough = count;
            best = refined_;
        } else {
            tooFew = count;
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
