/*
 * Fits a line or plane through the centroid of a point set and tells whether all points lie on it.
 * The summed products of the deviations form a symmetric matrix whose eigenvectors are the
 * principal axes: the line takes the axis of greatest spread, the plane starts from that of least
 * spread. Both fits write their output before testing the distances, so it is changed even when
 * the answer is false, but not for an empty set or a failed decomposition.
 */
#include "norvane/geometry/kernel/PointSetStatistics.h"

#include <algorithm>

#include "norvane/geometry/lines/RyGeImpLinearEnt3d.h"
#include "norvane/geometry/numeric/SymmetricEigen.h"
#include "norvane/geometry/planes/PlaneIntersections.h"

namespace Norvane::Ko::detail {

RyGePoint3d PointSetCentroid(const RyArray<RyGePoint3d>& points)
{
    if (points.isEmpty()) return {};
    // Seen from the first of them, points in map coordinates lose no digits.
    const RyGePoint3d& first = points[0];
    RyGeVector3d sum;
    for (const RyGePoint3d& p : points)
        sum += p - first;
    return first + 1.0 / points.logicalLength() * sum;
}

std::optional<PrincipalAxes> PrincipalAxesOf(const RyArray<RyGePoint3d>& points)
{
    PrincipalAxes result;
    result.centroid = PointSetCentroid(points);
    DoubleMatrix scatter(3, 3);
    for (const RyGePoint3d& p : points) {
        const RyGeVector3d d = p - result.centroid;
        const double deviation[] = {d.x, d.y, d.z};
        for (int i = 0; i < 3; ++i) {
            for (int j = 0; j < 3; ++j)
                scatter(i, j) += deviation[i] * deviation[j];
        }
    }
    DoubleVector spreads;
    // The decomposition replaces `scatter` by the axes, one per column. For x = 0, 2, 4 on the X
    // axis the deviations are -2, 0, 2, so the spread is 8 along it and 0 across.
    if (!DecomposeSymmetric(scatter, spreads)) return std::nullopt;
    for (int k = 0; k < 3; ++k) {
        result.axes[k] = {scatter(0, k), scatter(1, k), scatter(2, k)};
        result.spreads[k] = spreads[k];
    }
    return result;
}

bool FitLineToPoints(const RyArray<RyGePoint3d>& points, RyGeImpLinearEnt3d& line, double tol)
{
    const std::optional<PrincipalAxes> principal = PrincipalAxesOf(points);
    if (points.isEmpty() || !principal) return false;
    const auto& [centroid, axes, spreads] = *principal;
    line.set(centroid, axes[std::max_element(spreads.begin(), spreads.end()) - spreads.begin()], false,
             false);
    return std::all_of(points.begin(), points.end(),
                       [&](const RyGePoint3d& p) { return line.distanceToPoint(p) <= tol; });
}

bool IsPointSetPlanar(const RyArray<RyGePoint3d>& points, RyGeImpPlanarEnt& plane, double tol)
{
    const std::optional<PrincipalAxes> principal = PrincipalAxesOf(points);
    if (points.isEmpty() || !principal) return false;
    const auto& [centroid, axes, spreads] = *principal;
    const RyGeVector3d& least = axes[std::min_element(spreads.begin(), spreads.end()) - spreads.begin()];
    // Squares lose half of the digits, and the plane of a long flat curve with them. How much it is tilted
    // shows along the axes.
    RyGeVector3d normal = least;
    for (const RyGeVector3d& axis : axes) {
        if (&axis == &least) continue;
        double squares = 0.0, rise = 0.0;
        for (const RyGePoint3d& p : points) {
            const double along = (p - centroid).dotProduct(axis);
            squares += along * along;
            rise += along * (p - centroid).dotProduct(least);
        }
        // The quotient is the least squares slope against this axis: heights -0.01, 0, 0.01 at
        // -10, 0, 10 give 0.2 / 200 = 0.001, and the normal tips back by that much. Points without
        // extent along the axis have no slope, and the normal stays.
        if (squares > 0.0) normal -= rise / squares * axis;
    }
    SetPlaneOriginNormal(plane, centroid, normal);
    return std::all_of(points.begin(), points.end(), [&](const RyGePoint3d& p) {
        return std::abs(SignedDistanceToPlane(plane, p)) <= tol;
    });
}

bool IsWeightedPointSetPlanar(const RyArray<RyGePoint3d>& weightedPoints, const RyArray<double>& weights,
                              RyGeImpPlanarEnt& plane, double tol)
{
    RyArray<RyGePoint3d> points = weightedPoints;
    for (int i = 0; i < points.logicalLength(); ++i) {
        const auto& [x, y, z] = weightedPoints[i];
        // No weight may be zero. For example, (4, 6, 2) with weight 2 is the point (2, 3, 1).
        points[i] = {x / weights[i], y / weights[i], z / weights[i]};
    }
    return IsPointSetPlanar(points, plane, tol);
}

}  // namespace Norvane::Ko::detail
