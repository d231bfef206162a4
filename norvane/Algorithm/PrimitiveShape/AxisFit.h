#pragma once

#include <array>
#include <limits>
#include <numbers>
#include <optional>
#include <span>
#include <vector>

#include "norvane/core/numeric/PlaneFrame.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Where points lie, and how far they reach from there in the root mean square.
struct PointSpread {
    RyGePoint3d centre;
    double size;
};

/// None when the points can't determine a curved surface: fewer than 4 of them, points of one plane, and
/// points that are no numbers.
std::optional<PointSpread> SpreadOfCurvedSurface(std::span<const RyGePoint3d> points);

/// A point of the axis of a surface of revolution, given the axis' direction: the normal lines of the surface
/// all meet the axis. None when the normals, seen along it, are parallel.
std::optional<RyGePoint3d> PointOnAxis(std::span<const RyGePoint3d> points,
                                       std::span<const RyGeVector3d> normals, const RyGeVector3d& axis);

/// All points, or 1,000 of them from all over the list: more tell no more about where a fit should start.
std::vector<RyGePoint3d> PointsForEstimate(std::span<const RyGePoint3d> points);

/// The three directions in which points spread about `centre` most, least and in between. The axis of a
/// surface of revolution is mostly near one of them.
std::vector<RyGeVector3d> SpreadDirections(std::span<const RyGePoint3d> points, const RyGePoint3d& centre);

/// What the fit of a cylinder makes small, for points at the distance d from its axis.
enum class CylinderResidual {
    /// (d^2 - r^2) / 2 r, which is nearly the distance from the surface.
    Distance,
    /// d^2 - r^2. Leads to the cylinder also from an axis that leaves it, where the distances lead to a huge
    /// one; but it favours small radii, wherever the points lie.
    Square,
};

/// Runs `fit` from each start axis and answers the surface that lies nearest to the points: a fit can end at
/// one that is only better than those around it. `fit` answers a primitive if there is one.
template <class Fit>
auto NearestFit(std::span<const RyGePoint3d> points, std::span<const RyGeVector3d> axes, const Fit& fit)
{
    decltype(fit(axes[0])) nearest;
    double smallest = std::numeric_limits<double>::infinity();
    for (const RyGeVector3d& axis : axes) {
        const auto surface = fit(axis);
        if (!surface) continue;
        double squares = 0.0;
        for (const RyGePoint3d& p : points) {
            const double distance = surface->SignedDistance(p);
            squares += distance * distance;
        }
        if (!(squares < smallest)) continue;
        smallest = squares;
        nearest = surface;
    }
    return nearest;
}

/// Coordinates in which a solver moves an axis with ease: the points are about one unit wide and lie one unit
/// from the origin, and the start axis is parallel to the second coordinate axis.
///
/// A line is given there by four numbers: azimuth and polar angle of its direction, and in the frame across
/// it the angle and the distance of its foot. At the start all are about 1, so that none is undefined or
/// lost in the solver's steps, wherever and however the points lie in the world.
class AxisFitFrame {
public:
    using Line = std::array<double, 4>;
    static constexpr Line startLine = {std::numbers::pi / 2, std::numbers::pi / 2, std::numbers::pi / 2, 1.0};

    /// `start` is any point of the start axis, `axis` its unit direction.
    AxisFitFrame(std::span<const RyGePoint3d> points, const PointSpread& spread, const RyGePoint3d& start,
                 const RyGeVector3d& axis);

    /// The points in these coordinates.
    const std::vector<RyGePoint3d>& points() const { return points_; }
    /// World lengths per unit.
    double size() const { return size_; }

    RyGePoint3d toWorld(const RyGePoint3d& p) const
    {
        return origin_ + size_ * directionToWorld(p.asVector());
    }
    RyGeVector3d directionToWorld(const RyGeVector3d& v) const
    {
        return v.x * axes_[0] + v.y * axes_[1] + v.z * axes_[2];
    }

private:
    RyGePoint3d origin_;
    RyGeVector3d axes_[3];
    double size_;
    std::vector<RyGePoint3d> points_;
};

/// The frame across a line at its foot, in the coordinates of `AxisFitFrame`. Distances from the line are
/// those of projected points from the origin, heights those above the plane.
PlaneFrame FrameAcross(std::span<const double> line);

}  // namespace Norvane::Ko::detail
