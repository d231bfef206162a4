/*
 * Evaluates one polynomial stretch of a NURBS curve by de Boor's algorithm, working in place. Both
 * evaluate and blossom run interpolate for steps 1 to degree_, and the last point is then the
 * result. Derivatives are taken from the points between these steps.
 */
#include "norvane/geometry/splines/RyGeEvalDataNurbCrv.h"

#include <algorithm>
#include <array>

void RyGeEvalDataNurbCrv::interpolate(int step, double t)
{
    WeightedPoint* p = points_.data();
    // Downwards, because p[i] needs p[i - 1] as the previous step left it.
    for (int i = degree_; i >= step; --i) {
        const double fraction = (t - knots_[i]) / gap(step, i);
        p[i] = fraction * p[i];
        p[i] += (1.0 - fraction) * p[i - 1];
    }
}

/// When `order` steps are left, their points also give this derivative: by differences.
WeightedPoint RyGeEvalDataNurbCrv::derivative(int order) const
{
    // Room for order 3 at most. For a cubic and order 2 the factors below are 3, then 2.
    std::array<WeightedPoint, 4> differences;
    const int first = degree_ - order;
    std::copy_n(points_.data() + first, order + 1, differences.begin());
    for (int step = first + 1; step <= degree_; ++step) {
        const double factor = degree_ + first + 1 - step;
        for (int i = degree_; i >= step; --i)
            differences[i - first] =
                factor / gap(step, i) * (differences[i - first] - differences[i - first - 1]);
    }
    return differences[order];
}

void RyGeEvalDataNurbCrv::evaluate(double t, std::span<WeightedPoint> values) &&
{
    const int highest = std::min(static_cast<int>(values.size()) - 1, degree_);
    for (int left = degree_; left > 0; --left) {
        if (left <= highest) values[left] = derivative(left);
        interpolate(degree_ + 1 - left, t);
    }
    values[0] = points_[degree_];
    // Derivatives above the degree of a polynomial are zero.
    std::fill(values.begin() + highest + 1, values.end(), WeightedPoint{});
}

WeightedPoint RyGeEvalDataNurbCrv::blossom(const double* params) &&
{
    // Any order will do. This one finds the control point of consecutive knots without rounding.
    int step = 0, low = 0, high = degree_;
    while (high > 0 && params[high - 1] >= knots_[degree_ + 1])
        interpolate(++step, params[--high]);
    while (low < high)
        interpolate(++step, params[low++]);
    return points_[degree_];
}
