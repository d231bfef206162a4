/*
 * Sets up left-handed axes on a plane and carries points between space and plane coordinates. Both
 * constructors first choose a horizontal `u` from the azimuth of the normal and derive `v` from
 * it, so the order of these steps matters.
 */
#include "norvane/core/numeric/PlaneFrame.h"

#include <cmath>

#include "norvane/core/numeric/Angles.h"

namespace Norvane::Ko::detail {

PlaneFrame::PlaneFrame(const RyGePoint3d& o, const RyGeVector3d& unitNormal) : origin(o), w(unitNormal)
{
    // Near the poles the azimuth counts as 0, so that the noise of a level plane's normal doesn't turn its
    // frame.
    const double azimuth = AzimuthOfUnitVector(unitNormal);
    u = {-std::sin(azimuth), std::cos(azimuth), 0.0};
    // With the azimuth taken as 0, `u` need not be perpendicular to a slightly tilted normal.
    // Removing its part along `w` restores the right angle.
    u = (u - u.dotProduct(w) * w).normalized();
    v = u.crossProduct(w);
}

PlaneFrame::PlaneFrame(const RyGePoint3d& o, const DirectionAngles& normal)
    : origin(o), u{-std::sin(normal.azimuth), std::cos(normal.azimuth), 0.0}, w(DirectionOfAngles(normal))
{
    v = u.crossProduct(w);
}

PlaneFrame PlaneFrame::diagonal() const
{
    PlaneFrame result = *this;
    // Both new axes come from the old `u` and `v`. Their order keeps the frame left-handed, with
    // `origin` and `w` unchanged.
    result.u = (u + v).normalized();
    result.v = (v - u).normalized();
    return result;
}

std::vector<RyGePoint2d> PlaneFrame::project(const std::vector<RyGePoint3d>& points) const
{
    std::vector<RyGePoint2d> projected;
    projected.reserve(points.size());
    for (const RyGePoint3d& p : points)
        projected.push_back(project(p));
    return projected;
}

std::vector<RyGePoint3d> PlaneFrame::lift(const std::vector<RyGePoint2d>& points) const
{
    std::vector<RyGePoint3d> lifted;
    lifted.reserve(points.size());
    for (const RyGePoint2d& p : points)
        lifted.push_back(lift(p));
    return lifted;
}

void PlaneFrame::writeTransform(double (&matrix)[16]) const
{
    // The axes and the origin are the columns.
    const double rows[16] = {u.x, v.x, w.x, origin.x, u.y, v.y, w.y, origin.y,
                             u.z, v.z, w.z, origin.z, 0.0, 0.0, 0.0, 1.0};
    std::copy_n(rows, 16, matrix);
}

}  // namespace Norvane::Ko::detail
