#include "norvane/geometry/curves/CurvePairs.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <vector>

namespace Norvane::Ko::detail {
namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

/// An end of a curve, or a place where another curve ends on it. An unbounded end lies at infinity.
struct Cut {
    double parameter;
    std::optional<RyGePoint3d> point;

    bool isAt(const Cut& other, const RyGeTol& tol) const
    {
        return point && other.point && point->isEqualTo(*other.point, TolNear(*point, *other.point, tol));
    }
};

std::pair<Cut, Cut> EndsOf(const RyGeImpCurve3d& curve)
{
    const auto [interval, start, end] = curve.getIntervalWithEnds();
    return {interval.boundedBelow ? Cut{interval.lower, start} : Cut{-infinity, {}},
            interval.boundedAbove ? Cut{interval.upper, end} : Cut{infinity, {}}};
}

/// Whether a point of the other curve lies on this one. Two lines or two arcs are known to have one carrier.
bool IsOnCurve(const RyGeImpCurve3d& curve, const RyGeImpCurve3d& other, const RyGePoint3d& point,
               const RyGeTol& tol)
{
    const auto areBoth = [&](int kind) { return curve.isKindOf(kind, false) && other.isKindOf(kind, false); };
    if (areBoth(EntityKind::linearEntity) || areBoth(EntityKind::ellipticalArc))
        return curve.isOnWithinBounds(point, tol);
    return curve.isOn(point, TolNear(point, point, tol));
}

/// The ends of `a` and the places between them where `b` ends, in the order of their parameters.
std::vector<Cut> CutsOf(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, const RyGeTol& tol)
{
    const auto [start, end] = EndsOf(a);
    const auto [startOfB, endOfB] = EndsOf(b);
    std::vector<Cut> cuts = {start, end};
    for (const Cut& cut : {startOfB, endOfB}) {
        // Both ends of a closed curve are one place.
        const bool isNew = std::ranges::none_of(cuts, [&](const Cut& known) { return cut.isAt(known, tol); });
        if (cut.point && isNew && IsOnCurve(a, b, *cut.point, tol))
            cuts.push_back({a.paramOf(*cut.point, tol), cut.point});
    }
    std::sort(cuts.begin(), cuts.end(), [](const Cut& x, const Cut& y) { return x.parameter < y.parameter; });
    return cuts;
}

RyGeInterval IntervalBetween(double lower, double upper)
{
    RyGeInterval interval;
    interval.boundedBelow = lower > -infinity;
    interval.boundedAbove = upper < infinity;
    if (interval.boundedBelow || interval.boundedAbove) {
        interval.lower = interval.boundedBelow ? lower : upper;
        interval.upper = interval.boundedAbove ? upper : lower;
    }
    return interval;
}

double ParameterInside(const RyGeInterval& interval)
{
    if (interval.isBounded()) return 0.5 * (interval.lower + interval.upper);
    return interval.lower + interval.boundedBelow - interval.boundedAbove;  // 1 away from the only end
}

/// The parameter on `curve` at which a stretch begins or ends there. The two ends of a closed curve are one
/// point, but only one of the parameters belongs to the stretch.
double ParameterOn(const RyGeImpCurve3d& curve, const Cut& cut, bool beginsStretch, const RyGeTol& tol)
{
    const auto [start, end] = EndsOf(curve);
    if (!cut.point || cut.isAt(start, tol) || cut.isAt(end, tol))
        return (beginsStretch ? start : end).parameter;
    return curve.paramOf(*cut.point, tol);
}

/// Whether `b` runs along a stretch of `a`, told from some places of it.
bool RunsAlong(const RyGeImpCurve3d& b, const RyGeImpCurve3d& a, const RyGeInterval& stretch,
               const RyGeTol& tol)
{
    constexpr double places[] = {0.5, 0.07, 0.31, 0.72, 0.95};
    return std::ranges::all_of(places, [&](double share) {
        return IsOnCurve(b, a, a.evalPoint(std::lerp(stretch.lower, stretch.upper, share)), tol);
    });
}

}  // namespace

bool SharesStretch(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, bool& sameDirection, const RyGeTol& tol)
{
    // Curves that meet end to end have less in common than this.
    constexpr double shortest = 1e-5;  // of the first one
    const RyGeInterval interval = a.getInterval();
    if (!interval.isBounded() || b.isKindOf(EntityKind::linearEntity, false)) return false;
    const std::vector<Cut> cuts = CutsOf(a, b, tol);
    for (std::size_t i = 0; i + 1 < cuts.size(); ++i) {
        const RyGeInterval stretch = IntervalBetween(cuts[i].parameter, cuts[i + 1].parameter);
        if (stretch.upper - stretch.lower < shortest * (interval.upper - interval.lower) ||
            !RunsAlong(b, a, stretch, tol))
            continue;
        RyGeVector3d onA, onB;
        const RyGePoint3d middle = a.evalPointAndDerivs(ParameterInside(stretch), {&onA, 1});
        b.evalPointAndDerivs(b.paramOf(middle, tol), {&onB, 1});
        sameDirection = onA.dotProduct(onB) > 0.0;
        return true;
    }
    return false;
}

bool FindCurveOverlaps(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, IntersectionRecordList& list,
                       const RyGeTol& tol)
{
    list.clear();
    bool sameDirection = true;
    if (!a.overlapsCurve(b, sameDirection, tol)) return false;

    // A shared stretch can begin and end only at the ends of the two curves.
    const std::vector<Cut> cuts = CutsOf(a, b, tol);
    std::vector<bool> isShared;
    for (std::size_t i = 0; i + 1 < cuts.size(); ++i) {
        const RyGeInterval onA = IntervalBetween(cuts[i].parameter, cuts[i + 1].parameter);
        isShared.push_back(IsOnCurve(b, a, a.evalPoint(ParameterInside(onA)), tol));
        if (!isShared.back()) continue;
        double lower = ParameterOn(b, cuts[i], sameDirection, tol);
        double upper = ParameterOn(b, cuts[i + 1], !sameDirection, tol);
        if (!sameDirection) std::swap(lower, upper);
        list.appendOverlap({onA, IntervalBetween(lower, upper), cuts[i].point.value_or(RyGeOrigin3d),
                            cuts[i + 1].point.value_or(RyGeOrigin3d), sameDirection});
    }

    const bool isClosed = a.isClosed(tol);
    const auto [startOfB, endOfB] = EndsOf(b);
    for (std::size_t i = 0; i < cuts.size(); ++i) {
        const bool sharedBefore = i > 0 ? isShared[i - 1] : isClosed && isShared.back();
        const bool sharedBehind = i < isShared.size() ? isShared[i] : isClosed && isShared.front();
        const bool isAtStart = cuts[i].isAt(startOfB, tol);
        if (sharedBefore || sharedBehind || (!isAtStart && !cuts[i].isAt(endOfB, tol))) continue;
        list.append({*cuts[i].point, cuts[i].parameter, (isAtStart ? startOfB : endOfB).parameter,
                     IntersectionCode::stretchEnd, IntersectionCode::stretchEnd, tol.pointTol});
    }
    return !list.isEmpty();
}

}  // namespace Norvane::Ko::detail
