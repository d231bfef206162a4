#pragma once

#include <vector>

#include "norvane/Export.h"
#include "norvane/api/Defaults.h"
#include "norvane/api/PointData.h"

namespace Norvane::Ko {

/// How the boundary of a plane is described. `boundaryMode` numbers the two polygons the other way round.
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
///
/// What stands before a plane may cut its points into islands, as furniture does with a floor. A rim of lines
/// and arcs, or a polygon that follows its bays, then goes around the largest island for certain, and around
/// others only where they lie close. Narrow bays may be closed over, and holes have no rim.
struct Plane {
    /// A point of the plane, and its unit normal, of either sign.
    Point3d centre;
    Vector3d normal;
    /// Points along the rim, in space: the corners of a polygon for the hulls, else in no order. What runs
    /// around the plane is then `curves`.
    std::vector<Point3d> boundaryPoints;
    /// 4 x 4 matrix, row by row, that takes (x, y, 0, 1) of `curves` to the point in space; all 0 without a
    /// boundary.
    double frame[16] = {};
    /// The lines and arcs of the rim in the coordinates of the plane, one after the other where `closed`
    /// is 1. A long side may come as several lines.
    std::vector<CurveRecord2d> curves;
    /// 1 when lines and arcs were found that close up, else 0; always 0 for the boundary modes 1 to 4.
    unsigned char closed = 0;
    /// The points of the scan that lie on the plane. With rims, `AutoExtractPlane` adds the ends of the
    /// edges.
    std::vector<Point3d> points;
};

/// What the operations that find all planes can be told. Each says which fields it reads.
struct AutoPlaneOption {
    /// Degrees between the normals of a plane and of its points.
    double angleTolerance = defaults::angleTolerance;
    /// Largest distance of a point from its plane, as a multiple of the mean point spacing, or in the unit of
    /// the points.
    double distanceFactor = defaults::distanceFactor;
    bool useAbsoluteDistance = false;
    double absoluteDistance = 0.0;
    /// Leave out planes of fewer points than `minPlaneSizePercent` of all.
    bool filterSmallPlanes = defaults::filterSmall;
    double minPlaneSizePercent = defaults::minSizePercent;
    /// Fewest points, close together, from which a plane is grown.
    int minVoxelPoints = 10;
    /// Edges: degrees within which boundary lines are made one.
    double polyhedronAngle = defaults::mergeAngle;
    /// Edges: how far one plane may end from the other, and the widest gap within an edge, as multiples of
    /// the mean point spacing.
    double polyhedronFactor1 = 3.0 * defaults::distanceFactor;
    double polyhedronFactor2 = 10.0 * defaults::distanceFactor;
    /// Edges: whether rims of planes are drawn into the corners in which edges meet, and how far apart the
    /// ends of edges may be that meet in one corner, as a multiple of the mean point spacing.
    bool polyhedronFlag = true;
    double polyhedronFactor3 = 3.0 * defaults::distanceFactor;
    /// The rim of each plane: 0 as lines and arcs, 1 as convex hull, 2 as a polygon that follows its bays;
    /// not a `BoundaryMethod`. `AutoExtractPlane` takes 3 and 4 of `PlaneDetectOption` for 0.
    int boundaryMode = 0;
    /// Without effect.
    double boundaryFactor = defaults::boundaryFactor;
    bool computeBoundary = true;
    /// Whether the result gets the points of each plane.
    bool secondBoundaryFlag = false;
};
NORVANE_API AutoPlaneOption defaultAutoPlaneOption();
/// For `AutoExtractPlane_Precise`: wider angle, larger seeds, no boundary.
NORVANE_API AutoPlaneOption defaultAutoPlanePreciseOption();

struct PlaneDetectOption {
    /// Largest distance of a point from its plane: in the unit of the points, where 0 finds none, or as a
    /// multiple of the mean point spacing.
    bool useAbsoluteDistance = true;
    double absoluteDistance = 0.0;
    /// Without effect: where the points lie tells the planes, not their normals.
    double angleTolerance = defaults::angleTolerance;
    double distanceFactor = defaults::distanceFactor;
    /// Leave out planes of fewer than 1,000 points, or than `minPlaneSizePercent` of all if that is more.
    bool filterSmallPlanes = false;
    double minPlaneSizePercent = defaults::minSizePercent;
    /// Keep only planes along `direction`: with the vertical, the walls.
    bool useDirection = true;
    Vector3d direction;
    /// Find the rim of each plane: 0 as lines and arcs, 1 as convex hull, 2 as a polygon that follows its
    /// bays, 3 as the rectangle around its straight sides, 4 as a chain of straight sides. Not a
    /// `BoundaryMethod`.
    bool computeBoundary = false;
    int boundaryMode = 0;
};
NORVANE_API PlaneDetectOption defaultPlaneDetectOption(Vector3d direction, double distance);

struct Segment3dRecord {
    Point3d start, end;
};

struct PlaneResult {
    std::vector<Plane> planes;
    /// Corners and edges of the polyhedron that the planes form, and the straight sides of all outlines, from
    /// the operations that say so.
    std::vector<Point3d> vertices;
    std::vector<Segment3dRecord> edges;
    std::vector<Segment3dRecord> outlineSegments;
};

/// Has no contents yet.
struct PlaneEdge {};

/// Finds all planes of a scan and appends them to the result, the largest first. The same data gives the same
/// planes. A plane holds all that lies in line, such as walls of several rooms and what crosses between them.
///
/// The distance that the option allows is for walls that bulge or lean a little: 1 to 3 cm suit most
/// buildings. Noise of more than half of it splits planes: allow three deviations. Images of a depth camera
/// hold steps that look like planes: first average their points in cells as wide as four deviations. Points
/// of a line or of a single place make no plane, but clutter may still look like one. Lines of the scanner
/// may lie up to 40 times as far apart as the points in them. Failed when there is none, InvalidInput for
/// fewer than 4 points, Cancelled when the callback asked to stop; nothing is appended then. `edges` stays as
/// it is.
NORVANE_API ErrorCode DetectPlanes(PCDataHandle& data, const PlaneDetectOption& option, PlaneResult& result,
                                   std::vector<PlaneEdge>& edges, IProgressCallback* callback);

/// Models a scan as a polyhedron: appends its planes, the edges in which these meet and, for the boundary
/// modes 3 and 4, the straight sides of their outlines. An edge runs as far as both planes have points, so it
/// ends just before the corner. The result stays as it is when there is no plane (Failed), when no planes
/// meet (Failed, unless their boundaries were asked for) and for a single one (InvalidInput, likewise).
///
/// Reads the fields of the option that tell how planes are found and bounded. With `filterSmallPlanes`, a
/// plane has at least 500 points.
NORVANE_API ErrorCode AutoExtractPlane_Precise(PCDataHandle& data, const AutoPlaneOption& option,
                                               PlaneResult& result, IProgressCallback* callback);

/// Three unit axes, each perpendicular to the others and right-handed.
struct PrincipalAxisResult {
    /// Along the line in which the two main planes meet.
    Vector3d firstAxis;
    Vector3d secondAxis;
    /// The normal of the largest plane.
    Vector3d thirdAxis;
    /// The mean of all points.
    Point3d centre;
};

/// How a building stands: from its largest plane and the largest one steeply across it. Failed, with the
/// result untouched, when there are no two such planes.
NORVANE_API ErrorCode EstimatePrincipalAxis(PCDataHandle& data, PrincipalAxisResult& result,
                                            IProgressCallback* callback);

/// Finds all planes of a scan, as `DetectPlanes` does, also small ones and, with `computeBoundary`, the rims,
/// the edges in which planes meet and the corners of both. Appends to the result, the largest plane first;
/// Success also when there is none. InvalidInput for fewer than 10 points.
///
/// Both faces of a wall may come as one plane where it is thinner than the distance allowed, by default two
/// point spacings. `DetectPlanes` with a distance in the unit of the points tells them apart.
///
/// Reads `distanceFactor`, `filterSmallPlanes`, `minPlaneSizePercent` (0.1 when above 100) and the fields
/// that tell how planes are bounded and whether they get their points; not the other distances, nor
/// `angleTolerance` and `minVoxelPoints`.
NORVANE_API ErrorCode AutoExtractPlane(PCDataHandle& data, const AutoPlaneOption& option, PlaneResult& result,
                                       IProgressCallback* callback);

struct BoundaryOption {
    BoundaryMethod boundaryMethod = BoundaryMethod::Grid;
    /// Without effect.
    double boundaryFactor = defaults::boundaryFactor;
};
NORVANE_API BoundaryOption defaultBoundaryOption();

struct PlaneBoundary {
    /// The corners of a polygon for the hulls, else the points along the rim, in no order.
    std::vector<Point3d> boundaryPoints;
};

/// The rim of points that all lie in one plane, with the limits that `Plane` names. Points with a coordinate
/// that isn't finite don't count. Failed, with the result untouched, for fewer than 10 points and when no rim
/// was found.
NORVANE_API ErrorCode ExtractBoundary(PCDataHandle& data, const BoundaryOption& option, PlaneBoundary& result,
                                      IProgressCallback* callback);

/// The plane on which a picked point lies: sets its centre, its normal and the points along its rim. Both
/// factors and the boundary method of the option count. Failed when the surface isn't flat there,
/// InvalidInput for data without points.
NORVANE_API ErrorCode ExtractContiguousPlane(PCDataHandle& data, Point3d point, const PlaneOption& option,
                                             Plane& plane, IProgressCallback* callback);

}  // namespace Norvane::Ko
