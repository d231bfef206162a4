#pragma once

#include <limits>
#include <random>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Point clouds as scanners on tripods take them: rays leave a station at equal angles, so that points lie
/// dense around it and sparse far away, in lines on upright bodies, and not at all in shadows. The same calls
/// always give the same points.
///
///     TripodScan scan(0.002);
///     scan.addBox({0, 0, 0}, {8, 5, 3});
///     const int column = scan.addCylinder({2, 2, 0}, {0, 0, 3}, 0.2);
///     scan.takeFrom({4, 2.5, 1.6}, 0.005);
class TripodScan {
public:
    /// `noise` is a standard deviation along the rays.
    explicit TripodScan(double noise = 0.0, unsigned seed = 1);

    // Each surface answers its label. All of them stand before the first scan is taken.

    /// The sides are perpendicular.
    int addRectangle(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2);
    /// Rays pass a rectangle between two of its points, given as shares of both sides.
    void cutOpening(int rectangle, const RyGePoint2d& from, const RyGePoint2d& to);
    /// Without its end faces. The length of `axis` is the height.
    int addCylinder(const RyGePoint3d& base, const RyGeVector3d& axis, double radius);
    /// The six sides of a box under six labels, of which the first is answered: x low and high, then y and z.
    int addBox(const RyGePoint3d& low, const RyGePoint3d& high);

    /// Adds what a scanner at `station` sees with rays `step` radians apart, up to 60 degrees below the
    /// horizon.
    void takeFrom(const RyGePoint3d& station, double step);

    const std::vector<RyGePoint3d>& points() const { return points_; }
    /// The same points as a host has them.
    std::vector<Norvane::Ko::Point3d> hostPoints() const;
    /// What each point lies on.
    const std::vector<int>& labels() const { return labels_; }

private:
    struct Surface {
        RyGePoint3d start;
        /// Both sides of a rectangle; the axis of a cylinder and nothing.
        RyGeVector3d side1, side2;
        double radius = 0.0;
        /// From and to, in pairs.
        std::vector<RyGePoint2d> openings;

        double distanceAlong(const RyGePoint3d& station, const RyGeVector3d& ray) const;
    };
    static constexpr double nothing = std::numeric_limits<double>::infinity();

    std::mt19937 random_;
    std::normal_distribution<double> deviation_;
    double noise_;
    std::vector<Surface> surfaces_;
    std::vector<RyGePoint3d> points_;
    std::vector<int> labels_;
};
