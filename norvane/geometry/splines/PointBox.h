#pragma once

#include <algorithm>
#include <cmath>

#include "norvane/geometry/kernel/BoundBlock.h"

namespace Norvane::Ko::detail {

/// The box along the coordinate axes around the points that were added.
struct PointBox {
    RyGePoint3d min = {HUGE_VAL, HUGE_VAL, HUGE_VAL}, max = {-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};

    void add(const RyGePoint3d& p)
    {
        min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
    }
    void addBox(const PointBox& box)
    {
        add(box.min);
        add(box.max);
    }
    PointBox grownBy(double margin) const
    {
        const RyGeVector3d v = {margin, margin, margin};
        return {min - v, max + v};
    }
    bool touches(const PointBox& box) const
    {
        return min.x <= box.max.x && box.min.x <= max.x && min.y <= box.max.y && box.min.y <= max.y &&
               min.z <= box.max.z && box.min.z <= max.z;
    }
    /// 0 inside.
    double distanceTo(const RyGePoint3d& p) const
    {
        const auto beyond = [](double low, double x, double high) {
            return std::max({low - x, 0.0, x - high});
        };
        return RyGeVector3d{beyond(min.x, p.x, max.x), beyond(min.y, p.y, max.y), beyond(min.z, p.z, max.z)}
            .length();
    }
};

/// How much wider than its points the bound block of a curve is on either side.
inline constexpr double boundBlockMargin = 1e-8;

/// The bound block of a curve that doesn't leave the space between these points.
inline RyGeImpBoundBlock3d BoundBlockAround(const RyArray<RyGePoint3d>& points, bool oriented)
{
    PointBox box;
    for (const RyGePoint3d& point : points)
        box.add(point);
    RyGeImpBoundBlock3d block = oriented ? FitBoundBlockToPoints(points, RyGeDefaultTol.pointTol)
                                         : RyGeImpBoundBlock3d(box.min, box.max);
    RyGeBoundBlockExtend(block, boundBlockMargin);
    return block;
}

}  // namespace Norvane::Ko::detail
