#pragma once

#include <complex>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

/// An outline or a line as people draw and survey them: corners with straight sides, arcs or splines between
/// them.
struct DrawnOutline {
    struct Corner {
        std::complex<double> point;  // x and y
        /// Of the arc to the next corner: the tangent of a quarter of its angle, positive to the left.
        double bulge = 0.0;
        /// Of the cubic spline to the next corner, if there is one: its control points between both, as
        /// multiples of the way from one to the other.
        std::vector<std::complex<double>> controls = {};
    };
    std::vector<Corner> corners;
    bool isClosed = true;

    /// The outline as one curve, a polyline when all sides are straight. `place` moves and turns it.
    std::unique_ptr<RyGeImpCurve3d> curve(const RyGeMatrix3d& place = {}) const;
};

/// Random outlines around the origin, without corners in one place. `size` is about that of the whole, in
/// metres. The first corner is any of them.
struct DrawnOutlines {
    std::mt19937 engine;

    double between(double low, double high)
    {
        return std::uniform_real_distribution<double>(low, high)(engine);
    }
    /// Evenly on a logarithmic scale.
    double magnitudeBetween(double low, double high)
    {
        return std::exp(between(std::log(low), std::log(high)));
    }

    /// Four corners, and boundary points up to two centimetres off the straight lines between them.
    DrawnOutline parcel(double size);
    /// A plate with rounded corners. Its coordinates are rounded, so that arcs and sides meet at slight
    /// bends.
    DrawnOutline plate(double size);
    /// A smooth curve as the corners of up to 1,000 chords.
    DrawnOutline smooth(double size);
    /// A smooth curve as arcs, which meet at slight bends.
    DrawnOutline arcs(double size);
    /// Walls at right angles, with piers and niches.
    DrawnOutline room(double size);
    /// The axis of a road around a village: straight sides and arcs, and splines that lead from one to the
    /// other. Coordinates are rounded to a millimetre.
    DrawnOutline road(double size);

    /// What remains of an outline without some of its sides.
    DrawnOutline opened(DrawnOutline outline);
    /// The same with each third corner twice, up to `farthest` apart.
    DrawnOutline withDoubledCorners(DrawnOutline outline, double farthest);
};

/// The offset of an outline without its loops, by distances alone: those parts of its moved sides, and of
/// arcs around its corners, that are nowhere nearer to it than the distance. Answers the lengths of the
/// curves that they make, the longest first. Positive distances lie to the left.
std::vector<double> OffsetByDistances(const DrawnOutline& outline, double distance);

/// The distance of a point from the outline.
double DistanceTo(const DrawnOutline& outline, const std::complex<double>& point);

/// What is wrong with the curves of an offset of the outline at `place`; empty when they are as many and as
/// long as distances tell, and everywhere as far from it. The corners may lie off by `accuracy`.
std::string FaultOfOffset(const std::vector<std::unique_ptr<RyGeImpCurve3d>>& curves,
                          const DrawnOutline& outline, const RyGeMatrix3d& place, double distance,
                          double accuracy);
