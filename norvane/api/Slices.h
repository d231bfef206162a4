#pragma once

#include <vector>

#include "norvane/Export.h"
#include "norvane/api/PointData.h"

namespace Norvane::Ko {

/// How the points near a slice plane become points on it.
enum class SliceType {
    /// Every point within a thin slab moves along the normal. Surfaces that aren't perpendicular to the plane
    /// become bands of points.
    Projection = 0,
    /// Each point below the plane is joined with the nearest one above it; the joint's crossing counts. Gives
    /// half as many points, which scatter least: use it for `ProfileReconstruct` where surfaces are inclined.
    /// Where they aren't, `Projection` shows smaller arcs.
    Intersection = 1,
};

struct SliceOption {
    /// Any point of the plane; the origin of the slice's own coordinates.
    Point3d point;
    /// Normal of the plane, of any length but zero.
    Vector3d normal;
    SliceType sliceType = SliceType::Projection;
};

/// Parallel slices: the first at `point`, each further one `spacing` along `normal` from the last.
struct MultiSliceOption {
    int sliceCount = 0;
    double spacing = 0.0;
    Point3d point;
    Vector3d normal;
    SliceType sliceType = SliceType::Projection;
};

struct SliceResult {
    /// The section on the slice plane, and the same points in the plane's own coordinates.
    std::vector<Point3d> points;
    /// Always empty.
    std::vector<Point3d> corrPoints;
    std::vector<Point2d> points2d;
    /// 4 x 4 matrix, row by row, that takes (x, y, 0, 1) of `points2d` to the point in space.
    double transform[16] = {};
};

// Stopped while they still prepare the data, both answer InvalidInput, afterwards Cancelled. Where the
// scanner set its points in lines, as on a vehicle, the nearest lines count as well: a cut across the way
// mostly falls between two.

/// Cuts the data with one plane: the points within two mean point spacings of it count. Failed when no point
/// lies near enough to it, InvalidInput for an empty handle or a normal without direction; `result` then
/// stays as it was.
NORVANE_API ErrorCode SlicePoints(PCDataHandle& handle, SliceOption option, SliceResult& result,
                                  IProgressCallback* callback);

/// Cuts the data with parallel planes in one go, each with half as many points as a single slice: those
/// within one mean point spacing. Appends a result for each slice that holds points, in order; Failed when
/// none does.
NORVANE_API ErrorCode MultiSlicePoints(PCDataHandle& handle, MultiSliceOption option,
                                       std::vector<SliceResult>& results, IProgressCallback* callback);

struct PointsFromSlicePlaneOption {
    /// Thickness of the slab around the plane in multiples of the mean point spacing, at least 30.
    double widthFactor = 30.0;
    Point3d point;
    Vector3d normal = {1.0, 0.0, 0.0};
};

NORVANE_API PointsFromSlicePlaneOption defaultPointsFromSlicePlaneOption();

struct PointsFromSlicePlaneResult {
    std::vector<Point3d> points;
};

/// The points of the data within a slab around a plane, in their order. Failed when there is none,
/// InvalidInput for data of fewer than 20 points or a normal without direction; `result` then stays as it
/// was. Can't be stopped.
NORVANE_API ErrorCode GetPointsFromSlicePlane(PCDataHandle& handle, const PointsFromSlicePlaneOption& option,
                                              PointsFromSlicePlaneResult& result,
                                              IProgressCallback* callback);

}  // namespace Norvane::Ko
