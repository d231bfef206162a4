#pragma once

#include <array>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// How points spread about a centre: the sums of the products of their deviations.
struct Scatter {
    double xx = 0.0, xy = 0.0, xz = 0.0, yy = 0.0, yz = 0.0, zz = 0.0;

    void add(const RyGeVector3d& deviation)
    {
        const auto& [x, y, z] = deviation;
        xx += x * x;
        xy += x * y;
        xz += x * z;
        yy += y * y;
        yz += y * z;
        zz += z * z;
    }

    std::array<double, 9> matrix() const { return {xx, xy, xz, xy, yy, yz, xz, yz, zz}; }
};

}  // namespace Norvane::Ko::detail
