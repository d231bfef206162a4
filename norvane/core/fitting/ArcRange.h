#pragma once

#include <optional>
#include <span>
#include <vector>

#include "norvane/core/numeric/Directions.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The stretch of a circle that points cover: counterclockwise from `start` to `end`, radians from the x
/// axis. It may pass through 0; then `start` is the larger one.
struct ArcRange {
    double start, end;
};

/// The arc left when the widest gap between neighbouring points is taken out of the circle. With `filter`
/// points farther from the circle than a tenth of its radius don't count. None when fewer than two directions
/// remain.
std::optional<ArcRange> EstimateArcAngleRange(std::span<const RyGePoint2d> points, const RyGePoint2d& centre,
                                              double radius, bool filter);

/// The longest stretch of the circle that is covered without a gap of more than some degrees, in whole
/// degrees. Where points stand in lines along the axis or are few, wider gaps between neighbours count as
/// covered. Points farther from the circle than a tenth of its radius don't count; none when no point is
/// left.
std::optional<ArcRange> EstimateCircleArcRange(std::span<const RyGePoint2d> points, const RyGePoint2d& centre,
                                               double radius);

/// The same for a cylinder, given the angles of its axis. The range counts in the frame that `PlaneFrame`
/// makes of them. None also when the points, seen along the axis, lie on no circle.
std::optional<ArcRange> EstimateCylinderArcRange(std::span<const RyGePoint3d> points,
                                                 const DirectionAngles& axis);

/// A stretch of numbers: its first value, and how far it reaches from there.
struct ContiguousRange {
    double first, extent;
};

/// The widest group of values whose neighbours lie at most `widestGap` apart. Sorts `values`; none for fewer
/// than two.
std::optional<ContiguousRange> LongestContiguousRange(std::vector<double>& values, double widestGap);

}  // namespace Norvane::Ko::detail
