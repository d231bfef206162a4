#pragma once

#include <span>

#include "norvane/geometry/kernel/Vectors.h"
#include "norvane/geometry/numeric/InlineArray.h"

/// A point times its weight, and the weight. Sums of such points are again one.
struct WeightedPoint {
    double x, y, z, w;

    friend bool operator==(const WeightedPoint&, const WeightedPoint&) = default;
    WeightedPoint& operator+=(const WeightedPoint& p) { return *this = {x + p.x, y + p.y, z + p.z, w + p.w}; }
    friend WeightedPoint operator*(double s, const WeightedPoint& p)
    {
        return {s * p.x, s * p.y, s * p.z, s * p.w};
    }
    friend WeightedPoint operator-(const WeightedPoint& a, const WeightedPoint& b)
    {
        return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w};
    }
};

/// One stretch of a NURBS curve, between two neighbouring knots. There the weighted point is a polynomial of
/// the parameter, which depends on degree + 1 control points. It goes on beyond the two knots.
///
/// Up to degree 7 nothing here needs heap storage.
class RyGeEvalDataNurbCrv {
public:
    /// `knots` starts with the knot that has the index of the first of the control points, which are still to
    /// be set. The knots are borrowed.
    RyGeEvalDataNurbCrv(int degree, const double* knots) : degree_(degree), knots_(knots)
    {
        points_.assign(degree + 1, {});
    }
    void setControlPoint(int i, const RyGePoint3d& p, double weight)
    {
        points_[i] = {weight * p.x, weight * p.y, weight * p.z, weight};
    }
    void setControlPoint(int i, const WeightedPoint& p) { points_[i] = p; }

    // Both answers use up the control points.

    /// Fills `values` with the weighted point at `t` and as many of its derivatives as there is room for.
    void evaluate(double t, std::span<WeightedPoint> values) &&;

    /// The polar form: the polynomial made a function of as many parameters as its degree, which ascend. With
    /// all of them equal it is the weighted point there, and with consecutive knots a control point, whatever
    /// knots the curve is given.
    WeightedPoint blossom(const double* params) &&;

private:
    // The control points become the value in `degree_` steps; step 1 is the first one. In each of them
    // neighbours are joined, so that the points from `step` on remain.
    double gap(int step, int i) const { return knots_[i + degree_ + 1 - step] - knots_[i]; }
    void interpolate(int step, double t);
    WeightedPoint derivative(int order) const;

    int degree_;
    const double* knots_;
    InlineArray<WeightedPoint, 8> points_;
};
