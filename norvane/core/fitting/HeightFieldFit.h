#pragma once

#include <cstddef>
#include <span>

#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The surface w = a u^2 + b v^2 + c u v + d u + e v + f over the tangent plane of a point, and its principal
/// curvatures there.
struct HeightFieldRecord {
    double a = 0.0, b = 0.0, c = 0.0, d = 0.0, e = 0.0, f = 0.0;
    /// Principal curvatures, k1 >= k2, and their unit directions. Positive where the surface bends towards
    /// the normal.
    double k1 = 0.0, k2 = 0.0;
    RyGeVector3d dir1, dir2;
    /// The tangent plane; u, v and w are the coordinates in it.
    PlaneFrame frame;

    /// How far `p` lies above the surface, along w.
    double heightOver(const RyGePoint3d& p) const
    {
        const auto [u, v] = frame.project(p);
        return frame.height(p) - (a * u * u + b * v * v + c * u * v + d * u + e * v + f);
    }
};

/// Fits the surface to `n` points around `centre` over the plane across `normal`, a unit vector. Without one
/// the plane is fitted first, and where the points surround a pipe, a ball or a thin wall, the far side is
/// left out. All coefficients are 0 when the points don't determine the surface.
void FitLocalHeightField(HeightFieldRecord& out, const RyGePoint3d& centre, const RyGePoint3d* points,
                         std::size_t n, const RyGeVector3d* normal);

/// The same for points of which some are merged.
void FitLocalHeightField(HeightFieldRecord& out, const RyGePoint3d& centre,
                         std::span<const MergedPoint> points, const RyGeVector3d* normal);

void ComputePrincipalCurvatures(HeightFieldRecord& record);

}  // namespace Norvane::Ko::detail
