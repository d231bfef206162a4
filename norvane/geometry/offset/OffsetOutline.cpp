/*
 * Builds the closed way around a curve at a given distance, noting where it runs against the
 * curve. For a closed curve the offset on one side suffices. An open one gets a composite of one
 * side, a half circle, the reversed other side and a second half circle, with all but the first
 * side recorded as the removal.
 */
#include "norvane/geometry/offset/OffsetOutline.h"

#include <algorithm>
#include <numbers>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"

namespace Norvane::Ko::detail {
namespace {

using Curve = std::unique_ptr<RyGeImpCurve3d>;

/// Goes on with an offset, and adds its backward stretches.
void AppendOffset(RyGeImpCompositeCurve3d& outline, const RyGeImpCurve3d& offset,
                  const std::vector<RyGeInterval>& backward, std::vector<RyGeInterval>& stretches)
{
    const int first = outline.componentCount();
    const double start = outline.breakAt(first);
    outline.append(offset);
    if (outline.componentCount() == first) return;  // it has no length, or one that is no number
    const bool isComposite = offset.isKindOf(EntityKind::compositeCurve, false);
    // A composite's parameters shift as a whole: when the outline ended at 10 and the offset
    // begins at 2, its 3 becomes 11. Another curve becomes a single component, and the outline
    // converts its parameters.
    const auto paramOf = [&](double t) {
        return isComposite ? start + t - offset.getInterval().lower : outline.paramAt(first, t);
    };
    for (const RyGeInterval& stretch : backward)
        stretches.emplace_back(paramOf(stretch.lower), paramOf(stretch.upper));
}

}  // namespace

Curve TakeCurve(CurveOffset& offset)
{
    // Ownership moves only once the entity has proved to be a curve; otherwise it stays with
    // `offset`.
    if (offset.entity == nullptr || !offset.entity->isKindOf(EntityKind::curve, false)) return nullptr;
    return Curve(static_cast<RyGeImpCurve3d*>(offset.entity.release()));
}

std::optional<OffsetOutline> OutlineOfClosedCurve(const RyGeImpCurve3d& curve, double distance,
                                                  const RyGeVector3d& normal, OffsetCorner corner,
                                                  const RyGeTol& tol)
{
    CurveOffset offset = curve.makeOffsetCurve(distance, normal, corner, tol);
    Curve outline = TakeCurve(offset);
    if (outline == nullptr) return std::nullopt;
    return OffsetOutline{std::move(outline), normal, distance, std::move(offset.backward), std::nullopt};
}

std::optional<OffsetOutline> OutlineOfOpenCurve(const RyGeImpCurve3d& curve, double distance,
                                                const RyGeVector3d& normal, OffsetCorner corner,
                                                const RyGeTol& tol)
{
    CurveOffset side = curve.makeOffsetCurve(distance, normal, corner, tol);
    const Curve there = TakeCurve(side);
    if (there == nullptr) return std::nullopt;

    auto outline = std::make_unique<RyGeImpCompositeCurve3d>();
    if (curve.is2d()) outline->setTypeCode(-EntityKind::compositeCurve2d);
    std::vector<RyGeInterval> backward;
    AppendOffset(*outline, *there, side.backward, backward);
    // Read before the first cap is appended, so that the removal covers both caps and the way
    // back.
    const double removalStart = outline->getInterval().upper;

    const auto appendCap = [&](double param, double sign) {
        RyGeVector3d tangent;
        const RyGePoint3d centre = curve.evalPointAndDerivs(param, {&tangent, 1});
        // The axis turns with the sign of the distance so that the cap bulges away from the curve.
        // With normal z, tangent x and distance 1, the cap at the end runs from +y through +x to
        // -y, the one at the start from -y through -x to +y.
        const RyGeVector3d axis = distance > 0.0 ? -normal : normal;
        outline->append(RyGeCircularArc3d(centre, axis, sign * distance * normal.crossProduct(tangent),
                                          std::abs(distance), 0.0, std::numbers::pi));
    };
    const RyGeInterval interval = curve.getInterval();
    appendCap(interval.upper, 1.0);
    CurveOffset otherSide = curve.makeOffsetCurve(-distance, normal, corner, tol);
    if (const Curve back = TakeCurve(otherSide)) {
        const auto [lower, upper] = std::pair(back->getInterval().lower, back->getInterval().upper);
        back->reverseParam();
        // Reversal takes t to lower + upper - t. Over 0 to 10, the stretches 2 to 3 and 6 to 7
        // become 7 to 8 and 3 to 4, so the list is turned round to stay ascending.
        std::ranges::reverse(otherSide.backward);
        for (RyGeInterval& stretch : otherSide.backward)
            stretch = {lower + upper - stretch.upper, lower + upper - stretch.lower};
        AppendOffset(*outline, *back, otherSide.backward, backward);
    }
    appendCap(interval.lower, -1.0);
    const RyGeInterval removal = {removalStart, outline->getInterval().upper};
    return OffsetOutline{std::move(outline), normal, distance, std::move(backward), removal};
}

}  // namespace Norvane::Ko::detail
