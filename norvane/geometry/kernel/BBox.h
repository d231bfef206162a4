#pragma once

#include <algorithm>
#include <cstddef>
#include <limits>

#include "norvane/geometry/kernel/Vectors.h"

/// A box along the axes. It is empty when its minimum lies beyond its maximum, as in a new one.
struct BBox {
    static constexpr double farthest = std::numeric_limits<double>::max();

    RyGePoint3d minimum = {farthest, farthest, farthest};
    RyGePoint3d maximum = {-farthest, -farthest, -farthest};

    bool isEmpty() const { return minimum.x > maximum.x || minimum.y > maximum.y || minimum.z > maximum.z; }

    /// Widens the box to reach `p`.
    void enclose(const RyGePoint3d& p)
    {
        minimum = {std::min(minimum.x, p.x), std::min(minimum.y, p.y), std::min(minimum.z, p.z)};
        maximum = {std::max(maximum.x, p.x), std::max(maximum.y, p.y), std::max(maximum.z, p.z)};
    }

    void join(const BBox& other)
    {
        minimum = {std::min(minimum.x, other.minimum.x), std::min(minimum.y, other.minimum.y),
                   std::min(minimum.z, other.minimum.z)};
        maximum = {std::max(maximum.x, other.maximum.x), std::max(maximum.y, other.maximum.y),
                   std::max(maximum.z, other.maximum.z)};
    }

    /// Moves every side outwards. An empty box stays empty.
    void grow(double distance)
    {
        if (isEmpty()) return;
        minimum -= RyGeVector3d{distance, distance, distance};
        maximum += RyGeVector3d{distance, distance, distance};
    }

    /// The box itself, or one without size at the origin for an empty box.
    BBox orOrigin() const { return isEmpty() ? BBox{{}, {}} : *this; }

    /// Lengths of the sides; 0 for an empty box.
    RyGeVector3d sides() const { return orOrigin().maximum - orOrigin().minimum; }

    /// Whether `p` lies inside or on the border.
    bool contains(const RyGePoint3d& p) const
    {
        return p.x >= minimum.x && p.x <= maximum.x && p.y >= minimum.y && p.y <= maximum.y &&
               p.z >= minimum.z && p.z <= maximum.z;
    }

    /// From the nearest point of the box; 0 inside.
    double distanceTo(const RyGePoint3d& p) const { return distanceTo(BBox{p, p}); }
    /// Between the nearest points of both boxes; 0 when they touch.
    double distanceTo(const BBox& other) const
    {
        const auto between = [](double low, double high, double otherLow, double otherHigh) {
            return std::max({low - otherHigh, 0.0, otherLow - high});
        };
        return RyGeVector3d{between(minimum.x, maximum.x, other.minimum.x, other.maximum.x),
                            between(minimum.y, maximum.y, other.minimum.y, other.maximum.y),
                            between(minimum.z, maximum.z, other.minimum.z, other.maximum.z)}
            .length();
    }

    bool touches(const BBox& other) const
    {
        return minimum.x <= other.maximum.x && other.minimum.x <= maximum.x && minimum.y <= other.maximum.y &&
               other.minimum.y <= maximum.y && minimum.z <= other.maximum.z && other.minimum.z <= maximum.z;
    }

    /// Whether `p` lies inside, not on the border.
    bool surrounds(const RyGePoint3d& p) const
    {
        return p.x > minimum.x && p.x < maximum.x && p.y > minimum.y && p.y < maximum.y && p.z > minimum.z &&
               p.z < maximum.z;
    }
};

namespace Norvane::Ko::detail {

/// The box of `points[0]` to `points[count - 1]`.
template <class Points>
BBox BoxOfPoints(const Points& points, std::size_t count)
{
    BBox box;
    for (std::size_t i = 0; i < count; ++i)
        box.enclose(points[i]);
    return box;
}

}  // namespace Norvane::Ko::detail
