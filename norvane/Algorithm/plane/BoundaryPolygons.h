#pragma once

#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The corners of the convex hull, counterclockwise from the one after the last point in the order of (x, y),
/// which comes last.
std::vector<RyGePoint2d> ConvexHull(std::vector<RyGePoint2d> points);

// The corners of polygons around the points of a plane, which is given by a point and its unit normal. The
// corners lie on the plane.

/// A polygon that follows the outline into its bays, clockwise about the normal. Only the way so far when the
/// outline couldn't be followed to its end; empty for fewer than 4 points.
std::vector<RyGePoint3d> ConcaveHullBoundary(const std::vector<RyGePoint3d>& points,
                                             const RyGeVector3d& normal, const RyGePoint3d& centre);

/// The convex hull, counterclockwise about the normal.
std::vector<RyGePoint3d> ConvexHullBoundary(const std::vector<RyGePoint3d>& points,
                                            const RyGeVector3d& normal, const RyGePoint3d& centre);

}  // namespace Norvane::Ko::detail
