#include "norvane/Algorithm/plane/PolygonRim.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "norvane/Algorithm/profile/PolylineSimplifier.h"

namespace Norvane::Ko::detail {

namespace {

/// The area between an arc and its chord, positive for an arc that runs counterclockwise.
double AreaOverChord(const CurveRecord2d& arc)
{
    const double turn = arc.flag != 0 ? arc.d3 - arc.d2 : arc.d2 - arc.d3;
    const double sweep = turn < 0.0 ? turn + 2.0 * std::numbers::pi : turn;
    const double area = 0.5 * arc.d4 * arc.d4 * (sweep - std::sin(sweep));
    return arc.flag != 0 ? area : -area;
}

}  // namespace

CurveList SidesOfPolygon(const std::vector<RyGePoint2d>& polygon, double tolerance)
{
    const RyGePoint2d start = polygon.front();
    const auto farthest = std::ranges::max_element(
        polygon, {}, [&](const RyGePoint2d& p) { return (p - start).lengthSquared(); });
    if (*farthest == start) return {};

    // There and back: the simplifier needs polylines with two ends.
    CurveList sides;
    hull::PolylineSimplifier simplifier;
    simplifier.tolerance = tolerance * tolerance;
    const auto addSides = [&] {
        simplifier.DP();
        for (std::size_t i = 1; i < simplifier.keys.size(); ++i)
            sides.push_back(std::make_unique<LinePrimitive>(*simplifier.keys[i - 1], *simplifier.keys[i]));
    };
    simplifier.points.assign(polygon.begin(), farthest + 1);
    addSides();
    simplifier.points.assign(farthest, polygon.end());
    simplifier.points.push_back(start);
    addSides();
    return sides;
}

double AreaWithin(const CurveList& curves)
{
    double area = 0.0;
    for (const std::unique_ptr<PrimitiveCurve>& curve : curves) {
        const RyGePoint2d& origin = curves.front()->StartPoint();
        const RyGeVector2d from = curve->StartPoint() - origin, to = curve->EndPoint() - origin;
        area += 0.5 * (from.x * to.y - from.y * to.x);
        const CurveRecord2d record = curve->Record();
        if (record.kind == CurveRecord2d::arc) area += AreaOverChord(record);
    }
    return std::abs(area);
}

}  // namespace Norvane::Ko::detail
