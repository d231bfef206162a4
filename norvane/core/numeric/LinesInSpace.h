#pragma once

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Distance of `p` from the line through `origin`; `foot` is the closest point of the line.
double ProjectPointOnLine(const RyGePoint3d& p, const RyGePoint3d& origin, const RyGeVector3d& unitDirection,
                          RyGePoint3d& foot);

/// Distance of two lines, each given by a point and a direction of any length; `c1` and `c2` are their
/// closest points.
double ClosestPointsOfTwoLines(const RyGePoint3d& p1, const RyGeVector3d& d1, const RyGePoint3d& p2,
                               const RyGeVector3d& d2, RyGePoint3d& c1, RyGePoint3d& c2);

}  // namespace Norvane::Ko::detail
