#include "norvane/geometry/offset/SplitCorners.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"

namespace Norvane::Ko::detail {
namespace {

using Curve = std::unique_ptr<RyGeImpCurve3d>;

/// Which sides lie between two corners that were meant to be one. These are nearer to each other than numbers
/// tell apart or than matters for the offset, or a million times nearer than to the next ones.
std::vector<bool> FindTinySides(const std::vector<Curve>& sides, bool isClosed, double distance,
                                const RyGeTol& tol)
{
    constexpr double slight = 1e-6;
    std::vector<double> lengths;
    for (const Curve& side : sides)
        lengths.push_back(RyGeCurveLength(*side));
    const std::size_t last = sides.size() - 1;
    std::vector<bool> isTiny;
    for (std::size_t i = 0; i <= last; ++i) {
        const double before = i > 0 ? lengths[i - 1] : isClosed ? lengths[last] : HUGE_VAL;
        const double behind = i < last ? lengths[i + 1] : isClosed ? lengths[0] : HUGE_VAL;
        const double longest = std::max(tol.pointTol, slight * std::max(distance, std::min(before, behind)));
        isTiny.push_back(lengths[i] <= longest);
    }
    return isTiny;
}

/// Lets a curve begin at a point beside its start. A line moves that end, any other curve turns and grows a
/// trifle about its other one.
void BeginAt(RyGeImpCurve3d& curve, const RyGePoint3d& start)
{
    if (curve.setEndPoint(true, start)) return;
    const IntervalWithEnds ends = curve.getIntervalWithEnds();
    const RyGeVector3d before = ends.start - ends.end, after = start - ends.end;
    const RyGeVector3d axis = before.crossProduct(after);
    if (before == RyGeZeroVector3d) return;
    if (axis != RyGeZeroVector3d)
        curve.rotateBy(std::atan2(axis.length(), before.dotProduct(after)), axis, ends.end);
    curve.scaleBy(after.length() / before.length(), ends.end);
}

}  // namespace

std::unique_ptr<RyGeImpCurve3d> WithoutSplitCorners(const RyGeImpCurve3d& curve, double distance,
                                                    const RyGeTol& tol)
{
    if (!curve.isKindOf(EntityKind::polyline, false) && !curve.isKindOf(EntityKind::compositeCurve, false))
        return nullptr;
    const std::vector<Curve> sides = curve.getComponentCurves();
    const std::size_t count = sides.size();
    if (count < 2) return nullptr;
    const bool isClosed = curve.isClosed(tol);
    const std::vector<bool> isTiny = FindTinySides(sides, isClosed, distance, tol);
    if (std::ranges::count(isTiny, true) % count == 0) return nullptr;

    for (std::size_t i = 0; i < count; ++i) {
        if (isTiny[i] && (isClosed || i + 1 < count))
            BeginAt(*sides[(i + 1) % count], sides[i]->getIntervalWithEnds().start);
    }
    auto result = std::make_unique<RyGeImpCompositeCurve3d>();
    if (curve.is2d()) result->setTypeCode(-EntityKind::compositeCurve2d);
    for (std::size_t i = 0; i < count; ++i) {
        if (!isTiny[i]) result->append(*sides[i]);
    }
    return result;
}

}  // namespace Norvane::Ko::detail
