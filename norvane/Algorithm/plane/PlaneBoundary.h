#pragma once

#include <vector>

#include "norvane/Algorithm/plane/PlaneInfo.h"

namespace Norvane::Ko {

class Progress;

/// Finds the rim of a plane's points. All methods fill the boundary points; `BoundaryMethod::Grid` also
/// replaces curves, frame and closed flag. Failed, with the plane unchanged, for fewer than 10 points.
ErrorCode ExtractPlaneBoundary(PlaneInfo& plane, BoundaryMethod method);

/// The same for many planes. Success when at least one got a boundary.
ErrorCode ExtractPlaneBoundaries(std::vector<PlaneInfo>& planes, BoundaryMethod method, Progress& progress);

}  // namespace Norvane::Ko
