#pragma once

#include <vector>

#include "norvane/geometry/lines/Lines.h"

namespace Norvane::Ko::detail {

/// Lines through the whole plan, along its axes, where the walls of many rooms line up: first those of a
/// single x, then those of a single y. Such a line has walls on more than `ratio` of all its cells that lie
/// level with any wall.
std::vector<RyGeSegment2d> ExtractAxisLines(const std::vector<RyGePoint2d>& wallPoints, double spacing,
                                            double ratio);

}  // namespace Norvane::Ko::detail
