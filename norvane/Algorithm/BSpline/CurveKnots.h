#pragma once

#include <optional>
#include <span>
#include <utility>

#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"

namespace BSplineAux {

// The same curve over other knots, in parts and in one with another. Bezier curves get knots for it.

/// The polar form of the polynomial at `place`: it takes as many parameters as its degree, which ascend. With
/// all of them equal it is the point there, and with consecutive knots a control point, whatever knots the
/// curve gets.
NORVANE_API WeightedPoint SplineCurveBlossom(const BSplineCurve2d& curve, double place, const double* params);

/// The polynomial between two neighbouring knots, as a Bezier curve.
struct BezierPiece {
    double from, to;
    std::vector<WeightedPoint> points;

    BezierPiece(double from, double to) : from(from), to(to) {}
};
NORVANE_API std::vector<BezierPiece> SplineCurveBezierPieces(const BSplineCurve2d& curve);

/// The curve with more knots, which ascend. Those that don't lie between its ends move just inside. None when
/// they don't ascend.
NORVANE_API std::optional<BSplineCurve2d> SplineCurveRefineKnots(const BSplineCurve2d& curve,
                                                                 std::span<const double> knots);
/// The curve with the knot `t` up to `count` times more, as long as no corner could form there.
NORVANE_API BSplineCurve2d SplineCurveInsertKnot(const BSplineCurve2d& curve, double t, int count);

/// The open curves before and behind `t`; none when it doesn't lie between the ends.
NORVANE_API std::optional<std::pair<BSplineCurve2d, BSplineCurve2d>> SplineCurveSplitAt(
    const BSplineCurve2d& curve, double t);
/// The part between two parameters as an open curve from its first control point to its last one. None when
/// it has no length.
NORVANE_API std::optional<BSplineCurve2d> SplineCurveExtract(const BSplineCurve2d& curve, double t1,
                                                             double t2);
/// The whole curve in that form. A periodic one ends exactly where it starts.
NORVANE_API BSplineCurve2d SplineCurveClamp(const BSplineCurve2d& curve);

/// Gives two curves the same coordinates and form: both have knots, and both are open unless both are
/// periodic.
NORVANE_API void SplineCurveMakeCompatible(BSplineCurve2d& a, BSplineCurve2d& b);
/// Gives two such curves of one order the same knots, those of both. `b` then has the parameters of `a`.
NORVANE_API void SplineCurveShareKnots(BSplineCurve2d& a, BSplineCurve2d& b);

/// Lets `b` follow on `a`, in steps of its own parameters. Where the end of `a` and the start of `b` coincide
/// they become one control point, else the curve jumps. The order is the higher one of both.
NORVANE_API BSplineCurve2d SplineCurveJoin(const BSplineCurve2d& a, const BSplineCurve2d& b);

}  // namespace BSplineAux
