#pragma once

#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The normal of each point, of either sign, from its 10 nearest neighbours. False, with `normals` untouched,
/// for fewer than 3 points and for points that are not finite.
bool EstimateNormalsViaPCData(const std::vector<RyGePoint3d>& points, std::vector<RyGeVector3d>& normals);

}  // namespace Norvane::Ko::detail
