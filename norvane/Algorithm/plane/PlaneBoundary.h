#pragma once

#include <vector>

#include "norvane/Algorithm/plane/PlaneInfo.h"

namespace Norvane::Ko {

class Progress;

// The rim of a plane's points. Options of hosts number its forms in two ways:
//
//     BoundaryMethod    boundary mode
//     Grid              0                lines and arcs
//     ConvexHull        1
//     ConcaveHull       2                a polygon that follows the outline into its bays
//                       3                the rectangle around the straight sides
//                       4                a chain of straight sides

/// All methods fill the boundary points; `BoundaryMethod::Grid` also replaces curves, frame and closed flag.
/// Failed, with the plane unchanged, for fewer than 10 points.
ErrorCode ExtractPlaneBoundary(PlaneInfo& plane, BoundaryMethod method);

/// The same by mode, and the straight outlines, which replace boundary points, frame, outline and curves.
/// `spacing` is the mean distance between neighbouring points; only these read it. Failed, with the plane
/// unchanged, for any other mode.
ErrorCode ExtractPlaneBoundaryByMethod(PlaneInfo& plane, double spacing, int mode);

/// The same for many planes. Success when at least one got its rim.
ErrorCode ExtractPlaneBoundaries(std::vector<PlaneInfo>& planes, double spacing, int mode,
                                 Progress& progress);

}  // namespace Norvane::Ko
