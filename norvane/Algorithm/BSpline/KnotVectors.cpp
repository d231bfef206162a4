/*
 * Builds knot vectors for B-spline curves and maps existing ones to another interval. The open
 * variants first make the distinct knots, controlPointCount - order + 2 of them, and then pass
 * through Clamped, which repeats the ends. Averaging falls back to even knots where the parameters
 * can't provide a usable range.
 */
#include "norvane/Algorithm/BSpline/KnotVectors.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace BSplineAux {
namespace {

/// Repeats the first and the last of the knots until each is there `order` times.
RyGeKnotVector Clamped(std::vector<double> knots, int order)
{
    knots.insert(knots.begin(), order - 1, knots.front());
    knots.insert(knots.end(), order - 1, knots.back());
    return RyGeKnotVector(std::move(knots));
}

/// The means of `width` neighbouring values each.
std::vector<double> MovingAverage(std::span<const double> values, std::size_t width)
{
    std::vector<double> means;
    // Needs at least `width` values, as the first window is summed without a check.
    double sum = std::accumulate(values.begin(), values.begin() + width, 0.0);
    means.push_back(sum / width);
    for (std::size_t i = width; i < values.size(); ++i) {
        sum += values[i] - values[i - width];
        means.push_back(sum / width);
    }
    return means;
}

/// Places the knots evenly along the list of parameters.
std::vector<double> SpreadOver(std::span<const double> params, int count)
{
    std::vector<double> knots(count);
    const double last = static_cast<double>(params.size() - 1);
    for (int i = 0; i < count; ++i) {
        const double place = i * last / (count - 1);
        // The last place is the last index itself. Stepping back by one keeps below + 1 inside the
        // list, and the fraction of 1 then yields the last parameter.
        const std::size_t below = std::min(static_cast<std::size_t>(place), params.size() - 2);
        knots[i] = std::lerp(params[below], params[below + 1], place - below);
    }
    return knots;
}

}  // namespace

RyGeKnotVector SplineKnotUniform(int controlPointCount, int order, bool periodic)
{
    // An open curve with 6 control points of order 4 has 3 spans, so 4 distinct knots and 10 after
    // clamping. A periodic one has 6 spans and 3 more knots on each side, 13 in all.
    const int spans = periodic ? controlPointCount : controlPointCount - order + 1;
    const int outside = periodic ? order - 1 : 0;
    std::vector<double> knots;
    for (int i = -outside; i <= spans + outside; ++i)
        knots.push_back(static_cast<double>(i) / spans);
    return periodic ? RyGeKnotVector(std::move(knots)) : Clamped(std::move(knots), order);
}

RyGeKnotVector SplineKnotAveraged(std::span<const double> params, int controlPointCount, int order)
{
    const int paramCount = static_cast<int>(params.size()), distinct = controlPointCount - order + 2;
    if (paramCount < 2) return SplineKnotUniform(controlPointCount, order, false);
    if (paramCount < controlPointCount) return Clamped(SpreadOver(params, distinct), order);

    // Chosen so that the number of means equals `distinct`: 10 parameters, 6 control points and
    // order 4 give width 7 and 4 means. Width 0 comes up for order 1 with equal counts.
    const int width = order - 1 + paramCount - controlPointCount;
    if (width < 1) return SplineKnotUniform(controlPointCount, order, false);
    std::vector<double> knots = MovingAverage(params, width);
    const double first = knots.front(), range = knots.back() - first;
    // Equal parameters leave no range to divide by. The negated test also catches NaN.
    if (!(range > 0.0)) return SplineKnotUniform(controlPointCount, order, false);
    // The means start and end inside the parameters, so they are stretched to reach both ends.
    for (double& knot : knots)
        knot = std::lerp(params.front(), params.back(), (knot - first) / range);
    return Clamped(std::move(knots), order);
}

RyGeKnotVector SplineKnotMapped(const RyGeKnotVector& knots, double from, double to, double newFrom,
                                double newTo)
{
    const double factor = (newTo - newFrom) / (to - from);
    std::vector<double> mapped;
    // Knots equal to `to` get newTo itself, because rounding in the product could miss it and
    // split a repeated end knot from the new bound. `from` and `to` must differ.
    for (const double knot : knots)
        mapped.push_back(knot == to ? newTo : newFrom + (knot - from) * factor);
    return RyGeKnotVector(std::move(mapped));
}

}  // namespace BSplineAux
