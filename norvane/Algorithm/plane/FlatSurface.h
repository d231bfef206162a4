#pragma once

#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Whether points near a plane are a flat surface, and not what the plane cuts out of a bent one: a strip
/// along a pipe, say. Most of their surface then runs along the plane, and no cylinder fits them clearly
/// better. `scan` is a sample of everything around them.
bool IsFlatSurface(const std::vector<RyGePoint3d>& points, const std::vector<RyGePoint3d>& scan);

/// Whether points near a plane are a strip along a cylinder: most lie clearly closer to one that runs as they
/// spread most, and this one reaches far enough around, within the points or beyond them.
bool AreStripOfCylinder(const std::vector<RyGePoint3d>& points, const std::vector<RyGePoint3d>& scan);

/// Whether points spread in two directions more than in the third. Those of a line or of a single place
/// determine no plane.
bool DeterminePlane(const std::vector<RyGePoint3d>& points);

}  // namespace Norvane::Ko::detail
