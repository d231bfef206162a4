#pragma once

#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/curves/RyGeImpCurve3d.h"

namespace Norvane::Ko::detail {

/// Replaces `list` by the points at which `a` within `onA` crosses or touches `b` within `onB`, which may be
/// the same curve. Shared stretches are left to `FindCurveOverlaps`. False when there is no such point.
///
/// `normal` tells the sides of the curves apart; the zero vector stands for the normal of their common plane.
bool IntersectCurvesGeneric(const RyGeImpCurve3d& a, const RyGeInterval& onA, const RyGeImpCurve3d& b,
                            const RyGeInterval& onB, const RyGeVector3d& normal, IntersectionRecordList& list,
                            const RyGeTol& tol);

/// Whether the list has the meeting of `record` already. Where curves stay together within the tolerance, as
/// around a contact, the search can end at any place. A curve that comes back to a place in between meets the
/// other one twice there.
bool HasMeeting(const IntersectionRecordList& list, const IntersectionRecord& record, const RyGeImpCurve3d& a,
                const RyGeImpCurve3d& b, const RyGeTol& tol);

/// Replaces `list` by the points at which a curve meets itself within `interval`. The place where a periodic
/// curve closes doesn't count. False when there is none.
bool FindOffsetSelfIntersections(const RyGeImpCurve3d& curve, const RyGeInterval& interval,
                                 const RyGeVector3d& normal, IntersectionRecordList& list,
                                 const RyGeTol& tol);

}  // namespace Norvane::Ko::detail
