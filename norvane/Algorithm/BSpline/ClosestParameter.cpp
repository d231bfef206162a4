/*
 * Finds closest places by branch and bound. The constructor cuts the curve into Bezier pieces and
 * builds a binary tree of boxes over them. A query then walks down the tree with one record of the
 * best place so far, and skips each half whose box is no nearer than that. In the pieces it
 * reaches, it measures both ends and the turns of the distance. Building and searching must halve
 * the range of pieces alike, because a box is tied to its pieces by its node number alone.
 */
#include "norvane/Algorithm/BSpline/ClosestParameter.h"

#include <bit>
#include <cmath>

#include "norvane/Algorithm/BSpline/CurveEvaluation.h"
#include "norvane/geometry/splines/BezierTurns.h"

namespace BSplineAux {

struct ClosestParameter::Closest {
    RyGePoint2d point;
    double param;
    double distance = HUGE_VAL;

    void tryPlace(double t, double distanceThere)
    {
        if (!(distanceThere < distance)) return;
        distance = distanceThere;
        param = t;
    }
};

ClosestParameter::ClosestParameter(const BSplineCurve2d& curve)
    : startParam_(curve.startParam()),
      endParam_(curve.endParam()),
      start_(PlanarPoint(SplineCurveEvaluate(curve, startParam_))),
      end_(PlanarPoint(SplineCurveEvaluate(curve, endParam_))),
      pieces_(SplineCurveBezierPieces(curve))
{
    if (pieces_.empty()) return;
    // Room for the deepest node. Five pieces are halved down to nodes 14 and 15, and bit_ceil(5) =
    // 8 gives 16 boxes; node 0 stays unused.
    boxes_.resize(2 * std::bit_ceil(pieces_.size()));
    buildBoxes(1, 0, pieces_.size());
}

double ClosestParameter::closestParam(const RyGePoint2d& point) const
{
    Closest closest{point, startParam_};
    // The order matters: a later candidate must be strictly closer to win, so the second end keeps
    // a tie with the first, and both keep a tie with any piece.
    closest.tryPlace(endParam_, point.distanceTo(end_));
    closest.tryPlace(startParam_, point.distanceTo(start_));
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
    // The best distance is read when this runs, not when it is defined. Called after the upper
    // half, it can therefore skip the lower one thanks to what was found there.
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
    // Measured from the point.
    InlineArray<WeightedPoint, 8> around(piece.points.data(), static_cast<int>(piece.points.size()));
    for (WeightedPoint& p : around) {
        p.x -= closest.point.x;
        p.y -= closest.point.y;
    }
    const int degree = around.size() - 1;
    closest.tryPlace(piece.from, PlanarPoint(around[0]).asVector().length());
    closest.tryPlace(piece.to, PlanarPoint(around[degree]).asVector().length());
    for (const double t : Norvane::Ko::detail::TurnsOfDistance({around.data(), piece.points.size()})) {
        // De Casteljau's scheme overwrites its points, so each turn starts from a fresh copy.
        // After `degree` rounds the first entry is the place at t.
        InlineArray<WeightedPoint, 8> between = around;
        for (int count = degree; count > 0; --count) {
            for (int i = 0; i < count; ++i) {
                between[i] = (1.0 - t) * between[i];
                between[i] += t * between[i + 1];
            }
        }
        closest.tryPlace(std::lerp(piece.from, piece.to, t), PlanarPoint(between[0]).asVector().length());
    }
}

}  // namespace BSplineAux
