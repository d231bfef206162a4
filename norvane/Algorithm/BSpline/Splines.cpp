#include "norvane/api/Splines.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/BSpline/BSplineFittingHandler.h"
#include "norvane/Algorithm/BSpline/OrderingGrid.h"
#include "norvane/Algorithm/profile/ProfileReconHandler.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

constexpr std::size_t fewestPoints = 2;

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

/// Groups of points that lie apart from each other, in the order of their first points. Small ones are left
/// out.
std::vector<std::vector<RyGePoint2d>> SplitIntoStrokes(const std::vector<RyGePoint2d>& points,
                                                       int neighbourCount)
{
    constexpr std::size_t fewestInStroke = 10;
    KNNProducer neighbours(&points);
    if (neighbourCount > 0) neighbours.SetK(neighbourCount);
    const double radius = MeanReach(points, neighbours);

    std::vector<std::vector<RyGePoint2d>> strokes;
    std::vector<bool> isVisited(points.size());
    std::vector<std::size_t> members, near;
    for (std::size_t seed = 0; seed < points.size(); ++seed) {
        if (isVisited[seed]) continue;
        isVisited[seed] = true;
        members = {seed};
        for (std::size_t k = 0; k < members.size(); ++k) {
            near.clear();
            neighbours.ProduceFRKNN(members[k], radius, near, false);
            for (const std::size_t i : near) {
                if (isVisited[i]) continue;
                isVisited[i] = true;
                members.push_back(i);
            }
        }
        if (members.size() < fewestInStroke) continue;
        std::vector<RyGePoint2d>& stroke = strokes.emplace_back();
        for (const std::size_t i : members)
            stroke.push_back(points[i]);
    }
    return strokes;
}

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
    if (code != ErrorCode::Success) return code;
    AppendCurve(*handler.GetFitCurve(), result);
    planeNormal = ToVector3d(handler.GetPlaneNormal());
    return code;
}

ErrorCode FitSplines(const std::vector<Point2d>& points, const SplineOption& option,
                     std::vector<BSpline>& results, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Splines fitting");
    if (points.size() < fewestPoints) return ErrorCode::Failed;
    const auto isFinite = [](const Point2d& p) { return std::isfinite(p.x) && std::isfinite(p.y); };
    if (!std::ranges::all_of(points, isFinite)) return ErrorCode::InvalidInput;
    std::vector<RyGePoint2d> thinned = ToRyGePoint2dVector(points);
    if (!ProfileReconHandler::UnifyPoints(thinned)) return ErrorCode::Failed;
    if (thinned.size() < fewestPoints) return ErrorCode::Success;

    const std::vector<std::vector<RyGePoint2d>> strokes = SplitIntoStrokes(thinned, option.gridCoefficient);
    frame.progress().setProgress(0.05);
    bool isFound = strokes.empty();
    for (const std::vector<RyGePoint2d>& stroke : strokes) {
        Progress part(frame.progress(), 0.95 / static_cast<double>(strokes.size()));
        BSpline curve;
        const ErrorCode code = AppendFittedCurve(stroke, option, curve, part);
        if (code == ErrorCode::Cancelled) return code;
        if (code != ErrorCode::Success) continue;
        results.push_back(std::move(curve));
        isFound = true;
    }
    return isFound ? ErrorCode::Success : ErrorCode::Failed;
}

}  // namespace Norvane::Ko
