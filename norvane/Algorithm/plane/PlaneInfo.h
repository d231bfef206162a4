#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <vector>

#include "norvane/Algorithm/profile/PrimitiveCurve.h"
#include "norvane/api/Planes.h"
#include "norvane/core/numeric/PlaneFrame.h"

namespace Norvane::Ko {

/// A stretch of the line in which planes meet.
struct LineInterval {
    RyGePoint3d start, end;
    /// Places of the ends on the line.
    double startParameter = 0.0, endParameter = 0.0;
    /// The planes that meet here, by their place in the list of planes.
    std::vector<std::size_t> planes;
    /// Points that the planes gain where they meet: the two ends.
    std::vector<RyGePoint3d> points;
};

/// A plane in the making.
struct PlaneInfo {
    RyGePoint3d centre;
    RyGeVector3d normal;
    std::vector<RyGePoint3d> points;

    std::vector<RyGePoint3d> boundaryPoints;
    /// The lines and arcs of the rim, in the coordinates of `frame`.
    std::vector<std::unique_ptr<PrimitiveCurve>> curves;
    std::optional<detail::PlaneFrame> frame;
    /// Whether `ExtractPlaneBoundary` found curves that close up.
    bool closed = false;

    /// Where the plane meets others, and the straight pieces of its outline.
    std::vector<LineInterval> edges;
    std::vector<LineInterval> outline;
};

/// The record that the host gets of a plane.
Plane PlaneInfoToPlane(const PlaneInfo& info);

/// Sets centre and normal to those of the least-squares plane.
void FitPlaneInfo(PlaneInfo& info, const std::vector<RyGePoint3d>& points);

}  // namespace Norvane::Ko
