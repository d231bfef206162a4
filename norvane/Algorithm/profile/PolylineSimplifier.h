#pragma once

#include <vector>

#include "norvane/Algorithm/profile/PathHull.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace hull {

/// Thins an open polyline by the rule of Douglas and Peucker: it keeps the ends and, again and again, the
/// point that lies farthest from the chord of its stretch, until none is farther than the tolerance. Its
/// working memory serves the next polyline, too.
class PolylineSimplifier {
public:
    /// Square of the distance below which the ends coincide.
    static constexpr double coincidence = 4.930380657631324e-32;

    /// The polyline; it must not change while the keys are read.
    std::vector<RyGePoint2d> points;
    /// Square of the largest distance at which a point may be dropped.
    double tolerance = 0.0;
    /// The points kept, in their order.
    std::vector<const RyGePoint2d*> keys;

    /// Fills the keys. False, with no keys, for fewer than two points. Throws a `const wchar_t*` text when
    /// the ends coincide.
    bool DP();

private:
    PathHull before_, behind_;
};

}  // namespace hull
