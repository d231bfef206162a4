#pragma once

#include "norvane/Algorithm/plane/PlaneInfo.h"

namespace Norvane::Ko {

/// Finds the rim of a plane's points. All methods fill the boundary points; `BoundaryMethod::Grid` also
/// replaces curves, frame and closed flag. Failed, with the plane unchanged, for fewer than 10 points.
ErrorCode ExtractPlaneBoundary(PlaneInfo& plane, BoundaryMethod method);

}  // namespace Norvane::Ko
