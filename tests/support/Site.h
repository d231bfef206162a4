#pragma once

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
    std::vector<Point3d> place(const Scene& scene) const
    {
        std::vector<Point3d> points;
        for (const RyGePoint3d& p : scene.points())
            points.push_back(ToPoint3d(frame().lift({p.x, p.y}) + p.z * frame().w));
        return points;
    }
};

/// At the origin, in map coordinates and tilted.
inline const std::vector<Site> sites = {
    {"at the origin", {}},
    {"in map coordinates", {500000, 5000000, 100}},
    {"tilted", {-30, 20, 10}, {0.3, -2, 1}},
};

}  // namespace Norvane::Ko
