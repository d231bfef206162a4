#pragma once

#include <vector>

#include "norvane/Algorithm/plane/PlaneInfo.h"

namespace Norvane::Ko {

class Progress;

/// Finds the rim of a plane's points in one of five ways:
/// 0: lines and arcs; 1: the convex hull; 2: a polygon that follows the outline into its bays. See
/// `ExtractPlaneBoundary`.
/// 3: the rectangle around the straight sides; 4: a chain of straight sides. These replace boundary points,
/// frame, outline and curves, and take in the edges that are known of the plane.
///
/// `spacing` is the mean distance between neighbouring points; only 3 and 4 read it. Failed, with the plane
/// unchanged, for any other number.
ErrorCode ExtractPlaneBoundaryByMethod(PlaneInfo& plane, double spacing, int mode);

/// The same for many planes. Success when at least one got its rim.
ErrorCode ExtractPlaneBoundaries(std::vector<PlaneInfo>& planes, double spacing, int mode,
                                 Progress& progress);

}  // namespace Norvane::Ko
