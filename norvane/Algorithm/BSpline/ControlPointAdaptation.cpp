/*
 * Looks for a number of control points that suits the points, by trial. Each cycle refines the
 * current curve, adds up the squared errors per knot span, and from these either splits the worst
 * span, drops the idlest knot or stops. A result is kept only after it has passed the comparison
 * with the one before, so a step that spoils the fit is thrown away and the previous curve is
 * returned.
 */
#include "norvane/Algorithm/BSpline/ControlPointAdaptation.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "norvane/Algorithm/BSpline/CurveKnots.h"

namespace BSplineAux {
namespace {

/// The errors of the points between each two neighbouring knots, added up.
std::vector<double> ErrorsOfSpans(const RefinedCurve& refined)
{
    const RyGeKnotVector& knots = refined.curve.knots;
    const int first = refined.curve.order - 1;
    // The order - 1 knots outside the curve's range on each side bound no span of it. With order 4
    // and 10 knots, 10 - 6 - 1 = 3 spans remain, and knot index 3 becomes entry 0.
    std::vector<double> errors(knots.length() - 2 * first - 1);
    for (std::size_t i = 0; i < refined.footParams.size(); ++i)
        errors[knots.findSpan(refined.curve.order, refined.footParams[i]) - first] += refined.pointErrors[i];
    return errors;
}

/// The same curve with one more control point where the errors are largest.
std::optional<BSplineCurve2d> WithMoreControl(const BSplineCurve2d& curve, const std::vector<double>& errors)
{
    // Adding order - 1 turns the entry back into a knot index: entry 1 at order 4 is the span from
    // knot 4 to knot 5. Inserting a knot there leaves the shape as it is, so the next refinement
    // starts from the fit already reached.
    const int worst = static_cast<int>(std::ranges::max_element(errors) - errors.begin()) + curve.order - 1;
    const double middle = std::midpoint(curve.knots[worst], curve.knots[worst + 1]);
    return SplineCurveRefineKnots(curve, {&middle, 1});
}

/// The error around the knot behind span `i`. Those of the spans farther away count less.
double ErrorAround(int i, int order, const std::vector<double>& errors)
{
    // At order 4 the spans on either side of the knot weigh 1, 0.75, 0.5 and 0.25 with growing
    // distance. Near an end some are missing; dividing by the sum of the weights keeps those knots
    // comparable with inner ones.
    const int last = static_cast<int>(errors.size()) - 1;
    double sum = 0.0, weights = 0.0;
    for (int j = std::max(i - order + 1, 0); j <= std::min(i + order, last); ++j) {
        const int distance = j <= i ? i - j : j - i - 1;
        const double weight = static_cast<double>(order - distance) / order;
        sum += weight * errors[j];
        weights += weight;
    }
    return sum / weights;
}

/// Without the knot around which the errors are smallest, and without its control point. None when they are
/// no smaller than `largest`.
std::optional<BSplineCurve2d> WithLessControl(const BSplineCurve2d& curve, const std::vector<double>& errors,
                                              double largest)
{
    int idlest = -1;
    // The last span is left out because the knot behind it is the end of the range, not one that
    // can go.
    for (int i = 0; i + 1 < static_cast<int>(errors.size()); ++i) {
        const double error = ErrorAround(i, curve.order, errors);
        if (!(error < largest)) continue;
        largest = error;
        idlest = i;
    }
    if (idlest < 0 || curve.controlPointCount() <= curve.order) return std::nullopt;

    BSplineCurve2d shorter = curve;
    // On a closed curve the index can run past the last control point and wraps round: with 8 of
    // them at order 4, knot 6 gives (6 + 2) % 8 = 0.
    shorter.controlPoints.erase(shorter.controlPoints.begin() +
                                (idlest + curve.order / 2) % curve.controlPointCount());
    const int outside = curve.periodic ? curve.order - 1 : 0;
    // A closed curve's outer knots repeat the inner ones. They are cut off before the removal and
    // built anew afterwards, or they would still follow the old spacing. The index of the knot
    // shifts by the same amount.
    shorter.knots = RyGeKnotVector({curve.knots.begin() + outside, curve.knots.end() - outside});
    shorter.knots.removeAt(curve.order + idlest - outside);
    if (curve.periodic) shorter.knots = shorter.knots.continuedPeriodically(outside);
    return shorter;
}

}  // namespace

std::optional<RefinedCurve> AdaptControlPoints(const BSplineCurve2d& start,
                                               const std::vector<RyGePoint2d>& points,
                                               const RefinementLimits& limits, double pointSpacing,
                                               Norvane::Ko::Progress& progress)
{
    constexpr int mostCycles = 10;
    constexpr double errorJump = 10.0;
    // Of the errors between two knots, which are squares.
    const double tooLarge = 0.4 * pointSpacing * pointSpacing;
    // Between the two limits the search ends. A spacing of 0.5 gives 0.1 and 0.025, so a near
    // curve with a mean span error of 0.05 is left alone.
    const double needlesslySmall = 0.1 * pointSpacing * pointSpacing;

    std::optional<RefinedCurve> best;
    std::optional<BSplineCurve2d> next = start;
    double lastError = HUGE_VAL;
    for (int cycle = 0; cycle < mostCycles && next; ++cycle) {
        Norvane::Ko::Progress refinement;
        progress.createSubProgress(1.0 / mostCycles, refinement);
        const std::optional<RefinedCurve> refined = RefineCurve(*next, points, limits, refinement);
        // Cancelling discards the best curve as well, whereas a refinement that fails merely ends
        // the search with what it has.
        if (progress.isCancelled()) return std::nullopt;
        if (!refined) break;

        const std::vector<double> errors = ErrorsOfSpans(*refined);
        const double error =
            std::accumulate(errors.begin(), errors.end(), 0.0) / static_cast<double>(errors.size());
        const bool isNear = refined->status == OptimizationStatus::BelowThreshold;
        const bool wasNear = best && best->status == OptimizationStatus::BelowThreshold;
        // The error may grow up to tenfold, since a control point less usually costs some
        // accuracy. Nearness once reached must not be lost. In the first cycle the last error is
        // infinite and nothing precedes it, so neither test applies.
        if (error > errorJump * lastError || (wasNear && !isNear)) break;
        best = refined;
        lastError = error;
        next.reset();
        if (!isNear || error > tooLarge) next = WithMoreControl(refined->curve, errors);
        if (isNear && error < needlesslySmall)
            next = WithLessControl(refined->curve, errors, needlesslySmall);
    }
    return best;
}

}  // namespace BSplineAux
