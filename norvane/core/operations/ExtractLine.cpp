/*
 * Finds the straight segment that a cloud of points follows. The line goes through the centroid in
 * the direction of the largest eigenvalue of the scatter matrix. All points are then projected on
 * it, and those near enough decide with their smallest and largest parameter where the segment
 * starts and ends. The caller's line is written only when all of this succeeds.
 */
#include <algorithm>
#include <array>
#include <cstddef>
#include <limits>
#include <vector>

#include "norvane/api/PointDataOperations.h"
#include "norvane/core/data/PointAccess.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/numeric/LinesInSpace.h"
#include "norvane/core/numeric/MatrixRoutines.h"
#include "norvane/core/numeric/Quantile.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// The line through the centroid along which the points spread most, with a unit direction.
ErrorCode FitLine3d(const PointAccess& points, RyGePoint3d& origin, RyGeVector3d& direction,
                    Progress& progress)
{
    const ProgressTicker ticker(progress, 1);
    const std::size_t n = points.size();
    if (n < 4) return ErrorCode::InvalidInput;

    RyGeVector3d sum;
    for (std::size_t i = 0; i < n; ++i)
        sum += points[i].asVector();
    const double count = static_cast<double>(n);
    origin = {sum.x / count, sum.y / count, sum.z / count};
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    progress.setProgress(0.2);

    Scatter scatter;
    // Scatter is taken about the centroid, so the centroid must be complete before this second
    // pass.
    for (std::size_t i = 0; i < n; ++i)
        scatter.add(points[i] - origin);
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    progress.setProgress(0.5);

    std::array<double, 9> matrix = scatter.matrix();
    double eigenvalues[3], vectors[9];
    SymmetricEigenDecompose(matrix.data(), 3, eigenvalues, vectors,
                            SpreadTolerance(scatter.xx + scatter.yy + scatter.zz));
    // The column of the largest eigenvalue is the direction of greatest spread. Its sign is
    // arbitrary, so which end of the segment becomes the start is not defined.
    const auto k = std::max_element(eigenvalues, eigenvalues + 3) - eigenvalues;
    direction = RyGeVector3d{vectors[k], vectors[3 + k], vectors[6 + k]}.normalized();
    return ErrorCode::Success;
}

/// How near to the line points decide where it ends. Those of a pole lie a radius away from its axis, and up
/// to twice as far when it is seen from one side.
double ReachOfLine(const std::vector<double>& distances, double threshold)
{
    // With a threshold of 0.01 and a pole whose points lie 0.05 from the line, the reach is 0.1
    // and the pole still counts. A threshold that isn't positive gives 0, which no distance is
    // below, so the extraction fails.
    return threshold > 0.0 ? std::max(threshold, 2.0 * MedianOf(distances)) : 0.0;
}

/// Fits the line, and finds the smallest and largest parameter of the points nearer to it than `threshold`,
/// or than most of them.
ErrorCode ExtractLineFromPoints(const PointAccess& points, RyGePoint3d& origin, RyGeVector3d& direction,
                                double& startParam, double& endParam, Progress& progress, double threshold)
{
    Progress fitting(progress, 0.8);
    const ErrorCode code = FitLine3d(points, origin, direction, fitting);
    if (code != ErrorCode::Success) return code;

    std::vector<double> distances, places;
    for (std::size_t i = 0; i < points.size(); ++i) {
        RyGePoint3d foot;
        distances.push_back(ProjectPointOnLine(points[i], origin, direction, foot));
        // As `direction` has unit length, this is the signed distance from `origin` along the
        // line: with direction +X and origin x = 5, a foot at x = 7 has the parameter 2.
        places.push_back(direction.dotProduct(foot - origin));
    }
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    const double reach = ReachOfLine(distances, threshold);
    std::size_t inliers = 0;
    // Starting from an empty, inverted range lets the first near point set both ends.
    startParam = std::numeric_limits<double>::infinity();
    endParam = -startParam;
    for (std::size_t i = 0; i < places.size(); ++i) {
        // Written as a negation so that a distance of NaN is skipped too.
        if (!(distances[i] < reach)) continue;
        startParam = std::min(startParam, places[i]);
        endParam = std::max(endParam, places[i]);
        ++inliers;
    }
    // One point gives no segment, and with none the parameters are still infinite. The caller must
    // not use them after a failure.
    return inliers < 2 ? ErrorCode::Failed : ErrorCode::Success;
}

}  // namespace

LineOption defaultLineOption()
{
    return {};
}

ErrorCode ExtractLine(PCDataHandle& handle, const LineOption& option, Line& line, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Extract line");
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr) return ErrorCode::InvalidInput;

    RyGePoint3d origin;
    RyGeVector3d direction;
    double startParam = 0.0, endParam = 0.0;
    const ErrorCode code = ExtractLineFromPoints(PointAccess(*data), origin, direction, startParam, endParam,
                                                 frame.progress(), option.distanceThreshold);
    if (code != ErrorCode::Success) return code;
    // The ends lie on the fitted line, at the feet of the outermost near points, and not at points
    // of the cloud.
    line.startPoint = ToPoint3d(origin + startParam * direction);
    line.endPoint = ToPoint3d(origin + endParam * direction);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
