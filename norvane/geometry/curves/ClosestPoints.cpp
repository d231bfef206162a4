#include "norvane/geometry/curves/ClosestPoints.h"

namespace Norvane::Ko::detail {

std::optional<CurvePointPair> ClosestPointsAtCurveEnds(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b,
                                                       const RyGeTol& tol)
{
    std::optional<CurvePointPair> closest;
    const auto consider = [&closest](const CurvePointPair& pair) {
        if (!closest || pair.distance() < closest->distance()) closest = pair;
    };
    const auto [intervalA, startA, endA] = a.getIntervalWithEnds();
    const auto [intervalB, startB, endB] = b.getIntervalWithEnds();
    if (intervalA.boundedBelow) consider({{intervalA.lower, startA}, b.getClosestPointToPoint(startA, tol)});
    if (intervalA.boundedAbove) consider({{intervalA.upper, endA}, b.getClosestPointToPoint(endA, tol)});
    if (intervalB.boundedBelow) consider({a.getClosestPointToPoint(startB, tol), {intervalB.lower, startB}});
    if (intervalB.boundedAbove) consider({a.getClosestPointToPoint(endB, tol), {intervalB.upper, endB}});
    return closest;
}

}  // namespace Norvane::Ko::detail
