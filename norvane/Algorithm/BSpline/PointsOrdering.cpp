/*
 * Both ways of ordering run over the same input, either the caller's list or the projection that
 * the constructor for points in space makes. Order fills the grid, the sub-grids, the closed flag
 * and the ordered list, and IsComplete later reads the first two. MLSOrdering replaces the closed
 * flag and the ordered list but not the grid, so IsComplete still judges the last Order after it.
 */
#include "norvane/Algorithm/BSpline/PointsOrdering.h"

#include <utility>

#include "norvane/Algorithm/BSpline/ClassifyGrids.h"
#include "norvane/Algorithm/BSpline/MovingLeastSquaresOrdering.h"
#include "norvane/Algorithm/BSpline/OrderingPath.h"
#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/numeric/PlaneFrame.h"

using namespace Norvane::Ko::detail;

PointsOrdering::PointsOrdering(const std::vector<RyGePoint3d>& points)
{
    // No plane is fitted without points; an ordering then runs over the empty projected_.
    if (points.empty()) return;
    PlaneFitRecord plane;
    FitPlaneToPoints(plane, points, points.size());
    planeNormal_ = plane.normal;
    planeCentre_ = plane.centre.asVector();
    // Measured from the origin and not from the centre, so that parallel planes share their coordinates.
    projected_ = PlaneFrame(RyGeOrigin3d, planeNormal_).project(points);
}

bool PointsOrdering::Order()
{
    grid_ = ClassifyGrids(points(), gridCoefficient_);
    OrderingPath path = GridOrdering(points(), grid_);
    subGrids_ = std::move(path.subGrids);
    closed_ = path.closed;
    ordered_ = new std::vector<RyGePoint2d>(std::move(path.points));
    return true;
}

bool PointsOrdering::IsComplete() const
{
    constexpr double nearlyAll = 0.9;
    return ShareNearPath(subGrids_, grid_) >= nearlyAll;
}

bool PointsOrdering::MLSOrdering()
{
    std::optional<CurveWalk> walk = WalkAlongCurve(points(), gridCoefficient_);
    if (!walk) return false;
    thinned_ = std::move(walk->thinned);
    closed_ = walk->closed;
    ordered_ = new std::vector<RyGePoint2d>(std::move(walk->ordered));
    return true;
}
