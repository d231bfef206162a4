#pragma once

#include <vector>

#include "norvane/geometry/lines/Lines.h"

namespace Norvane::Ko::detail {

/// The four sides of the smallest rectangle around `points` whose sides are parallel or perpendicular to the
/// longest segment. Empty without points.
std::vector<RyGeSegment2d> OutlineToOrientedRectangle(const std::vector<RyGePoint2d>& points,
                                                      const std::vector<RyGeSegment2d>& segments);

}  // namespace Norvane::Ko::detail
