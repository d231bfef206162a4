#pragma once

#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/curves/RyGeImpCurve3d.h"

namespace Norvane::Ko::detail {

/// Replaces `list` by the points and stretches that `a`, a composite curve or a polyline, shares with any
/// curve. They lie within `onA` and `onB`, and the parameters are those of the whole curves. False when there
/// are none.
///
/// `a` and `b` may be the same curve: its joints don't count then, only where it really comes back to itself.
bool IntersectCompositeCurve(const RyGeImpCurve3d& a, const RyGeInterval& onA, const RyGeImpCurve3d& b,
                             const RyGeInterval& onB, const RyGeVector3d& normal,
                             IntersectionRecordList& list, const RyGeTol& tol);

}  // namespace Norvane::Ko::detail
