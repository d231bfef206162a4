#pragma once

#include <cmath>
#include <vector>

#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {

/// Where a building stands, and which way is up there.
struct Site {
    const char* what;
    RyGePoint3d origin;
    RyGeVector3d up = {0, 0, 1};

    /// The x and y of a building that was made at the origin are the coordinates of this frame.
    detail::PlaneFrame frame() const { return {origin, up.normalized()}; }
    /// Of a `Scene` or a `TripodScan`.
    template <class Scan>
    std::vector<Point3d> place(const Scan& scene) const
    {
        std::vector<Point3d> points;
        for (const RyGePoint3d& p : scene.points())
            points.push_back(ToPoint3d(frame().lift({p.x, p.y}) + p.z * frame().w));
        return points;
    }
};

/// Whether a normal, of either sign, is off by less than half a degree.
inline bool IsAlong(const Vector3d& normal, const RyGeVector3d& expected)
{
    constexpr double cosine = 0.99996;
    return std::abs(ToRyGeVector3d(normal).dotProduct(expected)) > cosine;
}

/// At the origin, in map coordinates and tilted.
inline const std::vector<Site> sites = {
    {"at the origin", {}},
    {"in map coordinates", {500000, 5000000, 100}},
    {"tilted", {-30, 20, 10}, {0.3, -2, 1}},
};

}  // namespace Norvane::Ko
