#pragma once

#include <memory>
#include <vector>

#include "norvane/geometry/kernel/RyGeImpEntity3d.h"
#include "norvane/geometry/kernel/RyGeInterval.h"

/// What an offset puts where its pieces part at a corner of the curve.
enum class OffsetCorner {
    arc,        // around the corner
    chamfer,    // a straight line
    extension,  // both pieces, prolonged to where they meet, however far that is; arcs beside splines
    open,       // nothing
};

/// A curve that runs at a distance beside another one.
struct CurveOffset {
    /// A curve, a point when it has shrunk to one, or null when there is none.
    std::unique_ptr<RyGeImpEntity3d> entity;
    /// The stretches on which it runs against the curve that it was made from, in ascending order.
    std::vector<RyGeInterval> backward;
};
