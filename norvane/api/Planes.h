#pragma once

#include <vector>

#include "norvane/Export.h"
#include "norvane/api/Defaults.h"
#include "norvane/api/PointData.h"

namespace Norvane::Ko {

/// How the boundary of a plane is described.
enum class BoundaryMethod {
    /// Lines and arcs along the outer rim.
    Grid = 0,
    /// A polygon that follows the outline into its bays.
    ConcaveHull = 1,
    ConvexHull = 2,
};

/// What the operations that find one plane can be told. Each says which fields it reads.
struct PlaneOption {
    /// Read by no operation.
    double reservedValue = 0.0;
    /// Degrees between normals of one plane.
    double angleTolerance = defaults::angleTolerance;
    /// Distances from the plane, as multiples of the mean point spacing.
    double planarityFactor = defaults::distanceFactor;
    double distanceFactor = defaults::distanceFactor;
    BoundaryMethod boundaryMethod = BoundaryMethod::Grid;
    /// Without effect: the boundary follows the point spacing.
    double boundaryFactor = defaults::boundaryFactor;
};
NORVANE_API PlaneOption defaultPlaneOption();

/// A flat piece of a scan.
struct Plane {
    /// A point of the plane, and its unit normal, of either sign.
    Point3d centre;
    Vector3d normal;
    /// Points along the rim, in space.
    std::vector<Point3d> boundaryPoints;
    /// 4 x 4 matrix, row by row, that takes (x, y, 0, 1) of `curves` to the point in space; all 0 without a
    /// boundary.
    double frame[16] = {};
    /// The lines and arcs of the rim in the coordinates of the plane.
    std::vector<CurveRecord2d> curves;
    /// 1 when the curves close up, else 0.
    unsigned char closed = 0;
    /// The points of the scan that lie on the plane.
    std::vector<Point3d> points;
};

}  // namespace Norvane::Ko
