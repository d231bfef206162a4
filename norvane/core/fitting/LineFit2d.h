#pragma once

#include <cstddef>
#include <span>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

// Each fit answers false, with outputs not to be relied on, for fewer than 2 points.

/// The line through the centroid along which the points spread most, with a unit direction.
bool FitLine2d(std::span<const RyGePoint2d> points, RyGePoint2d& origin, RyGeVector2d& direction);

/// The same line for points that arrive one by one: each costs the same, however many came before.
class LineSums2d {
public:
    void add(const RyGePoint2d& p);
    bool fit(RyGePoint2d& origin, RyGeVector2d& direction) const;

private:
    RyGePoint2d reference_;
    RyGeVector2d sum_;
    double xx_ = 0.0, xy_ = 0.0, yy_ = 0.0;  // about the reference
    std::size_t count_ = 0;
};

/// The same line, and the smallest and largest parameter among the points nearer to it than `threshold`. Also
/// false when these are fewer than 2.
bool FitLineSegment2d(std::span<const RyGePoint2d> points, RyGePoint2d& origin, RyGeVector2d& direction,
                      double& startParam, double& endParam, double threshold);

/// The same line as y = slope x + intercept. A vertical one gets the slope of 89.99 degrees.
bool FitLine2dSlope(std::span<const RyGePoint2d> points, double& slope, double& intercept);

/// The line y = slope x + intercept that fits best around `centre`: points at the distance `h` weigh 1/e.
/// Also false when these have a single x.
bool FitLocalLine2dMLS(const RyGePoint2d& centre, std::span<const RyGePoint2d> points, double h,
                       double& slope, double& intercept);

}  // namespace Norvane::Ko::detail
