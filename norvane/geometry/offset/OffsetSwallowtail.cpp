#include "norvane/geometry/offset/OffsetSwallowtail.h"

#include <algorithm>
#include <numeric>

#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/curves/ClosestPoints.h"
#include "norvane/geometry/intersection/CurvePairSolver.h"
#include "norvane/geometry/offset/RyGeImpOffsetCurve3d.h"

using namespace Norvane::Ko::detail;
using namespace IntersectionCode;

namespace {

const RyGeImpCompositeCurve3d* AsComposite(const RyGeImpCurve3d& curve)
{
    return curve.isKindOf(EntityKind::compositeCurve, false)
               ? static_cast<const RyGeImpCompositeCurve3d*>(&curve)
               : nullptr;
}

}  // namespace

OffsetSwallowtail::OffsetSwallowtail(const OffsetOutline& outline, const RyGeInterval& cusps)
    : outline_(&outline), cusps_(cusps)
{
    constexpr double tiny = 0.001;  // of the distance
    // In widths of the stretch: a tiny loop is as narrow as the tolerance for some times its own width.
    constexpr double reachOfTinyOne = 10.0, reachOfOthers = 0.01;
    const double size =
        outline.curve->evalPoint(cusps.lower).distanceTo(outline.curve->evalPoint(cusps.upper));
    const bool isTiny = size < tiny * std::abs(outline.distance);
    reach_ = (isTiny ? reachOfTinyOne : reachOfOthers) * (cusps.upper - cusps.lower);
}

bool OffsetSwallowtail::noteCrossing(double onBefore, int& codeBefore, double onAfter, int& codeAfter)
{
    // A tiny swallowtail is crossed so near to its cusps that tangents mean nothing and that the search may
    // find several places. How it is crossed is clear, and one of them will do.
    const auto isNear = [this](double beforeCusp, double behindCusp) {
        return std::abs(beforeCusp - cusps_.lower) < reach_ && std::abs(behindCusp - cusps_.upper) < reach_;
    };
    if (isNear(onBefore, onAfter)) {
        if (isNear(onBefore_, onAfter_)) return false;
        codeBefore = toTheLeft() ? crossingPositive : crossingNegative;
        codeAfter = toTheLeft() ? crossingNegative : crossingPositive;
    }
    if (onBefore > onBefore_) {
        onBefore_ = onBefore;
        codeBefore_ = codeBefore;
    }
    if (onAfter < onAfter_) {
        onAfter_ = onAfter;
        codeAfter_ = codeAfter;
    }
    return true;
}

void OffsetSwallowtail::remove(OffsetLoopGraph& graph, const RyGeInterval& before, const RyGeInterval& after,
                               const RyGeTol& tol) const
{
    removeStretch(graph);
    if (!isClosed() && addMissedCrossing(graph, before, after, tol)) graph.dropStretch(cusps_);
}

void OffsetSwallowtail::removeStretch(OffsetLoopGraph& graph) const
{
    if (turnsSharply()) graph.dropStretch(cusps_);
}

/// Whether the original curve is bent clearly more than the offset can follow. Otherwise the stretch between
/// the cusps is so small that it doesn't matter.
bool OffsetSwallowtail::turnsSharply() const
{
    constexpr double slight = 0.01;  // of the distance
    double middle = std::midpoint(cusps_.lower, cusps_.upper);
    const RyGeImpCurve3d* curve = outline_->curve.get();
    if (const RyGeImpCompositeCurve3d* composite = AsComposite(*curve)) {
        const RyGeImpCompositeCurve3d::Place place = composite->placeOf(middle);
        curve = &composite->componentAt(place.component);
        middle = place.parameter;
    }
    if (!curve->isKindOf(EntityKind::offsetCurve, false)) return true;
    const ResolvedOffset offset = ResolveOffsetBaseCurve(static_cast<const RyGeImpOffsetCurve3d&>(*curve));
    std::array<RyGeVector3d, 2> derivatives;
    offset.base->evalPointAndDerivs(offset.baseParamOf(middle), derivatives);
    const auto& [first, second] = derivatives;
    const double distance = std::abs(offset.distance), speed = first.length();
    const double curvature = first.crossProduct(second).length() / (speed * speed * speed);
    return !(distance - 1.0 / curvature <= slight * distance);
}

/// Whether the two pieces were found to cross in the way that closes the loop.
bool OffsetSwallowtail::isClosed() const
{
    const auto isPositive = [](int code) {
        return code == crossingPositive || code == contactOnRight || code == stretchEndsPositive;
    };
    const auto isNegative = [](int code) {
        return code == crossingNegative || code == contactOnLeft || code == stretchEndsNegative;
    };
    return toTheLeft() ? isPositive(codeBefore_) && isNegative(codeAfter_)
                       : isNegative(codeBefore_) && isPositive(codeAfter_);
}

/// The search can miss the crossing that closes a small loop. It lies near the place where the tangents
/// beside the two cusps cross.
bool OffsetSwallowtail::addMissedCrossing(OffsetLoopGraph& graph, RyGeInterval before, RyGeInterval after,
                                          const RyGeTol& tol) const
{
    const RyGeImpCurve3d& curve = *outline_->curve;
    const bool isOnePiece = before.lower == after.lower;
    constexpr double besideCusp = 0.01;  // in widths of the stretch
    const double margin = besideCusp * (cusps_.upper - cusps_.lower);
    before = {before.lower + margin, before.upper - margin};
    after = {after.lower + margin, after.upper - margin};
    if (isOnePiece) {
        // It leads all around from the second cusp to the first one. Its halves must not touch, lest their
        // joint be found.
        constexpr double pastMiddle = 0.51;
        before.lower = std::lerp(before.lower, before.upper, pastMiddle);
        after.upper = std::lerp(after.upper, after.lower, pastMiddle);
    }
    if (const RyGeImpCompositeCurve3d* composite = AsComposite(curve)) {
        const int component = composite->placeOf(before.upper).component;
        if (composite->placeOf(after.lower).component != component) return false;
        before.lower = std::max(before.lower, composite->breakAt(component));
        after.upper = std::min(after.upper, composite->breakAt(component + 1));
    }

    const RyGeVector3d& normal = outline_->normal;
    RyGeVector3d u, v;
    const RyGePoint3d p = curve.evalPointAndDerivs(before.upper, {&u, 1});
    const RyGePoint3d q = curve.evalPointAndDerivs(after.lower, {&v, 1});
    const double cross = normal.dotProduct(u.crossProduct(v));
    const double alongU = normal.dotProduct((q - p).crossProduct(v)) / cross;
    const double alongV = normal.dotProduct((q - p).crossProduct(u)) / cross;
    if (!(alongU < 0.0 && alongV > 0.0) || (cross > 0.0) != toTheLeft()) return false;

    const RyGePoint3d near = p + alongU * u;
    double onBefore = RefineClosestPointParam(curve, near, before.upper, before, RyGeDefaultTol.pointTol);
    double onAfter = RefineClosestPointParam(curve, near, after.lower, after, RyGeDefaultTol.pointTol);
    CurveAt a = {curve, {}}, b = {curve, {}};
    if (!SolveCurvePairInBox(a, b, 3, before, after, 1, onBefore, onAfter, tol.pointTol)) return false;

    const RyGePoint3d point = curve.evalPoint(onBefore);
    if (graph.findNode(point, onBefore) != nullptr || graph.findNode(point, onAfter) != nullptr) return false;
    const int codeBefore = toTheLeft() ? crossingPositive : crossingNegative;
    const int codeAfter = toTheLeft() ? crossingNegative : crossingPositive;
    graph.addMeeting({point, onBefore, onAfter, codeBefore, codeAfter, tol.pointTol}, true);
    return true;
}
