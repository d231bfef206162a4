#pragma once

#include <cstddef>
#include <limits>

#include "norvane/api/Records.h"

namespace Norvane::Ko::detail {

/// Whether the coordinates are numbers that can be reckoned with.
bool IsFinite(const Point3d& p);

/// The bounding box of point data and the scale factors that go with it.
struct DataBounds {
    Point3d low, high;
    double scale = 0.01;
    double inverseScale = 1.0;

    /// A box around nothing, to be widened point by point.
    static DataBounds Empty();
    void enclose(const Point3d& p);

    Vector3d sides() const { return {high.x - low.x, high.y - low.y, high.z - low.z}; }
    double maxExtent() const;

    /// Sets the scale to a power of ten: that of `side` over that of the number of points, times ten.
    void setScale(double side, std::size_t pointCount);
};

}  // namespace Norvane::Ko::detail
