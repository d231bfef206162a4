#pragma once

#include <cstddef>
#include <vector>

#include "norvane/api/PointData.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

// Scanners put all rays that hit nothing at the origin, where hardly more than one point lies otherwise.

/// The points of a scan without these rays.
std::vector<RyGePoint3d> HitsOf(PCDataBase& data);

/// How many there are.
std::size_t CountHits(PCDataBase& data);

}  // namespace Norvane::Ko::detail
