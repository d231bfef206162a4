/*
 * Fits a plane through a local record and sets `shape` only at the end, so a fit that fails on
 * collinear points leaves the earlier plane as it was.
 */
#include "norvane/Algorithm/PrimitiveShape/PlanePrimitive.h"

#include <algorithm>
#include <span>

#include "norvane/Algorithm/plane/PlaneBoundary.h"
#include "norvane/core/fitting/PlaneFit.h"

using namespace Norvane::Ko;
using namespace Norvane::Ko::detail;

namespace {

/// Whether all points lie on a line through `centre`, but for rounding. Points that are no numbers do.
bool AreCollinear(std::span<const RyGePoint3d> points, const RyGePoint3d& centre)
{
    constexpr double lineLimit = 1e-7;
    RyGeVector3d farthest;
    for (const RyGePoint3d& p : points) {
        // Comparisons with NaN are false, so such points never become the farthest.
        if ((p - centre).lengthSquared() > farthest.lengthSquared()) farthest = p - centre;
    }
    // The cross product is the distance from the line times the length of `farthest`, so this
    // allows a distance of 1e-7 of that length: 0.000001 for a reach of 10.
    const double widest = lineLimit * farthest.lengthSquared();
    return std::none_of(points.begin(), points.end(), [&](const RyGePoint3d& p) {
        return (p - centre).crossProduct(farthest).length() > widest;
    });
}

}  // namespace

bool PlanePrimitive::ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d*, bool range)
{
    PlaneFitRecord fit;
    FitPlane(fit, points, count);
    if (AreCollinear({points, count}, fit.centre)) return false;

    PlaneInfo info;
    info.centre = fit.centre;
    info.normal = fit.normal;
    if (range) {
        info.points.assign(points, points + count);
        ExtractPlaneBoundary(info, method_);
        // Only the search for the rim needs the points, so they are dropped before the conversion.
        info.points.clear();
    }
    shape = {fit.normal.dotProduct(fit.centre.asVector()), fit.centre, fit.normal, PlaneInfoToPlane(info)};
    return true;
}
