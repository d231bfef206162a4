#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace hull {

/// A straight line across a stretch of a polyline.
class Chord {
public:
    Chord(const RyGePoint2d& first, const RyGePoint2d& last) : first_(first), way_(last - first) {}

    double squaredLength() const { return way_.lengthSquared(); }
    /// Distance of `p` from the line, times the length of the chord; negative on one side.
    double measure(const RyGePoint2d& p) const
    {
        const RyGeVector2d d = p - first_;
        return way_.x * d.y - way_.y * d.x;
    }

private:
    RyGePoint2d first_;
    RyGeVector2d way_;
};

/// The convex hull of a part of a polyline that grows point by point and can be cut back again. Points are
/// named by their places in the polyline. The hull may lack corners when the polyline crosses itself.
class PathHull {
public:
    /// Makes room for `mostPoints` of a polyline, which must stay as it is. Comes before anything else.
    void reserve(const std::vector<RyGePoint2d>& polyline, std::size_t mostPoints);

    void start(std::size_t first, std::size_t second);
    void add(std::size_t next);
    /// Takes back all points after `corner`, which must be a corner of the hull but not the first point.
    void cutBackTo(std::size_t corner);

    /// The corner farthest from the line, found in a time that grows with the logarithm of their number.
    std::size_t farthestFrom(const Chord& chord) const;

private:
    // Half as wide as a pointer: long polylines are slow for the memory that they take.
    using Place = std::uint32_t;

    /// What a new corner replaced.
    struct Change {
        Place bottom, top, belowBottom, aboveTop;
    };

    const RyGePoint2d& cornerAt(std::size_t i) const { return (*polyline_)[corners_[i]]; }
    /// Puts a point around the corners from `bottom` to `top`.
    void enclose(std::size_t point, Place bottom, Place top);

    const std::vector<RyGePoint2d>* polyline_ = nullptr;
    /// The corners in their order around the hull, from `bottom_` to `top_`, both of which hold the last one
    /// that was added. New ones come in at both ends.
    std::vector<Place> corners_;
    Place bottom_ = 0, top_ = 0;
    std::vector<Change> history_;
};

}  // namespace hull
