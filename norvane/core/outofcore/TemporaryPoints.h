#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "norvane/api/Records.h"
#include "norvane/core/outofcore/Stream.h"

namespace Norvane::Ko::detail {

/// The smallest box along the axes that holds all points added to it.
struct Box {
    static constexpr double largest = std::numeric_limits<double>::max();

    Point3d minimum{largest, largest, largest};
    Point3d maximum{-largest, -largest, -largest};
    /// Whether all coordinates are. The corners leave out those that aren't.
    bool isFinite = true;

    void add(const Point3d& p)
    {
        minimum = {std::min(minimum.x, p.x), std::min(minimum.y, p.y), std::min(minimum.z, p.z)};
        maximum = {std::max(maximum.x, p.x), std::max(maximum.y, p.y), std::max(maximum.z, p.z)};
        isFinite = isFinite && std::isfinite(p.x + p.y + p.z);
    }
};

/// Points in a file that vanishes with this object, and the box around them.
struct TemporaryPoints {
    Stream<Point3d, Point3d> file;
    Box box;

    void add(const Point3d& p)
    {
        file.append(p);
        box.add(p);
    }
};

}  // namespace Norvane::Ko::detail
