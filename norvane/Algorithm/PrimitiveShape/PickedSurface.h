#pragma once

#include <cstddef>
#include <optional>

#include "norvane/Algorithm/PrimitiveShape/Primitive.h"
#include "norvane/Algorithm/PrimitiveShape/SurfaceGrowing.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

/// Points around a pick, from which its surface grows.
struct SurfaceStart {
    SurfaceRegion sample;
    /// How far the points scatter about the surface, a standard deviation.
    double deviation = 0.0;
};

/// Fits `surface` to as many points around the pick as lie on one surface of its kind, and to about `fewest`
/// at least. None when they scatter by more than the tolerance.
std::optional<SurfaceStart> FindSurfaceStart(FreePoints& points, std::size_t pick, Primitive& surface,
                                             std::size_t fewest, const SurfaceTolerance& tolerance);

/// Takes the points around the start as far as they together follow the surface, which is fitted to them.
/// Where it ends without an edge, as a dome does at its tank and an elbow at its pipes, each point of the
/// neighbour may still be near enough. False when there is nothing to fit.
bool GrowWithinNoise(FreePoints& points, const SurfaceStart& start, Primitive& surface,
                     const SurfaceTolerance& tolerance, GrowingRegion& region, const Progress& progress);

/// How a region bends, whatever its kind.
struct Bending {
    /// The larger curvature, how uncertain it is (a standard deviation), and the angle by which the surface
    /// turns from one side of the region to the other.
    double curvature, uncertainty, turn;
    /// Standard deviation of the points from a plane.
    double thickness;
    /// By how much it fits better than a plane, in proportion to what noise does on average.
    double significance;
};
/// Nothing for too few points.
std::optional<Bending> BendingOf(const SurfaceRegion& region);

}  // namespace Norvane::Ko::detail
