#pragma once

#include <optional>
#include <vector>

#include "norvane/Algorithm/BSpline/BSplineCurve2d.h"
#include "norvane/core/progress/Progress.h"

namespace BSplineAux {

/// How a refinement ended.
enum class OptimizationStatus {
    /// Near enough to the points, whatever ended it.
    BelowThreshold,
    SmallChange,
    IterationLimit,
    /// No step brings the curve nearer to the points.
    ErrorIncreased,
};

struct RefinementLimits {
    int maxIterations = 100;
    /// Of the mean error, half a squared distance. The first one tells whether the curve is near enough; it
    /// doesn't end the refinement, as the mean of a long curve hides an end that is still missing. That
    /// happens when the error changes by no more than the second one, or by a small share of itself.
    double errorThreshold = 0.001;
    double changeThreshold = 1e-7;
    /// How much a bend of the curve counts against its distance from the points.
    double fairingWeight = 1e-6;
};

struct RefinedCurve {
    BSplineCurve2d curve;
    double meanError;
    OptimizationStatus status;
    /// For each point the parameter at which the curve is closest to it, and its error there.
    std::vector<double> footParams, pointErrors;
};

/// Moves the control points of a curve step by step so that it runs as close to the points as it can. Those
/// that no point holds follow their neighbours. None when cancelled, and when the curve has no finite error.
NORVANE_API std::optional<RefinedCurve> RefineCurve(const BSplineCurve2d& start,
                                                    const std::vector<RyGePoint2d>& points,
                                                    const RefinementLimits& limits,
                                                    Norvane::Ko::Progress& progress);

}  // namespace BSplineAux
