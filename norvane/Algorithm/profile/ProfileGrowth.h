#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "norvane/Algorithm/profile/NearestPoints.h"
#include "norvane/Algorithm/profile/PrimitiveCurve.h"

namespace Norvane::Ko::detail {

/// Points of one piece of a profile, and the line or arc that follows them, if there is one.
struct FittedCluster {
    std::vector<int> points;
    std::unique_ptr<PrimitiveCurve> curve;
};

/// Makes of the first pieces of a section those that a draughtsman would draw. Each goes on as far as points
/// follow it, and those that one line or arc can follow become one; noise is what tells. Pieces that leave
/// their points are dropped, and points that are left over get pieces of their own, of at least
/// `fewestPoints`. `spacing` is the usual one of the points; those up to `joinDistance` apart follow one
/// another, and lines go on behind gaps up to `widestGap`.
std::vector<FittedCluster> GrowPieces(std::vector<FittedCluster> pieces,
                                      const std::vector<RyGePoint2d>& points, const NearestPoints& nearest,
                                      double spacing, std::size_t fewestPoints, double joinDistance,
                                      double widestGap);

}  // namespace Norvane::Ko::detail
