#pragma once

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

namespace Norvane::Ko::detail {

/// A curve and the place at which it was evaluated last. The record's transform is the frame of the search.
struct CurveAt {
    const RyGeImpCurve3d& curve;
    RyGeCurveEvalRecord record;
};

/// Moves `paramA` and `paramB` to where two curves meet, within the two intervals. Only the first `dimension`
/// coordinates count. With `order` 1 it finds crossings, with 2 the place where two curves touch that nearly
/// do where it starts. False when it finds no such place; the parameters are then anywhere.
bool SolveCurvePairInBox(CurveAt& a, CurveAt& b, int dimension, const RyGeInterval& onA,
                         const RyGeInterval& onB, int order, double& paramA, double& paramB, double tol);

}  // namespace Norvane::Ko::detail
