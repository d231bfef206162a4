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

    /// The deviation of so many points in one place.
    void add(const RyGeVector3d& deviation, double count)
    {
        const auto& [x, y, z] = deviation;
        const double countX = count * x, countY = count * y;
        xx += countX * x;
        xy += countX * y;
        xz += countX * z;
        yy += countY * y;
        yz += countY * z;
        zz += count * z * z;
    }

    void add(const Scatter& other)
    {
        xx += other.xx;
        xy += other.xy;
        xz += other.xz;
        yy += other.yy;
        yz += other.yz;
        zz += other.zz;
    }

    /// The products of each coordinate of `a` with each one of `b`, and the other way round.
    void addProducts(const RyGeVector3d& a, const RyGeVector3d& b)
    {
        xx += 2.0 * a.x * b.x;
        xy += a.x * b.y + a.y * b.x;
        xz += a.x * b.z + a.z * b.x;
        yy += 2.0 * a.y * b.y;
        yz += a.y * b.z + a.z * b.y;
        zz += 2.0 * a.z * b.z;
    }

    std::array<double, 9> matrix() const { return {xx, xy, xz, xy, yy, yz, xz, yz, zz}; }
};

}  // namespace Norvane::Ko::detail
