#include "norvane/geometry/intersection/TangentComparison.h"

#include <cmath>

#include "norvane/geometry/curves/IntersectionRecordList.h"

namespace Norvane::Ko::detail {
namespace {

/// Where a curve goes at a point; where it stands still the second derivative tells. Zero when nothing does.
RyGeVector3d DirectionAt(const RyGeCurveEvalRecord& at, bool& standsStill)
{
    standsStill = at.derivatives[0].isEqualTo(RyGeZeroVector3d);
    return at.derivatives[standsStill ? 1 : 0].normalized();
}

/// How fast a curve turns to the side to which `left` points.
double CurvatureAt(const RyGeCurveEvalRecord& at, const RyGeVector3d& left)
{
    return left.dotProduct(at.derivatives[1]) / at.derivatives[0].lengthSquared();
}

}  // namespace

int CompareTangentsAtPoints(const RyGeCurveEvalRecord& first, const RyGeCurveEvalRecord& second,
                            const RyGeVector3d& normal, const RyGeTol& tol)
{
    constexpr double sameCurvature = 1e-10;
    const RyGeVector3d unitNormal = normal.normalized();
    bool firstStands = false, secondStands = false;
    const RyGeVector3d a = DirectionAt(first, firstStands), b = DirectionAt(second, secondStands);
    if (a.isEqualTo(RyGeZeroVector3d) || b.isEqualTo(RyGeZeroVector3d))
        return IntersectionCode::undecidedContact;

    // Between two crossings that flat the curves would be closer than the tolerance.
    const bool standsStill = firstStands || secondStands;
    const RyGeVector3d left = unitNormal.crossProduct(a);
    const double difference = standsStill ? 0.0 : CurvatureAt(first, left) - CurvatureAt(second, left);
    const double sine = a.crossProduct(b).dotProduct(unitNormal);
    const bool isContact =
        a.isParallelWithin(b, tol) || sine * sine < 2.0 * std::abs(difference) * tol.pointTol;
    if (!isContact)
        return sine > 0.0 ? IntersectionCode::crossingNegative : IntersectionCode::crossingPositive;
    if (standsStill || std::abs(difference) <= sameCurvature) return IntersectionCode::undecidedContact;
    return difference > 0.0 ? IntersectionCode::contactOnRight : IntersectionCode::contactOnLeft;
}

}  // namespace Norvane::Ko::detail
