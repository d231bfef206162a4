#pragma once

#include <array>

#include "norvane/geometry/arcs/RyGeImpEllipArc3d.h"
#include "norvane/geometry/curves/IntersectionRecordList.h"

namespace Norvane::Ko::detail {

/// The points that an arc shares with something else.
struct ArcCrossings {
    int count = 0;
    std::array<RyGePoint3d, 2> points;
    /// The two touch in the only point.
    bool isTangent = false;
};

/// None when the arc lies in the plane or parallel to it.
ArcCrossings IntersectEllipArcPlane(const RyGeImpEllipArc3d& arc, const RyGeImpPlanarEnt& plane,
                                    const RyGeTol& tol = RyGeDefaultTol);
ArcCrossings IntersectEllipArcLine(const RyGeImpEllipArc3d& arc, const RyGeImpLinearEnt3d& line,
                                   const RyGeTol& tol = RyGeDefaultTol);
/// Of two circular arcs. Where they run along one circle, the points at which they only meet end to end.
ArcCrossings IntersectEllipArcs(const RyGeImpEllipArc3d& a, const RyGeImpEllipArc3d& b,
                                const RyGeTol& tol = RyGeDefaultTol);

/// Replace `list` by the points at which an arc, as this curve, meets a line or both circular arcs meet. The
/// codes are those of a plane with `normal`. False when there is none.
bool FindArcIntersections(const RyGeImpEllipArc3d& arc, const RyGeImpLinearEnt3d& line,
                          const RyGeVector3d& normal, IntersectionRecordList& list,
                          const RyGeTol& tol = RyGeDefaultTol);
bool FindArcIntersections(const RyGeImpEllipArc3d& a, const RyGeImpEllipArc3d& b, const RyGeVector3d& normal,
                          IntersectionRecordList& list, const RyGeTol& tol = RyGeDefaultTol);

/// Replaces `list` by the points at which the offset of an ellipse crosses itself: `distance` away on the
/// left of the arc, seen from where `normal` points. The parameters are those of the arc. False when there is
/// none.
bool FindArcOffsetSelfIntersections(const RyGeImpEllipArc3d& arc, const RyGeVector3d& normal, double distance,
                                    IntersectionRecordList& list, const RyGeTol& tol = RyGeDefaultTol);

}  // namespace Norvane::Ko::detail
