/*
 * Copies the stretch of a curve between two parameters onto the end of a composite curve, going
 * down through nested composite curves and turning the pieces round when the stretch runs
 * backwards.
 */
#include "norvane/geometry/composite/CurveParts.h"

#include <algorithm>

namespace Norvane::Ko::detail {

void AppendPart(RyGeImpCompositeCurve3d& result, const RyGeImpCurve3d& curve, double from, double to)
{
    if (!curve.isKindOf(EntityKind::compositeCurve, false)) {
        std::unique_ptr<RyGeImpCurve3d> part = CopyOf<RyGeImpCurve3d>(curve);
        part->setInterval({std::min(from, to), std::max(from, to)}, false);
        if (from > to) part->reverseParam();
        result.append(std::move(part));
        return;
    }
    const auto& composite = static_cast<const RyGeImpCompositeCurve3d&>(curve);
    if (composite.componentCount() == 0) return;
    const RyGeImpCompositeCurve3d::Place start = composite.placeOf(from), end = composite.placeOf(to);
    const int step = from > to ? -1 : 1;
    // Components between the first and the last are taken whole. Going down they are passed from
    // upper to lower end, so the recursive call sees from > to and reverses each of them.
    for (int i = start.component;; i += step) {
        const RyGeImpCurve3d& component = composite.componentAt(i);
        const RyGeInterval whole = component.getInterval();
        AppendPart(result, component,
                   i == start.component ? start.parameter : (step > 0 ? whole.lower : whole.upper),
                   i == end.component ? end.parameter : (step > 0 ? whole.upper : whole.lower));
        if (i == end.component) return;
    }
}

}  // namespace Norvane::Ko::detail
