#pragma once

#include "norvane/geometry/curves/RyGeImpCurve3d.h"
#include "norvane/geometry/kernel/SampleList.h"

namespace Norvane::Ko::detail {

/// Appends a run of nine samples at equal steps from `lower` to `upper` when `last` is none, and to an empty
/// list. Else it halves the steps of the run from `first` to `last` that covers this range. A sample is the
/// point and the direction of the curve, reduced to their first `dimension` coordinates. `at` is the record
/// through which the curve is evaluated.
void SampleCurveToList(const RyGeImpCurve3d& curve, RyGeCurveEvalRecord& at, double lower, double upper,
                       int dimension, SampleList& list, int first, int last);

}  // namespace Norvane::Ko::detail
