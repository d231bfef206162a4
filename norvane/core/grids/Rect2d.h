#pragma once

#include <limits>

#include "norvane/Export.h"
#include "norvane/geometry/kernel/Vectors.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

/// A rectangle along the axes of a plane, and square cells over it if asked for. A new one is empty and lies
/// in the plane z = 0.
class NORVANE_API Rect2d {
public:
    bool IsEmpty() const { return min_.x > max_.x; }
    /// The plane stays.
    void Empty();
    /// Widens the rectangle to reach `p`.
    Rect2d& operator|=(const RyGePoint2d& p);
    /// Moves every side outwards.
    void Inflate(double distance);

    const RyGePoint2d& Min() const { return min_; }
    const RyGePoint2d& Max() const { return max_; }
    double Width() const { return max_.x - min_.x; }
    double Height() const { return max_.y - min_.y; }
    double Area() const { return Height() * Width(); }

    /// Points on the border belong to the rectangle.
    bool Contain(const RyGePoint2d& p) const;
    /// The same for the foot of `p` on the plane.
    bool Contain(const RyGePoint3d& p) const { return Contain(plane_.paramOf(p)); }

    const RyGePlane& GetPlane() const { return plane_; }
    void SetPlane(const RyGePlane& plane) { plane_ = plane; }

    /// Corner `i` as a point of `plane`: counter-clockwise from 0, the lowest one, to 3. The origin for any
    /// other `i`.
    RyGePoint3d Corner(const RyGePlane& plane, int i) const;

    /// The two points where `line` crosses the border; the same one twice where it only touches a corner.
    /// False when it misses the rectangle.
    bool Trim(const RyGeLine2d& line, RyGePoint2d& p1, RyGePoint2d& p2) const;

    /// Lays square cells over the rectangle. Nothing changes without a rectangle, and for a size that is not
    /// positive or too small to count the cells.
    void ToGrid(double size);
    int XGridCount() const { return columns_; }
    int YGridCount() const { return rows_; }
    RyGePoint2d GridCenter(int i, int j) const;

private:
    static constexpr double farthest = std::numeric_limits<double>::max();

    RyGePoint2d corner(int i) const;

    RyGePoint2d min_ = {farthest, farthest};
    RyGePoint2d max_ = {-farthest, -farthest};
    RyGePlane plane_;
    double cellSize_ = 0.0;
    int columns_ = 0, rows_ = 0;
};
