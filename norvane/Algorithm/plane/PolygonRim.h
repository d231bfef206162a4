#pragma once

#include <vector>

#include "norvane/Algorithm/profile/ProfileJoints.h"

namespace Norvane::Ko::detail {

/// The straight sides of a polygon that was traced from point to point, one after the other, without the
/// corners that lie less than `tolerance` off them. None if all corners coincide.
CurveList SidesOfPolygon(const std::vector<RyGePoint2d>& polygon, double tolerance);

/// A polygon along closed curves, one of which begins where the last one ends.
std::vector<RyGePoint2d> PolygonAlong(const CurveList& curves);

double AreaWithin(const std::vector<RyGePoint2d>& polygon);

}  // namespace Norvane::Ko::detail
