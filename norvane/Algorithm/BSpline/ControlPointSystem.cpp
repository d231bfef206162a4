#include "norvane/Algorithm/BSpline/ControlPointSystem.h"

#include <algorithm>

namespace BSplineAux {

Norvane::Ko::detail::EnvelopeMatrix ControlPointSystem(const BSplineCurve2d& curve, int unknownsPerPoint)
{
    std::vector<int> firstColumns;
    for (int i = 0; i < curve.controlPointCount(); ++i) {
        // The last control points of a closed curve meet the first ones again.
        const bool meetsStart = curve.periodic && i + curve.order > curve.controlPointCount();
        const int firstNeighbour = meetsStart ? 0 : std::max(i - curve.order + 1, 0);
        firstColumns.insert(firstColumns.end(), unknownsPerPoint, firstNeighbour * unknownsPerPoint);
    }
    return Norvane::Ko::detail::EnvelopeMatrix(std::move(firstColumns));
}

}  // namespace BSplineAux
