#pragma once

#include <vector>

#include "norvane/Export.h"
#include "norvane/core/numeric/Directions.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Coordinates in a plane. The frame is left-handed (u x v = -w): for the normal +Z the first coordinate
/// follows the world's y axis and the second its x axis. Profiles, boundaries and slices all rely on that.
struct NORVANE_API PlaneFrame {
    RyGePoint3d origin;
    /// Unit axes in the plane, and its unit normal.
    RyGeVector3d u = {0, 1, 0}, v = {1, 0, 0}, w = {0, 0, 1};

    PlaneFrame() = default;
    PlaneFrame(const RyGePoint3d& origin, const RyGeVector3d& unitNormal);
    /// Turns with the azimuth of the normal even where the normal is all but vertical.
    PlaneFrame(const RyGePoint3d& origin, const DirectionAngles& normal);

    /// The same frame with its axes turned by 45 degrees in the plane.
    PlaneFrame diagonal() const;

    /// Coordinates of the foot of `p` on the plane.
    RyGePoint2d project(const RyGePoint3d& p) const
    {
        const RyGeVector3d d = p - origin;
        return {u.dotProduct(d), v.dotProduct(d)};
    }
    std::vector<RyGePoint2d> project(const std::vector<RyGePoint3d>& points) const;
    /// Signed distance of `p` from the plane.
    double height(const RyGePoint3d& p) const { return w.dotProduct(p - origin); }

    RyGePoint3d lift(const RyGePoint2d& p) const { return origin + p.x * u + p.y * v; }
    std::vector<RyGePoint3d> lift(const std::vector<RyGePoint2d>& points) const;

    /// The 4 x 4 matrix, row by row, that takes (x, y, height, 1) to the point in space.
    void writeTransform(double (&matrix)[16]) const;
};

}  // namespace Norvane::Ko::detail
