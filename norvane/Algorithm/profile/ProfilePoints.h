#pragma once

#include <optional>
#include <vector>

#include "norvane/Algorithm/profile/NearestPoints.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Mean distance of a point to its 10 nearest points, itself among them; 0 for no points.
double EstimatePointSpacing2d(const std::vector<RyGePoint2d>& points);

/// The median of the same distance, at most `mean`: what it is along the walls of a room, while a few points
/// behind a door raise the mean tenfold. `mean` where most points coincide with others.
double UsualPointSpacing2d(const std::vector<RyGePoint2d>& points, double mean);

/// Distance of the farthest of the `neighbours` of `p`, which come nearest first; 0 without any.
double ReachAround(const RyGePoint2d& p, const std::vector<RyGePoint2d>& neighbours);

/// Drops those `neighbours` of `p`, nearest first, that follow another line beside its own, such as the other
/// face of a thin wall. They all stay where no clear gap tells the two apart.
void KeepOwnLine(const RyGePoint2d& p, std::vector<RyGePoint2d>& neighbours);

/// A point of a curve, and the unit direction of the curve there.
struct SmoothedPoint {
    RyGePoint2d position;
    RyGeVector2d direction;
};

/// Moves `p` onto the parabola that follows its `neighbours`, which come nearest first. It stays when they
/// don't determine one. None for fewer than 2 neighbours.
std::optional<SmoothedPoint> MoveOntoCurve(const RyGePoint2d& p, const std::vector<RyGePoint2d>& neighbours);

/// Moves each point onto the parabola that follows the points nearest to it. Points whose neighbours
/// coincide with them are dropped. With `tellLinesApart`, neighbours on another line beside its own
/// don't count.
std::vector<RyGePoint2d> SmoothPoints2dMLS(const std::vector<RyGePoint2d>& points,
                                           const NearestPoints& nearest, bool tellLinesApart);

}  // namespace Norvane::Ko::detail
