#pragma once

#include <span>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The algebraic least-squares circle through points of the plane. False, with outputs untouched, for fewer
/// than three points, for points on a line and for points that are no numbers.
bool FitCircle2d(std::span<const RyGePoint2d> points, RyGePoint2d& centre, double& radius);

/// The same from sums over the points: the mean products of their coordinates about the centroid, with z =
/// x^2 + y^2. The centre is answered relative to the centroid.
struct CircleMoments {
    double xx = 0.0, yy = 0.0, xy = 0.0, xz = 0.0, yz = 0.0, zz = 0.0;
};
bool FitCircleToMoments(const CircleMoments& moments, RyGeVector2d& centre, double& radius);
/// The mean squared distance of the points from that circle, or from a line where they follow none. No more
/// than an estimate when they lie far off.
double SquaredDistanceFromCircle(const CircleMoments& moments);

}  // namespace Norvane::Ko::detail
