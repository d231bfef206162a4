/*
 * Converts between closed polygons and lists of curves, and measures enclosed area. A polygon is
 * split at two far corners and each half simplified to line sides; the other way, lines and arcs
 * are sampled back into corners. The last corner joins the first without repeating it.
 */
#include "norvane/Algorithm/plane/PolygonRim.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "norvane/Algorithm/profile/PolylineSimplifier.h"

namespace Norvane::Ko::detail {

namespace {

/// How far an arc runs round, counterclockwise if positive.
double SweepOf(const CurveRecord2d& arc)
{
    // Taken in the direction of the arc and wrapped past zero: with the flag set, 6.0 to 0.5 gives
    // -5.5, plus a full turn about 0.78.
    const double turn = arc.flag != 0 ? arc.d3 - arc.d2 : arc.d2 - arc.d3;
    const double sweep = turn < 0.0 ? turn + 2.0 * std::numbers::pi : turn;
    return arc.flag != 0 ? sweep : -sweep;
}

}  // namespace

CurveList SidesOfPolygon(const std::vector<RyGePoint2d>& polygon, double tolerance)
{
    // Needs at least one corner.
    const RyGePoint2d start = polygon.front();
    const auto farthest = std::ranges::max_element(
        polygon, {}, [&](const RyGePoint2d& p) { return (p - start).lengthSquared(); });
    if ((*farthest - start).lengthSquared() < hull::PolylineSimplifier::coincidence) return {};

    // There and back: the simplifier needs polylines with two ends.
    CurveList sides;
    hull::PolylineSimplifier simplifier;
    simplifier.tolerance = tolerance * tolerance;
    const auto addSides = [&] {
        simplifier.DP();
        for (std::size_t i = 1; i < simplifier.keys.size(); ++i)
            sides.push_back(std::make_unique<LinePrimitive>(*simplifier.keys[i - 1], *simplifier.keys[i]));
    };
    // Both halves hold the farthest corner, and the second returns to the start, so the sides
    // close the ring.
    simplifier.points.assign(polygon.begin(), farthest + 1);
    addSides();
    simplifier.points.assign(farthest, polygon.end());
    simplifier.points.push_back(start);
    addSides();
    return sides;
}

std::vector<RyGePoint2d> PolygonAlong(const CurveList& curves)
{
    // Strays from an arc by a thousandth of its radius.
    constexpr double widestStep = 5.0 * std::numbers::pi / 180.0;
    std::vector<RyGePoint2d> polygon;
    for (const std::unique_ptr<PrimitiveCurve>& curve : curves) {
        // The end is left out, since the next curve begins there.
        polygon.push_back(curve->StartPoint());
        const CurveRecord2d record = curve->Record();
        if (record.kind != CurveRecord2d::arc) continue;
        // An arc of 88 degrees gets 18 steps, hence 17 points between its ends.
        const double sweep = SweepOf(record), steps = std::ceil(std::abs(sweep) / widestStep);
        for (double step = 1.0; step < steps; ++step) {
            const double angle = record.d2 + sweep * step / steps;
            polygon.push_back(
                {record.d0 + record.d4 * std::cos(angle), record.d1 + record.d4 * std::sin(angle)});
        }
    }
    return polygon;
}

double AreaWithin(const std::vector<RyGePoint2d>& polygon)
{
    double area = 0.0;
    for (std::size_t i = 2; i < polygon.size(); ++i) {
        const RyGeVector2d from = polygon[i - 1] - polygon[0], to = polygon[i] - polygon[0];
        // Signed triangles fan out from the first corner, so those outside a concave polygon
        // cancel out. Fewer than three corners give 0.
        area += 0.5 * (from.x * to.y - from.y * to.x);
    }
    return std::abs(area);
}

}  // namespace Norvane::Ko::detail
