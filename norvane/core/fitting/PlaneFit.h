#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// A plane through points. New records are all zero; so they stay when there is no point to fit.
struct PlaneFitRecord {
    RyGeVector3d normal;
    RyGePoint3d centre;
    /// Smallest eigenvalue of the points' covariance: 0 when they lie in the plane.
    double residual = 0.0;
    bool valid = false;
    /// Distance of the last point from the centre: the extent of a neighbourhood whose points come nearest
    /// first.
    double radius = 0.0;
};

/// The least-squares plane of `n` points.
void FitPlane(PlaneFitRecord& out, const RyGePoint3d* points, std::size_t n);

/// The middle of `count` points close together.
struct MergedPoint {
    RyGePoint3d position;
    double count = 1.0;
};

/// The least-squares plane of all points that the merged ones stand for.
void FitPlane(PlaneFitRecord& out, std::span<const MergedPoint> points);

/// The least-squares plane of points around `centre`, which count less the farther away they are.
void FitPlaneRobust(PlaneFitRecord& out, const RyGePoint3d& centre, const std::vector<RyGePoint3d>& points);

/// The least-squares plane of the first `n` points. `valid` and `radius` stay as they are.
void FitPlaneToPoints(PlaneFitRecord& out, const std::vector<RyGePoint3d>& points, std::size_t n);

}  // namespace Norvane::Ko::detail
