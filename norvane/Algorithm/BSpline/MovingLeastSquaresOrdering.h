#pragma once

#include <optional>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The points of a curve, pulled onto it, and a selection of them in the order of the curve.
struct CurveWalk {
    std::vector<RyGePoint2d> thinned, ordered;
    bool closed = false;
};

/// Walks along the curve from the middle one of `points` in both directions, each time to the farthest point
/// nearby. `neighbourCount` of them decide how the curve runs at a point. None without points to walk on.
std::optional<CurveWalk> WalkAlongCurve(const std::vector<RyGePoint2d>& points, int neighbourCount);

}  // namespace Norvane::Ko::detail
