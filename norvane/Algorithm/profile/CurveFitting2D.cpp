/*
 * Fits both a line and an arc to the points, scores each by its distances from them, and returns
 * the better one, with a handicap for the arc.
 */
#include "norvane/Algorithm/profile/CurveFitting2D.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "norvane/core/numeric/Diagonal.h"

namespace Norvane::Ko::detail {

namespace {

/// How closely `curve` follows the points, infinite for a perfect fit; 0 when it doesn't represent them.
double ScoreOf(const PrimitiveCurve& curve, std::span<const RyGePoint2d> points, double tolerance)
{
    if (3.0 * tolerance > curve.Length()) return 0.0;
    double sum = 0.0, largest = 0.0;
    for (const RyGePoint2d& p : points) {
        const double distance = std::abs(curve.Distance(p));
        sum += distance;
        largest = std::max(largest, distance);
    }
    const double mean = sum / static_cast<double>(points.size());
    // Without points the mean is NaN, which the negated comparison rejects, too.
    if (!(mean < 2.0 * tolerance)) return 0.0;
    // A mean of 0.1 and a largest distance of 0.5 give 1 / 0.104, about 9.6.
    return 1.0 / (0.99 * mean + 0.01 * largest);
}

}  // namespace

std::unique_ptr<PrimitiveCurve> FitCurve2d(std::span<const RyGePoint2d> points, double tolerance)
{
    std::unique_ptr<PrimitiveCurve> best;
    double scoreToBeat = 0.0;
    if (std::unique_ptr<LinePrimitive> line = LinePrimitive::LSFit(points)) {
        const double score = ScoreOf(*line, points, tolerance);
        if (score > 0.0) best = std::move(line);
        // A line that scores 10 makes the arc need more than 30; a rejected line leaves the bar at
        // 0.
        scoreToBeat = arcAdvantage * score;
    }
    std::unique_ptr<ArcPrimitive> arc = ArcPrimitive::LSFit(points);
    if (arc && arc->Radius() <= largestArcRadius * DiagonalAround(points) &&
        ScoreOf(*arc, points, tolerance) > scoreToBeat)
        best = std::move(arc);
    return best;
}

}  // namespace Norvane::Ko::detail
