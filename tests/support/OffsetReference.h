#pragma once

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

/// What is left of the offset of a curve without its loops.
struct OffsetLeft {
    double length = 0.0;
    std::size_t curves = 0;
};

/// The same as `RyGeImpCurve3d::getJoinedOffsetCurves` with arcs around the corners, found in another way:
/// from fine samples of the curve, as those parts of its offset that are nowhere nearer to it than the
/// distance. The length is exact to about a thousandth.
OffsetLeft OffsetWithoutLoops(const RyGeImpCurve3d& curve, double distance, const RyGeVector3d& normal);
