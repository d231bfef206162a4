#pragma once

#include <functional>
#include <optional>

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

namespace Norvane::Ko::detail {

/// The closest point of an object to a point in space, and its velocity while that point moves.
struct MovingFoot {
    RyGePoint3d point;
    RyGeVector3d velocity;
};
using FootFunction = std::function<MovingFoot(const RyGePoint3d& point, const RyGeVector3d& velocity)>;

/// The point of `curve` that is closest to an object, which is given by its closest points.
CurvePoint ClosestPointToObject(const RyGeImpCurve3d& curve, const FootFunction& footOn, const RyGeTol& tol);

/// The feet on a point, and on a line, ray or segment, either of which must outlive the answer.
FootFunction FootAtPoint(const RyGePoint3d& point);
FootFunction FootOnLine(const RyGeImpLinearEnt3d& line);

/// The closest of the pairs that consist of a bounded end of one curve and its closest point on the other
/// one; nothing when neither curve has an end.
std::optional<CurvePointPair> ClosestPointsAtCurveEnds(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b,
                                                       const RyGeTol& tol = RyGeDefaultTol);

/// The parameter from `from` to `to` at which `curve` looks closest to `point` when seen along `direction`: a
/// local minimum inside, or an end.
double ProjectedFootInSpan(const RyGeImpCurve3d& curve, const RyGePoint3d& point, double from, double to,
                           const RyGeVector3d& direction, double tol);

/// The place near `start` in `interval` at which `curve` is closest to `point`.
double RefineClosestPointParam(const RyGeImpCurve3d& curve, const RyGePoint3d& point, double start,
                               const RyGeInterval& interval, double tol);

/// The closest points of two curves near the parameters of `start`, within the two intervals.
CurvePointPair RefineClosestPointsOfCurves(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b,
                                           const CurvePointPair& start, const RyGeInterval& intervalA,
                                           const RyGeInterval& intervalB, double tol);

}  // namespace Norvane::Ko::detail
