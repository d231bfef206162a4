#pragma once

#include "norvane/geometry/kernel/EvaluationRecords.h"

namespace Norvane::Ko::detail {

/// How the second of two curves meets the first one at a point that both share, as its `IntersectionCode`.
/// The records hold the point and two derivatives of each.
int CompareTangentsAtPoints(const RyGeCurveEvalRecord& first, const RyGeCurveEvalRecord& second,
                            const RyGeVector3d& normal, const RyGeTol& tol);

}  // namespace Norvane::Ko::detail
