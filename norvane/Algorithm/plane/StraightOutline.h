#pragma once

#include "norvane/Algorithm/plane/PlaneInfo.h"

namespace Norvane::Ko {

/// Finds the straight sides around a plane's points, about `spacing` apart, and makes a chain of them, or the
/// rectangle around them. The edges that are known of the plane are sides, too. Replaces boundary points,
/// frame, outline and curves.
void ExtractStraightOutline(PlaneInfo& plane, double spacing, bool asRectangle);

}  // namespace Norvane::Ko
