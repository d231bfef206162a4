#pragma once

#include <optional>

#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/lines/RyGeImpLinearEnt3d.h"

namespace Norvane::Ko::detail {

/// `tol` for the direction of a line. It is no finer than the rounding of its points makes it, so that
/// segments far from the origin can lie in one line.
RyGeTol TolOfDirection(const RyGeImpLinearEnt3d& line, RyGeTol tol);

/// `point` receives a point that lies on both entities: where they cross or, when they run along one line,
/// the first point that they share. False, with `point` untouched, when there is none.
bool RyGeLinearEntIntersect(const RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b, RyGePoint3d& point,
                            const RyGeTol& tol = RyGeDefaultTol);

/// Replaces `list` by the point at which two lines cross or, when they run along one line, by the stretches
/// and ends that they share. False when there is none.
bool FindLineIntersections(const RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b,
                           const RyGeVector3d& normal, IntersectionRecordList& list,
                           const RyGeTol& tol = RyGeDefaultTol);

/// The part of `line` that also belongs to `other`, if there is one; the first one when there are several.
std::optional<RyGeImpLinearEnt3d> RyGeLinearEntOverlap(const RyGeImpLinearEnt3d& line,
                                                       const RyGeImpCurve3d& other,
                                                       const RyGeTol& tol = RyGeDefaultTol);

/// Whether both lie on one line, wherever they end.
bool RyGeLinearEntIsColinear(const RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b,
                             const RyGeTol& tol = RyGeDefaultTol);

/// Whether the whole line lies in the plane, whatever its bounds.
bool RyGeLinearEntIsOnPlane(const RyGeImpLinearEnt3d& line, const RyGeImpPlanarEnt& plane,
                            const RyGeTol& tol = RyGeDefaultTol);

/// Extends segment `a` to the end of `b`, across a gap between them. False, with `a` untouched, unless both
/// are segments of one line and run in the same direction.
bool MergeColinearSegments(RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b,
                           const RyGeTol& tol = RyGeDefaultTol);

}  // namespace Norvane::Ko::detail
