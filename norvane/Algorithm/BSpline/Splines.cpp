/*
 * Turns planar or spatial points into splines of the public form. The public calls open a request
 * frame, turn away unusable input, convert the points and let a BSplineFittingHandler do the
 * fitting, whose curve is then copied into the result. FitSplines first splits the points into
 * strokes and sends each through the same fitting, so that one call can give several curves.
 */
#include "norvane/api/Splines.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/BSpline/BSplineFittingHandler.h"
#include "norvane/Algorithm/BSpline/Strokes.h"
#include "norvane/Algorithm/profile/ProfileReconHandler.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/IsCoordinate.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

constexpr std::size_t fewestPoints = 2;

// Adds to the lists of `result` without clearing them, so it must come in empty to describe a
// single curve. The periodic flag is overwritten.
void AppendCurve(const BSplineCurve2d& curve, BSpline& result)
{
    result.knots.insert(result.knots.end(), curve.knots.begin(), curve.knots.end());
    result.weights.insert(result.weights.end(), curve.controlPoints.size(), 1.0);
    for (const WeightedPoint& p : BSplineAux::SplineCurveUnwrapPeriodic(curve).controlPoints)
        result.controlPoints.push_back({p.x, p.y, 0.0});
    result.periodic = curve.periodic;
}

std::vector<RyGePoint2d> ToRyGePoint2dVector(const std::vector<Point2d>& points)
{
    std::vector<RyGePoint2d> converted;
    converted.reserve(points.size());
    for (const Point2d& p : points)
        converted.push_back({p.x, p.y});
    return converted;
}

// The handler lives only for this call, so its curve is copied out before the return. On any code
// but Success `result` stays untouched.
ErrorCode AppendFittedCurve(const std::vector<RyGePoint2d>& points, const SplineOption& option,
                            BSpline& result, Progress& progress)
{
    BSplineFittingHandler handler;
    const ErrorCode code = handler.BSplineFitting(points, option, progress);
    if (code == ErrorCode::Success) AppendCurve(*handler.GetFitCurve(), result);
    return code;
}

}  // namespace

SplineOption defaultSplineOption()
{
    return {};
}

ErrorCode _extractSpline(const std::vector<Point2d>& points, const SplineOption& option, BSpline& result,
                         Progress& progress)
{
    // Only an empty list is turned away here: a single point still reaches the handler, while
    // ExtractSpline demands two.
    return points.empty() ? ErrorCode::Failed
                          : AppendFittedCurve(ToRyGePoint2dVector(points), option, result, progress);
}

ErrorCode ExtractSpline(const std::vector<Point2d>& points, const SplineOption& option, BSpline& result,
                        IProgressCallback* callback)
{
    RequestFrame frame(callback, "Spline fitting");
    if (points.size() < fewestPoints) return ErrorCode::Failed;
    return _extractSpline(points, option, result, frame.progress());
}

ErrorCode ExtractSpline(const std::vector<Point3d>& points, const SplineOption& option, BSpline& result,
                        Vector3d& planeNormal, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Spline fitting");
    if (points.size() < fewestPoints) return ErrorCode::Failed;
    BSplineFittingHandler handler;
    const ErrorCode code = handler.BSplineFitting(ToRyGePoint3dVector(points), option, frame.progress());
    // Leaves before either output is written, so a failed fit changes neither `result` nor
    // `planeNormal`.
    if (code != ErrorCode::Success) return code;
    AppendCurve(*handler.GetFitCurve(), result);
    planeNormal = ToVector3d(handler.GetPlaneNormal());
    return code;
}

ErrorCode FitSplines(const std::vector<Point2d>& points, const SplineOption& option,
                     std::vector<BSpline>& results, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Splines fitting");
    const auto isFirst = [&points](const Point2d& p) { return p.x == points[0].x && p.y == points[0].y; };
    // This also holds for an empty list, where the test never runs and points[0] is not read.
    // Three copies of (1, 2) fail here, but a lone NaN point differs even from itself and goes on
    // to the next check, which gives InvalidInput.
    if (std::ranges::all_of(points, isFirst)) return ErrorCode::Failed;
    const auto isPlace = [](const Point2d& p) { return IsCoordinate(p.x) && IsCoordinate(p.y); };
    if (!std::ranges::all_of(points, isPlace)) return ErrorCode::InvalidInput;
    Progress splitting(frame.progress(), 0.05);
    std::vector<std::vector<RyGePoint2d>> strokes =
        SplitIntoStrokes(ToRyGePoint2dVector(points), option.gridCoefficient, splitting);
    if (frame.isCancelled()) return ErrorCode::Cancelled;
    // Without strokes the call succeeds and adds nothing; otherwise at least one stroke must be
    // fitted.
    bool isFound = strokes.empty();
    for (std::vector<RyGePoint2d>& stroke : strokes) {
        constexpr bool mayCoarsen = false;  // bends would be lost
        ProfileReconHandler::UnifyPoints(stroke, mayCoarsen);
        // The strokes share what splitting left of the progress equally: four of them get 0.2375
        // each.
        Progress part(frame.progress(), 0.95 / static_cast<double>(strokes.size()));
        // A new one for each stroke, as the fitted curve is appended to what it holds.
        BSpline curve;
        const ErrorCode code = AppendFittedCurve(stroke, option, curve, part);
        // Cancelling ends the whole call, though curves of earlier strokes stay in `results`. Any
        // other failure costs only its own stroke.
        if (code == ErrorCode::Cancelled) return code;
        if (code != ErrorCode::Success) continue;
        results.push_back(std::move(curve));
        isFound = true;
    }
    return isFound ? ErrorCode::Success : ErrorCode::Failed;
}

}  // namespace Norvane::Ko
