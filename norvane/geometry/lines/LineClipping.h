#pragma once

#include <limits>
#include <optional>

#include "norvane/geometry/kernel/BBox.h"
#include "norvane/geometry/lines/RyGeImpLinearEnt3d.h"

namespace Norvane::Ko::detail {

/// The parameters of a line, cut down to what lies between pairs of parallel planes.
struct LineClipping {
    static constexpr double infinity = std::numeric_limits<double>::infinity();

    RyGePoint3d origin;
    RyGeVector3d direction;
    double from = -infinity;
    double to = infinity;

    /// Keeps what is between `low` and `high` above `base` along `unitNormal`. A line that runs along the
    /// planes may lie `tol` beyond them.
    void keepBetween(double low, double high, const RyGePoint3d& base, const RyGeVector3d& unitNormal,
                     double tol);

    /// Whether no more than a point is left.
    bool isEmpty(const RyGeTol& tol = RyGeDefaultTol) const
    {
        return !((to - from) * direction.length() > tol.pointTol);
    }
    /// Sets `line` to what is left, in the direction of the clipped line.
    void assignTo(RyGeImpLinearEnt3d& line) const;
};

/// The part of an unbounded line that can reach the box.
std::optional<RyGeInterval> IntervalNear(const RyGeImpLinearEnt3d& line, const BBox& box);

}  // namespace Norvane::Ko::detail
