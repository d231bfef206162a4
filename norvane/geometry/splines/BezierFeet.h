#pragma once

#include <span>

#include "norvane/geometry/splines/RyGeEvalDataNurbCrv.h"

namespace Norvane::Ko::detail {

/// The parameters between 0 and 1 at which a Bezier curve is closest to the origin, or closer than nearby, in
/// ascending order. A few others may be among them where the distance hardly changes.
InlineArray<double, 8> FeetOnBezier(std::span<const WeightedPoint> points);

}  // namespace Norvane::Ko::detail
