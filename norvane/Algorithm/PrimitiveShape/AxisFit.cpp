/*
 * Prepares the fit of a surface with an axis: it refuses points without curvature, thins them,
 * proposes a place and directions for the start axis, and moves the points into coordinates that
 * suit a solver. AxisFitFrame scales by the size from SpreadOfCurvedSurface, so there is no frame
 * for points refused there. FrameAcross reads a line in the same coordinates.
 */
#include "norvane/Algorithm/PrimitiveShape/AxisFit.h"

#include <cmath>

#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/numeric/MatrixRoutines.h"
#include "norvane/core/numeric/RandomDraws.h"

namespace Norvane::Ko::detail {

std::optional<PointSpread> SpreadOfCurvedSurface(std::span<const RyGePoint3d> points)
{
    // Below this share of their width the thickness of points is rounding.
    constexpr double flatLimit = 1e-7;
    if (points.size() < 4) return std::nullopt;
    PlaneFitRecord plane;
    FitPlane(plane, points.data(), points.size());
    double squares = 0.0;
    for (const RyGePoint3d& p : points)
        squares += (p - plane.centre).lengthSquared();
    // Both sides are squared lengths, so the limit is squared too. The negated comparison also
    // refuses a residual that is NaN.
    if (!std::isfinite(squares) || !(plane.residual > flatLimit * flatLimit * squares)) return std::nullopt;
    return PointSpread{plane.centre, std::sqrt(squares / static_cast<double>(points.size()))};
}

std::optional<RyGePoint3d> PointOnAxis(std::span<const RyGePoint3d> points,
                                       std::span<const RyGeVector3d> normals, const RyGeVector3d& axis)
{
    constexpr double parallelLimit = 1e-12;
    if (points.empty()) return std::nullopt;
    const PlaneFrame across(points[0], axis);
    // The point c minimises the squares of (c - p) x n: normal equations with the matrix (xx xy, xy yy).
    double xx = 0.0, xy = 0.0, yy = 0.0, x = 0.0, y = 0.0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const RyGePoint2d p = across.project(points[i]);
        const double nx = normals[i].dotProduct(across.u), ny = normals[i].dotProduct(across.v);
        // Each normal line asks for c.x * ny - c.y * nx = moment. The point (5, 2) with normal (1,
        // 0) gives c.y = 2, and (3, 7) with normal (0, 1) gives c.x = 3.
        const double moment = p.x * ny - p.y * nx;
        xx += ny * ny;
        xy -= nx * ny;
        yy += nx * nx;
        x += ny * moment;
        y -= nx * moment;
    }
    const double determinant = xx * yy - xy * xy;
    // Measured against the squared trace, the limit does not depend on the number of points.
    if (!(determinant > parallelLimit * (xx + yy) * (xx + yy))) return std::nullopt;
    return across.lift({(yy * x - xy * y) / determinant, (xx * y - xy * x) / determinant});
}

std::vector<RyGePoint3d> PointsForEstimate(std::span<const RyGePoint3d> points)
{
    constexpr std::size_t mostPoints = 1000;
    if (points.size() <= mostPoints) return {points.begin(), points.end()};
    std::vector<RyGePoint3d> drawn;
    drawn.reserve(mostPoints);
    for (std::size_t i = 0; i < mostPoints; ++i) {
        // One of each stretch of the list, but not at regular steps, which could follow the lines of a scan.
        const std::size_t first = i * points.size() / mostPoints, next = (i + 1) * points.size() / mostPoints;
        // With 2,500 points the first stretches are 0 to 1 and 2 to 4. Beyond 1,000 points no
        // stretch is empty, so the remainder never divides by zero.
        drawn.push_back(points[first + FirstDraws<mostPoints>()[i] % (next - first)]);
    }
    return drawn;
}

std::vector<RyGeVector3d> SpreadDirections(std::span<const RyGePoint3d> points, const RyGePoint3d& centre)
{
    Scatter scatter;
    for (const RyGePoint3d& p : points)
        scatter.add(p - centre);
    double eigenvalues[3], v[9];
    SymmetricEigenDecompose(scatter.matrix().data(), 3, eigenvalues, v, 1e-12);
    // The eigenvectors are the columns of v, which is stored row by row.
    return {{v[0], v[3], v[6]}, {v[1], v[4], v[7]}, {v[2], v[5], v[8]}};
}

AxisFitFrame::AxisFitFrame(std::span<const RyGePoint3d> points, const PointSpread& spread,
                           const RyGePoint3d& start, const RyGeVector3d& axis)
    : size_(spread.size)
{
    axes_[1] = axis;
    axes_[0] = axis.perpendicularVector();
    axes_[2] = axes_[0].crossProduct(axis);
    // Across `axis` the first axis of a frame is -x here: there lies the foot, one unit away.
    const RyGePoint3d foot = start + axis.dotProduct(spread.centre - start) * axis;
    // The foot thus gets the coordinates (-1, 0, 0), level with the centre of the points, as
    // startLine expects.
    origin_ = foot + size_ * axes_[0];

    points_.reserve(points.size());
    for (const RyGePoint3d& p : points) {
        const RyGeVector3d d = (1.0 / size_) * (p - origin_);
        points_.push_back({d.dotProduct(axes_[0]), d.dotProduct(axes_[1]), d.dotProduct(axes_[2])});
    }
}

PlaneFrame FrameAcross(std::span<const double> line)
{
    PlaneFrame frame({}, DirectionAngles{line[0], line[1]});
    // The right side still lifts from the origin zero; only then does the frame move to the foot.
    // For startLine this is lift({1, 0}).
    frame.origin = frame.lift({line[3] * std::sin(line[2]), line[3] * std::cos(line[2])});
    return frame;
}

}  // namespace Norvane::Ko::detail
