#pragma once

#include <vector>

#include "norvane/Algorithm/profile/ProfileJoints.h"

namespace Norvane::Ko::detail {

/// The straight sides of a polygon that was traced from point to point, one after the other, without the
/// corners that lie less than `tolerance` off them.
CurveList SidesOfPolygon(const std::vector<RyGePoint2d>& polygon, double tolerance);

/// What closed curves enclose, one of which begins where the last one ends.
double AreaWithin(const CurveList& curves);

}  // namespace Norvane::Ko::detail
