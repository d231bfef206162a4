#include "norvane/Algorithm/plane/PlaneBoundary.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "norvane/Algorithm/plane/BoundaryCurves.h"
#include "norvane/Algorithm/plane/BoundaryPolygons.h"
#include "norvane/Algorithm/plane/BoundaryTrace.h"
#include "norvane/Algorithm/plane/GridBoundaryPoints.h"
#include "norvane/Algorithm/plane/LargestPiece.h"
#include "norvane/Algorithm/plane/PolygonRim.h"
#include "norvane/Algorithm/plane/StraightOutline.h"
#include "norvane/Algorithm/profile/ProfileReconHandler.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/numeric/MeanWithoutStrays.h"
#include "norvane/core/numeric/RandomDraws.h"
#include "norvane/core/operations/PointSpacing.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// Mean distance from a point to its 10 nearest other points, estimated from up to 1000 points.
double MeanSpacing(const std::vector<RyGePoint3d>& points, KNNProducer& index)
{
    constexpr std::size_t mostSamples = 1000;
    std::mt19937& random = SharedRandomEngine();
    random.seed(1);
    std::vector<double> spacings(std::min(mostSamples, points.size()), 0.0);
    std::vector<std::size_t> neighbours;
    for (double& spacing : spacings) {
        const std::size_t i = random() % points.size();
        if (!index.ProduceKNN(i, neighbours, false)) return 0.0;
        for (const std::size_t neighbour : neighbours)
            spacing += points[i].distanceTo(points[neighbour]) / static_cast<double>(neighbours.size());
    }
    return MeanWithoutStrays(spacings);
}

std::vector<RyGePoint3d> BoundaryPolygon(const std::vector<RyGePoint3d>& points, const PlaneInfo& plane,
                                         BoundaryMethod method)
{
    return method == BoundaryMethod::ConcaveHull ? ConcaveHullBoundary(points, plane.normal, plane.centre)
                                                 : ConvexHullBoundary(points, plane.normal, plane.centre);
}

/// Rebuilds the rim as lines and arcs. They keep the order in which they were found when they can't be linked
/// to one way around the plane.
void ReconstructBoundaryCurves(PlaneInfo& plane, std::vector<RyGePoint2d> rim)
{
    ProfileReconOption option;
    option.unify = false;
    option.distanceFactor = 3.0;
    option.regularizeAngle = 10.0;
    ProfileReconHandler profile;
    const ErrorCode result = profile.Reconstruct(std::move(rim), *plane.frame, option);
    plane.curves.clear();
    for (const std::unique_ptr<PrimitiveCurve>& curve : profile.GetReconstructCurves())
        plane.curves.push_back(curve->Clone());
    plane.closed =
        result == ErrorCode::Success && LinkBoundaryCurves(plane.curves, profile.GetCurveSequences());
}

/// How far points may lie outside a rim that holds them: lines and arcs run amid the points along it.
double ToleranceOfRim(double spacing)
{
    return 2.0 * spacing;
}

/// The corners of a polygon, and points between those that lie far apart.
std::vector<RyGePoint2d> PointsAlong(const std::vector<RyGePoint2d>& polygon, double spacing)
{
    constexpr double mostSteps = 1e6;
    std::vector<RyGePoint2d> points;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const RyGeVector2d side = polygon[(i + 1) % polygon.size()] - polygon[i];
        const double steps = std::clamp(std::ceil(side.length() / spacing), 1.0, mostSteps);
        for (double step = 0.0; step < steps; ++step)
            points.push_back(polygon[i] + step / steps * side);
    }
    return points;
}

/// Leaves out points that lie around smaller pieces, or only seemed to lie on the rim: far from a scanner
/// there are gaps all around them.
void KeepPointsNear(const std::vector<RyGePoint2d>& rim, double distance, PlaneInfo& plane)
{
    const std::vector<RyGePoint3d> along = plane.frame->lift(PointsAlong(rim, distance));
    const KNNProducer index(&along);
    std::vector<Neighbour> nearest;
    std::erase_if(plane.boundaryPoints, [&](const RyGePoint3d& p) {
        index.findNearest(p, 1, nearest);
        return !nearest.empty() && nearest.front().squaredDistance > distance * distance;
    });
}

/// Puts the sides of a polygon around `points` in place of curves that don't go around the largest piece. The
/// two sides of a strip a few spacings wide are too close to one another to be told apart as lines.
void CloseBoundary(PlaneInfo& plane, const std::vector<RyGePoint2d>& points, const LargestPiece& piece,
                   double spacing)
{
    constexpr std::size_t neighbours = 40;
    constexpr double smallestShare = 0.85;
    const double tolerance = ToleranceOfRim(spacing);
    std::vector<RyGePoint2d> polygon;
    if (!TraceBoundaryPolygon(points, neighbours, polygon) || !piece.isWithin(polygon, tolerance))
        polygon = piece.outline();
    const double area = AreaWithin(polygon);
    if (!(area > 0.0)) return;
    if (plane.closed) {
        const std::vector<RyGePoint2d> rim = PolygonAlong(plane.curves);
        // One that crosses itself may hold many times the points' area.
        const double share = AreaWithin(rim) / area;
        if (share >= smallestShare && share <= 1.0 / smallestShare && piece.isWithin(rim, tolerance)) {
            KeepPointsNear(rim, 2.0 * tolerance, plane);
            return;
        }
    }
    plane.curves = SidesOfPolygon(polygon, spacing);
    plane.closed = !plane.curves.empty();
    plane.boundaryPoints = plane.frame->lift(PointsAlong(polygon, 2.0 * tolerance));
}

/// Puts the outline of the largest piece in place of a polygon that lost its way among points of uneven
/// density.
void MendPolygon(PlaneInfo& plane, const PlaneFrame& frame, const LargestPiece& piece, double spacing)
{
    if (piece.isWithin(frame.project(plane.boundaryPoints), ToleranceOfRim(spacing))) return;
    plane.boundaryPoints = frame.lift(piece.outline());
    // The frame is left-handed, and polygons run clockwise about the normal.
    std::ranges::reverse(plane.boundaryPoints);
}

}  // namespace

ErrorCode ExtractPlaneBoundary(PlaneInfo& plane, BoundaryMethod method)
{
    constexpr std::size_t fewestPoints = 10, mostPointsOfPolygon = 10000;
    const std::vector<RyGePoint3d>& points = plane.points;
    if (points.size() < fewestPoints) return ErrorCode::Failed;
    const bool isConvex = method == BoundaryMethod::ConvexHull,
               isPolygon = isConvex || method == BoundaryMethod::ConcaveHull,
               isSmall = points.size() < mostPointsOfPolygon;
    if (isPolygon && isSmall) plane.boundaryPoints = BoundaryPolygon(points, plane, method);
    if (isConvex && isSmall) return ErrorCode::Success;

    const PlaneFrame frame(plane.centre, plane.normal);
    const std::vector<RyGePoint2d> projected = frame.project(points);
    KNNProducer index(&points);
    const double spacing = MeanSpacing(points, index);
    std::vector<RyGePoint2d> rim;
    if (!isPolygon || !isSmall) {
        rim = GridBoundaryPoints(projected, spacing, index, !isPolygon);
        plane.frame = frame;
        plane.boundaryPoints = frame.lift(rim);
        if (isPolygon) plane.boundaryPoints = BoundaryPolygon(plane.boundaryPoints, plane, method);
    }
    if (!isPolygon) ReconstructBoundaryCurves(plane, rim);
    if (isConvex || !(spacing > 0.0)) return ErrorCode::Success;

    // As far as the 40 nearest points lie, among which polygons look for their next corner.
    const PointSpacing sparse(index, SpacingBy::ten);
    const double reach = 3.0 * std::max(spacing, sparse.around(PointSpacing::nearlyAll));
    const LargestPiece piece(projected, reach);
    if (isPolygon) {
        MendPolygon(plane, frame, piece, spacing);
    } else {
        CloseBoundary(plane, isSmall ? projected : rim, piece, spacing);
    }
    return ErrorCode::Success;
}

ErrorCode ExtractPlaneBoundaryByMethod(PlaneInfo& plane, double spacing, int mode)
{
    constexpr int rectangle = 3, chain = 4;
    switch (mode) {
        case 0:
            return ExtractPlaneBoundary(plane, BoundaryMethod::Grid);
        case 1:
            return ExtractPlaneBoundary(plane, BoundaryMethod::ConvexHull);
        case 2:
            return ExtractPlaneBoundary(plane, BoundaryMethod::ConcaveHull);
        case rectangle:
        case chain:
            ExtractStraightOutline(plane, spacing, mode == rectangle);
            return ErrorCode::Success;
        default:
            return ErrorCode::Failed;
    }
}

ErrorCode ExtractPlaneBoundaries(std::vector<PlaneInfo>& planes, double spacing, int mode, Progress& progress)
{
    ProgressTicker ticker(progress, planes.size());
    ErrorCode result = ErrorCode::Failed;
    for (std::size_t i = 0; i < planes.size(); ++i) {
        if (ticker.tick(i)) return ErrorCode::Cancelled;
        if (ExtractPlaneBoundaryByMethod(planes[i], spacing, mode) == ErrorCode::Success)
            result = ErrorCode::Success;
    }
    return result;
}

}  // namespace Norvane::Ko
