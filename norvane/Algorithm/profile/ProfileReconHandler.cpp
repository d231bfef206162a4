#include "norvane/Algorithm/profile/ProfileReconHandler.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/profile/CurveFitting2D.h"
#include "norvane/Algorithm/profile/ProfileGrowth.h"
#include "norvane/Algorithm/profile/ProfileNoise.h"
#include "norvane/Algorithm/profile/ProfilePoints.h"
#include "norvane/Algorithm/profile/ProfileRegularizer.h"
#include "norvane/Algorithm/profile/ProfileSegments.h"
#include "norvane/Algorithm/profile/ProfileSplit.h"
#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/grids/CellRaster.h"
#include "norvane/core/numeric/IsCoordinate.h"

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

/// Whether a few of the places, at most one in 50 at either end, lie far from the others.
bool HaveStrays(std::vector<double> places)
{
    const auto [first, last] = std::ranges::minmax(places);
    const auto few = static_cast<std::ptrdiff_t>(places.size() / 50) + 1;
    if (std::ssize(places) <= 2 * few + 1) return false;
    const auto low = places.begin() + few, high = places.end() - 1 - few;
    std::ranges::nth_element(places, low);
    std::ranges::nth_element(low + 1, high, places.end());
    return last - first > 2.0 * (*high - *low);
}

/// How far a curve may be off its points.
struct Closeness {
    /// Whether the points are those of a rim on a grid: jagged, so that a curve runs on average nearer to
    /// them than they lie to one another. Others it must follow so closely that no split of them can pay.
    bool isJagged;
    /// Of the points. Where they lie denser, curves must follow them more closely.
    double spacing;

    /// The square of this is what a piece costs when points are split.
    double toleranceFor(const std::vector<RyGePoint2d>& points) const
    {
        return 2.0 * (isJagged ? spacing : UsualPointSpacing2d(points, spacing));
    }
    bool holdsFor(const PrimitiveCurve* curve, const std::vector<RyGePoint2d>& points, double tolerance) const
    {
        if (curve == nullptr) return false;
        // The spacing is a mean over ten neighbours, and some three times as far as the next point.
        constexpr double nextPoint = 0.25;
        double sum = 0.0, squares = 0.0;
        for (const RyGePoint2d& p : points) {
            const double distance = std::abs(curve->Distance(p));
            sum += distance;
            squares += distance * distance;
        }
        return isJagged ? sum <= nextPoint * spacing * static_cast<double>(points.size())
                        : squares <= tolerance * tolerance;
    }
};

std::vector<RyGePoint2d> PointsOf(const std::vector<int>& cluster, const std::vector<RyGePoint2d>& points)
{
    std::vector<RyGePoint2d> result;
    for (const int i : cluster)
        result.push_back(points[i]);
    return result;
}

/// The clusters, split where no single line or arc follows them.
std::vector<FittedCluster> ClustersOfOneCurve(const ProfileSegments& segments,
                                              const std::vector<RyGePoint2d>& points,
                                              const Closeness& closeness, std::size_t minClusterSize)
{
    std::vector<FittedCluster> result;
    for (const std::vector<int>& cluster : segments.clusters) {
        const std::vector<RyGePoint2d> clusterPoints = PointsOf(cluster, points);
        std::unique_ptr<PrimitiveCurve> curve = FitCurve2d(clusterPoints, closeness.spacing);
        const double tolerance = closeness.toleranceFor(clusterPoints);
        if (closeness.holdsFor(curve.get(), clusterPoints, tolerance)) {
            if (cluster.size() >= minClusterSize) result.push_back({cluster, std::move(curve)});
            continue;
        }
        for (std::vector<int>& piece :
             SplitWhereCurvatureChanges(cluster, points, segments.places, tolerance))
        {
            if (piece.size() < minClusterSize) continue;
            std::unique_ptr<PrimitiveCurve> own = FitCurve2d(PointsOf(piece, points), closeness.spacing);
            result.push_back({std::move(piece), std::move(own)});
        }
    }
    return result;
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
    const auto isPlace = [](const RyGePoint2d& p) { return IsCoordinate(p.x) && IsCoordinate(p.y); };
    if (points.empty() || !std::ranges::all_of(points, isPlace)) return ErrorCode::Failed;
    if (option.unify) ThinOnGrid(points, UsualPointSpacing2d(points, EstimatePointSpacing2d(points)), true);
    // Points that weren't thinned may lie in the rows of a grid, as those of a plane's rim do. These are no
    // lines of their own.
    const bool tellLinesApart = option.unify;
    const std::vector<RyGePoint2d> measured = option.unify ? points : std::vector<RyGePoint2d>();
    const NearestPoints nearest(points);
    if (option.smooth) points = SmoothPoints2dMLS(points, nearest, tellLinesApart);
    // Thinning leaves no points in one place, but beside strays out in space they seem to lie in one.
    if (option.unify && points.size() != measured.size()) return ErrorCode::Failed;
    smoothedPoints_ = frame.lift(points);

    const ProfileSegments segments =
        SegmentProfileByDirection(points, option.angle, option.minClusterSize, tellLinesApart);
    if (segments.normals.empty()) return ErrorCode::Failed;
    const double spacing = EstimatePointSpacing2d(points);
    const Closeness closeness = {!option.unify,
                                 option.unify ? UsualPointSpacing2d(points, spacing) : spacing};
    std::vector<FittedCluster> pieces =
        ClustersOfOneCurve(segments, points, closeness, option.minClusterSize);
    const double joinDistance = option.distanceFactor * closeness.spacing;
    // The rim of a plane closes. A section ends anywhere, as among furniture, where most of what a longer
    // connector joins doesn't belong together.
    const double longestConnector = option.unify ? 2.0 * joinDistance : HUGE_VAL;
    if (option.unify) {
        pieces = GrowPieces(std::move(pieces), measured, nearest, closeness.spacing, option.minClusterSize,
                            joinDistance, option.regularize ? longestConnector : 0.0);
    }
    for (auto& [cluster, curve] : pieces) {
        if (curve) curves_.push_back(std::move(curve));
        std::vector<RyGePoint3d>& lifted = clusters_.emplace_back();
        std::vector<RyGeVector3d>& normals = pointNormals_.emplace_back();
        for (const int i : cluster) {
            lifted.push_back(smoothedPoints_[i]);
            const RyGeVector2d& n = segments.normals[i];
            normals.push_back((n.x * frame.u + n.y * frame.v).normalized());
        }
    }
    // On a line, the next point is so much nearer than ten are on average.
    const double tolerance = option.unify ? 0.4 * closeness.spacing : closeness.spacing;
    if (option.regularize && !RegularizeProfile(curves_, joinDistance, option.regularizeAngle, tolerance,
                                                sequences_, longestConnector))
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

bool ProfileReconHandler::UnifyPoints(std::vector<RyGePoint2d>& points, bool mayCoarsen)
{
    return ThinOnGrid(points, EstimatePointSpacing2d(points), mayCoarsen);
}

bool ProfileReconHandler::ThinOnGrid(std::vector<RyGePoint2d>& points, double spacing, bool mayCoarsen)
{
    constexpr double maxCells = 1e6;
    if (points.size() < 2) return false;
    double cellSize = spacing / 5.0;
    if (cellSize == 0.0) cellSize = EstimatePointSpacing2d(WithoutRepetitions(points)) / 5.0;
    if (!(cellSize > 0.0 && std::isfinite(cellSize))) return false;

    std::vector<double> x(points.size()), y(points.size());
    std::ranges::transform(points, x.begin(), &RyGePoint2d::x);
    std::ranges::transform(points, y.begin(), &RyGePoint2d::y);
    CellAxis columnsOf(x), rowsOf(y);
    const auto cellCount = [&] { return columnsOf.divide(cellSize, 0) * rowsOf.divide(cellSize, 0); };
    if (cellCount() >= maxCells && (!mayCoarsen || HaveStrays(x) || HaveStrays(y))) {
        // They must not coarsen the others.
        columnsOf.leaveOutGaps(x, cellSize);
        rowsOf.leaveOutGaps(y, cellSize);
    }
    if (mayCoarsen && cellCount() >= maxCells) {
        // Cells wider than three spacings would wipe out the steps of a wide section, unless they are as
        // small as the noise. Only where points were taken many times, each a hair beside the last, do these
        // lie farther apart.
        constexpr double mostCells = 1e9, deviations = 2.5;
        const double widest = std::max(15.0 * cellSize, deviations * UsualNoise(points));
        while (cellCount() >= (cellSize < widest ? maxCells : mostCells))
            cellSize *= 1.5;
    }

    const double columns = columnsOf.divide(cellSize, 0);
    rowsOf.divide(cellSize, 0);
    std::vector<std::pair<double, std::size_t>> cells;
    cells.reserve(points.size());
    for (std::size_t i = 0; i < points.size(); ++i)
        cells.emplace_back(rowsOf.cellOf(y[i]).first * columns + columnsOf.cellOf(x[i]).first, i);
    std::ranges::sort(cells);
    std::vector<RyGePoint2d> centroids;
    for (std::size_t i = 0; i < cells.size();) {
        const double cell = cells[i].first;
        RyGeVector2d sum;
        double count = 0.0;
        for (; i < cells.size() && cells[i].first == cell; ++i, ++count)
            sum += points[cells[i].second].asVector();
        centroids.push_back({sum.x / count, sum.y / count});
    }
    points = std::move(centroids);
    return true;
}
