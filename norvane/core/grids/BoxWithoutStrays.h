#pragma once

#include "norvane/api/PointData.h"
#include "norvane/core/grids/BBox.h"

namespace Norvane::Ko::detail {

/// The box of the points, leaving out those far away from nearly all others: a laser that missed a building
/// through a window must not make the cells of a grid as large as its rooms. Points that are no numbers don't
/// count either.
BBox BoxWithoutStrays(PCDataBase& data);

}  // namespace Norvane::Ko::detail
