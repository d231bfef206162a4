#include "norvane/Algorithm/BSpline/ClosestParameter.h"

#include <bit>
#include <cmath>

#include "norvane/Algorithm/BSpline/CurveEvaluation.h"
#include "norvane/geometry/splines/BezierTurns.h"

namespace BSplineAux {

struct ClosestParameter::Closest {
    const BSplineCurve2d& curve;
    RyGePoint2d point;
    double param;
    double distance = HUGE_VAL;

    void consider(double t, const RyGePoint2d& place)
    {
        const double d = point.distanceTo(place);
        if (!(d < distance)) return;
        distance = d;
        param = t;
    }
    void tryParam(double t) { consider(t, PlanarPoint(SplineCurveEvaluate(curve, t))); }
};

ClosestParameter::ClosestParameter(const BSplineCurve2d& curve)
    : curve_(curve),
      start_(PlanarPoint(SplineCurveEvaluate(curve, curve.startParam()))),
      end_(PlanarPoint(SplineCurveEvaluate(curve, curve.endParam()))),
      pieces_(SplineCurveBezierPieces(curve))
{
    if (pieces_.empty()) return;
    boxes_.resize(2 * std::bit_ceil(pieces_.size()));
    buildBoxes(1, 0, pieces_.size());
}

double ClosestParameter::closestParam(const RyGePoint2d& point) const
{
    Closest closest{curve_, point, curve_.startParam()};
    closest.consider(curve_.endParam(), end_);
    closest.consider(curve_.startParam(), start_);
    if (!pieces_.empty()) search(1, 0, pieces_.size(), closest);
    return closest.param;
}

void ClosestParameter::buildBoxes(std::size_t node, std::size_t first, std::size_t last)
{
    for (std::size_t i = first; i < last; ++i) {
        for (const WeightedPoint& p : pieces_[i].points)
            boxes_[node].enclose({p.x, p.y, 0.0});
    }
    if (last - first < 2) return;
    const std::size_t middle = first + (last - first) / 2;
    buildBoxes(2 * node, first, middle);
    buildBoxes(2 * node + 1, middle, last);
}

void ClosestParameter::search(std::size_t node, std::size_t first, std::size_t last, Closest& closest) const
{
    if (last - first == 1) return searchPiece(pieces_[first], closest);

    const std::size_t middle = first + (last - first) / 2;
    const RyGePoint3d point = {closest.point.x, closest.point.y, 0.0};
    const double lower = boxes_[2 * node].distanceTo(point), upper = boxes_[2 * node + 1].distanceTo(point);
    const auto searchLower = [&] {
        if (lower < closest.distance) search(2 * node, first, middle, closest);
    };
    // What lies nearer often rules out the rest.
    if (lower <= upper) searchLower();
    if (upper < closest.distance) search(2 * node + 1, middle, last, closest);
    if (lower > upper) searchLower();
}

void ClosestParameter::searchPiece(const BezierPiece& piece, Closest& closest) const
{
    InlineArray<WeightedPoint, 8> around(piece.points.data(), static_cast<int>(piece.points.size()));
    for (WeightedPoint& p : around) {
        p.x -= closest.point.x;
        p.y -= closest.point.y;
    }
    closest.consider(piece.from, PlanarPoint(piece.points.front()));
    closest.consider(piece.to, PlanarPoint(piece.points.back()));
    for (const double t : Norvane::Ko::detail::TurnsOfDistance({around.data(), piece.points.size()}))
        closest.tryParam(std::lerp(piece.from, piece.to, t));
}

}  // namespace BSplineAux
