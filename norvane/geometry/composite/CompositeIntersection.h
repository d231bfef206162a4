#pragma once

#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/curves/IntersectionRecordList.h"

namespace Norvane::Ko::detail {

/// Replaces `list` by the points and stretches that a composite curve within `onA` shares with any curve
/// within `onB`, in parameters of the whole curves. The two may be the same curve. False when there is
/// neither.
bool IntersectCompositeCurve(const RyGeImpCompositeCurve3d& a, const RyGeInterval& onA,
                             const RyGeImpCurve3d& b, const RyGeInterval& onB, const RyGeVector3d& normal,
                             IntersectionRecordList& list, const RyGeTol& tol);

}  // namespace Norvane::Ko::detail
