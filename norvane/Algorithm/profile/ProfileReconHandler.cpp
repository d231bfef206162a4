#include "norvane/Algorithm/profile/ProfileReconHandler.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/plane/CellRaster.h"
#include "norvane/Algorithm/profile/CurveFitting2D.h"
#include "norvane/Algorithm/profile/ProfilePoints.h"
#include "norvane/Algorithm/profile/ProfileRegularizer.h"
#include "norvane/Algorithm/profile/ProfileSegments.h"
#include "norvane/core/fitting/PlaneFit.h"

using namespace Norvane::Ko;
using namespace Norvane::Ko::detail;

namespace {

/// Where every point was taken a dozen times, the neighbours of each lie at its own place.
std::vector<RyGePoint2d> WithoutRepetitions(std::vector<RyGePoint2d> points)
{
    std::ranges::sort(points, [](const RyGePoint2d& a, const RyGePoint2d& b) {
        return std::pair(a.x, a.y) < std::pair(b.x, b.y);
    });
    const auto repeated = std::ranges::unique(points);
    points.erase(repeated.begin(), repeated.end());
    return points;
}

/// The parts of a stretch of which no line or arc follows the points. It runs around a corner that went
/// unnoticed beside sharper ones and that stands out when the stretch is looked at alone.
std::vector<std::vector<int>> PartsOfCluster(const std::vector<int>& cluster,
                                             const std::vector<RyGePoint2d>& clusterPoints,
                                             const ProfileReconOption& option)
{
    std::vector<std::vector<int>> parts =
        SegmentProfileByDirection(clusterPoints, option.angle, option.minClusterSize, option.unify).clusters;
    for (std::vector<int>& part : parts) {
        for (int& i : part)
            i = cluster[i];
    }
    return parts;
}

}  // namespace

ProfileReconHandler::ProfileReconHandler(const ProfileReconHandler& other)
    : frame_(other.frame_),
      clusters_(other.clusters_),
      pointNormals_(other.pointNormals_),
      smoothedPoints_(other.smoothedPoints_),
      sequences_(other.sequences_)
{
    for (const std::unique_ptr<PrimitiveCurve>& curve : other.curves_)
        curves_.push_back(curve->Clone());
}

ErrorCode ProfileReconHandler::Reconstruct(std::vector<RyGePoint2d> points, const PlaneFrame& frame,
                                           const ProfileReconOption& option)
{
    *this = ProfileReconHandler();
    frame_ = frame;
    const auto isFinite = [](const RyGePoint2d& p) { return std::isfinite(p.x) && std::isfinite(p.y); };
    if (points.empty() || !std::all_of(points.begin(), points.end(), isFinite)) return ErrorCode::Failed;
    if (option.unify) UnifyPoints(points);
    // Points that weren't thinned may lie in the rows of a grid, as those of a plane's rim do. These are no
    // lines of their own.
    const bool tellLinesApart = option.unify;
    if (option.smooth) points = SmoothPoints2dMLS(points, tellLinesApart);
    smoothedPoints_ = frame.lift(points);

    ProfileSegments segments =
        SegmentProfileByDirection(points, option.angle, option.minClusterSize, tellLinesApart);
    if (segments.normals.empty()) return ErrorCode::Failed;
    const double spacing = EstimatePointSpacing2d(points);
    std::vector<RyGePoint2d> clusterPoints;
    for (std::size_t k = 0; k < segments.clusters.size(); ++k) {
        const std::vector<int> cluster = segments.clusters[k];
        clusterPoints.clear();
        for (int i : cluster)
            clusterPoints.push_back(points[i]);
        if (auto curve = FitCurve2d(clusterPoints, spacing)) {
            curves_.push_back(std::move(curve));
        } else if (const auto parts = PartsOfCluster(cluster, clusterPoints, option); parts.size() > 1) {
            segments.clusters.insert(segments.clusters.end(), parts.begin(), parts.end());
            continue;
        }
        std::vector<RyGePoint3d>& lifted = clusters_.emplace_back();
        std::vector<RyGeVector3d>& normals = pointNormals_.emplace_back();
        for (int i : cluster) {
            lifted.push_back(smoothedPoints_[i]);
            const RyGeVector2d& n = segments.normals[i];
            normals.push_back((n.x * frame.u + n.y * frame.v).normalized());
        }
    }
    if (option.regularize &&
        !RegularizeProfile(curves_, option.distanceFactor * spacing, option.regularizeAngle, sequences_))
        return ErrorCode::Failed;
    return ErrorCode::Success;
}

ErrorCode ProfileReconHandler::Reconstruct(const std::vector<RyGePoint3d>& points,
                                           const ProfileReconOption& option)
{
    PlaneFitRecord plane;
    FitPlaneToPoints(plane, points, points.size());
    const PlaneFrame frame(plane.centre, plane.normal);
    return Reconstruct(frame.project(points), frame, option);
}

bool ProfileReconHandler::UnifyPoints(std::vector<RyGePoint2d>& points)
{
    constexpr double maxCells = 1e6;
    if (points.size() < 2) return false;
    double cellSize = EstimatePointSpacing2d(points) / 5.0;
    if (cellSize == 0.0) cellSize = EstimatePointSpacing2d(WithoutRepetitions(points)) / 5.0;
    if (!(cellSize > 0.0 && std::isfinite(cellSize))) return false;

    std::vector<double> x(points.size()), y(points.size());
    std::ranges::transform(points, x.begin(), &RyGePoint2d::x);
    std::ranges::transform(points, y.begin(), &RyGePoint2d::y);
    CellAxis columnsOf(x), rowsOf(y);
    const auto cellCount = [&] { return columnsOf.divide(cellSize, 0) * rowsOf.divide(cellSize, 0); };
    if (cellCount() >= maxCells) {
        // A stray point far away must not coarsen the others.
        columnsOf.leaveOutGaps(x, cellSize);
        rowsOf.leaveOutGaps(y, cellSize);
    }
    while (cellCount() >= maxCells)
        cellSize *= 1.5;

    struct Cell {
        RyGeVector2d sum;
        int count = 0;
    };
    const auto columns = static_cast<std::size_t>(columnsOf.divide(cellSize, 0));
    std::vector<Cell> cells(static_cast<std::size_t>(cellCount()));
    for (const RyGePoint2d& p : points) {
        const auto column = static_cast<std::size_t>(columnsOf.cellOf(p.x).first);
        const auto row = static_cast<std::size_t>(rowsOf.cellOf(p.y).first);
        Cell& cell = cells[row * columns + column];
        cell.sum += p.asVector();
        ++cell.count;
    }
    points.clear();
    for (const Cell& cell : cells) {
        if (cell.count > 0) points.push_back({cell.sum.x / cell.count, cell.sum.y / cell.count});
    }
    return true;
}
