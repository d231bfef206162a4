#pragma once

#include <cstddef>

#include "norvane/api/PointData.h"
#include "norvane/geometry/kernel/BBox.h"

namespace Norvane::Ko::detail {

/// What counts as a stray point.
struct StrayPoints {
    /// At either end of each axis, one in so many points may be one.
    std::size_t oneIn = 1000;
    /// They lie farther from the others than this many times the extent of these.
    double distance = 3.0;
};

/// The box of the points, leaving out those far away from nearly all others: a laser that missed a building
/// through a window must not make the cells of a grid as large as its rooms. Points that are no numbers don't
/// count either, and those in one place count once: rays that hit nothing, up to half of all, may lie far
/// away at the origin.
BBox BoxWithoutStrays(PCDataBase& data, const StrayPoints& strays = {});

}  // namespace Norvane::Ko::detail
