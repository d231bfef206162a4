#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Export.h"
#include "norvane/api/PointData.h"

namespace Norvane::Ko {

struct ProfileReconOption {
    /// Thin the points on a grid a fifth as wide as their spacing. Without it, they count as a jagged rim,
    /// which curves follow less closely.
    bool unify = true;
    /// Move the points onto the curve that their neighbours follow.
    bool smooth = true;
    /// Join the lines and arcs where they meet, or nearly meet.
    bool regularize = true;
    /// Largest angle in degrees between the directions of neighbouring points of one piece. 20 finds more of
    /// the arcs whose radius is less than ten times the distance between points.
    double angle = 10.0;
    /// How far apart two pieces may end to be joined, in multiples of the mean point spacing. Corners lie up
    /// to twice as far from the pieces that meet there, and connectors are at most twice as long.
    double distanceFactor = 5.0;
    /// Lines that enclose less than this many degrees count as parallel.
    double regularizeAngle = 5.0;
    /// Fewest points of a piece.
    std::size_t minClusterSize = 5;
};

NORVANE_API ProfileReconOption defaultProfileReconOption();

struct ProfileReconstructResult {
    /// The points of each smooth stretch of the profile, with the unit normals of the profile there.
    std::vector<std::vector<Point3d>> clusters;
    std::vector<std::vector<Vector3d>> normals;
    /// The lines and arcs of the profile in the coordinates of its plane, connectors included.
    std::vector<CurveRecord2d> curves;
    /// 4 x 4 matrix, row by row, that takes (x, y, 0, 1) of the plane to the point in space.
    double transform[16] = {};
    /// All points, thinned and smoothed as asked for.
    std::vector<Point3d> points;
};

/// Turns the points of a section into the lines and arcs that a draughtsman would draw. `frame` is a 3 x 3
/// matrix, row by row, whose columns are the x axis, the y axis and the normal of the section's plane in
/// space, `origin` the place of its point (0, 0): for `SliceResult::points2d` the first three numbers in the
/// first three rows of `SliceResult::transform`, which are t[0], t[1], t[2], t[4], t[5], t[6], t[8], t[9] and
/// t[10], and the point of the slice. Curves follow the points as closely as their noise allows; where that
/// is more than ten times their spacing, first average them in cells. Where the plane skims a surface, such
/// as a table top, points fill an area, and what is drawn among them means nothing. An arc that rises by less
/// than a twentieth of its length, as a conductor sags, comes as several lines. Thin parts, such as the web
/// of a steel profile, come out aslant or in pieces where merged scans disagree by a few millimetres: take
/// the points of one.
///
/// With `regularize`, curves run on to the next end nearby, lines go on behind small gaps, and short straight
/// connectors bridge what doesn't meet. Among furniture, and around things that the scan shows from one side
/// only, some of this is guesswork: up to a tenth of what is drawn may have no point near it. Without it,
/// each curve ends where its points do.
///
/// Failed, with `result` untouched, for fewer than two points; also Failed, with what was found until then,
/// when the pieces couldn't be joined.
NORVANE_API ErrorCode ProfileReconstruct(const std::vector<Point2d>& points, const double* frame,
                                         const Point3d& origin, ProfileReconOption option,
                                         ProfileReconstructResult& result, IProgressCallback* callback);

/// The same for points near a plane, which is fitted to them first. Those of `GetPointsFromSlicePlane` won't
/// do: in so thick a slab, most may lie on the road or wall that it cuts.
NORVANE_API ErrorCode ProfileReconstruct(PCDataHandle& handle, ProfileReconOption option,
                                         ProfileReconstructResult& result, IProgressCallback* callback);

}  // namespace Norvane::Ko
