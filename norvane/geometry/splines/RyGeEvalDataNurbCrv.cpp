#include "norvane/geometry/splines/RyGeEvalDataNurbCrv.h"

#include <algorithm>

void RyGeEvalDataNurbCrv::interpolate(Points& points, int step, double t) const
{
    WeightedPoint* p = points.data();
    for (int i = degree_; i >= step; --i) {
        const double fraction = (t - knots_[i]) / gap(step, i);
        p[i] = fraction * p[i];
        p[i] += (1.0 - fraction) * p[i - 1];
    }
}

void RyGeEvalDataNurbCrv::differentiate(Points& points, int step) const
{
    WeightedPoint* p = points.data();
    for (int i = degree_; i >= step; --i)
        p[i] = 1.0 / gap(step, i) * (p[i] - p[i - 1]);
}

void RyGeEvalDataNurbCrv::evaluate(double t, std::span<WeightedPoint> values) const
{
    // All values share the first steps. In the others a derivative takes differences instead.
    const int highest = std::min(static_cast<int>(values.size()) - 1, degree_);
    const int shared = degree_ - highest;
    Points points = points_;
    for (int step = 1; step <= shared; ++step)
        interpolate(points, step, t);

    double factor = 1.0;
    for (int order = 1; order <= highest; ++order) {
        Points differences = points;
        factor *= degree_ + 1 - order;
        for (int step = shared + 1; step <= shared + order; ++step)
            differentiate(differences, step);
        for (int step = shared + order + 1; step <= degree_; ++step)
            interpolate(differences, step, t);
        values[order] = factor * differences[degree_];
    }
    for (int step = shared + 1; step <= degree_; ++step)
        interpolate(points, step, t);
    values[0] = points[degree_];
    std::fill(values.begin() + highest + 1, values.end(), WeightedPoint{});
}

WeightedPoint RyGeEvalDataNurbCrv::blossom(const double* params) const
{
    // Any order will do. This one finds the control point of consecutive knots without rounding.
    Points points = points_;
    int step = 0, low = 0, high = degree_;
    while (high > 0 && params[high - 1] >= knots_[degree_ + 1])
        interpolate(points, ++step, params[--high]);
    while (low < high)
        interpolate(points, ++step, params[low++]);
    return points[degree_];
}
