#pragma once

#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko {
class Progress;
}

namespace Norvane::Ko::detail {

/// The different points among these, from the lowest on. Those that repeat hide how far apart the others are.
std::vector<RyGePoint2d> DistinctPoints(std::vector<RyGePoint2d> points);

/// The points of a drawing, stroke by stroke, from the lowest stroke on. A gap between strokes is wider than
/// any that random places leave between the points of one, about 15 times their mean distance; more with a
/// `neighbourCount` above 30. Groups of fewer than 10 points are left out, and points that repeat. Where
/// dense clumps would split a stroke, its points come evened out.
///
/// Nothing after a cancellation.
std::vector<std::vector<RyGePoint2d>> SplitIntoStrokes(const std::vector<RyGePoint2d>& points,
                                                       int neighbourCount, Progress& progress);

}  // namespace Norvane::Ko::detail
