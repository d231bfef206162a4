#pragma once

#include <vector>

#include "norvane/Export.h"
#include "norvane/api/Defaults.h"
#include "norvane/api/Planes.h"
#include "norvane/api/PointData.h"
#include "norvane/api/Slices.h"

namespace Norvane::Ko {

// Plans of a building have their own coordinates: the third one is the height along the up direction. The
// frame is left-handed. With +Z up, the first coordinate is the world's y and the second the world's x.
// `toWorld` is a 4 x 4 matrix, row by row, that takes (x, y, height, 1) of the plan to the point in the
// world.
//
// The mean point spacing, in which lengths are given, is what `getDensity(1000, 5)` of the data answers: for
// scattered points two thirds of the side of the square that each one has to itself.
//
// A point that is no number makes these operations fail: leave such points out.

/// A straight piece of a plan.
struct Segment2dRecord {
    double startX = 0.0, startY = 0.0, endX = 0.0, endY = 0.0;
};

struct FloorPlanOption {
    /// Has no effect.
    Vector3d xAxis = {1.0, 0.0, 0.0};
    /// Which way is up in the data, of any length but zero.
    Vector3d upDirection = {0.0, 0.0, 1.0};
    /// What rises at one place of the plan is a wall when it covers more than this part of the height that
    /// the highest wall covers. What reaches up to the ceiling counts in any case. In furnished rooms, 0.8
    /// leaves out cupboards.
    double columnRatio = 0.5;
    /// The fewest points of a wall line. The plan holds one point for each place, however high the wall.
    int lineMinVotes = 20;
    /// The length that a wall line exceeds, in multiples of the mean point spacing.
    double lineDistanceFactor = 20.0;
    /// The gap that ends a wall, in the same unit. Those less than twice as wide become openings in it: by
    /// default those of 0.4 to 0.8 m when points are 4 cm apart. An opening of 1 m then takes a factor of 20.
    /// Seen from a single place, far walls have few points. A factor of 45 finds more of them, but closes
    /// openings. Scanners on wheels set points in lines: gaps are then more than five lines wide.
    double lineSecondDistanceFactor = 15.0;
    /// An axis line has walls along more than this part of the building.
    double segmentFactor = 0.3;
    /// Has no effect.
    double reserved = 0.0;
    /// Whether to find axis lines: lines through the whole plan, along its axes, where many walls line up.
    bool extractSegments = true;
    /// Whether to find wall lines.
    bool extractWallLines = true;
};

struct FloorPlanResult {
    /// The points of the walls, moved down to just below the building.
    std::vector<Point3d> planPoints;
    /// Left as it is.
    std::vector<Point3d> extraPoints;
    /// Always empty.
    std::vector<Point3d> secondaryPoints, tertiaryPoints;
    /// Heights of the plan count from the lowest point.
    double toWorld[16] = {};
    /// The walls, as lines of the plan. Parallel ones closer than 20 times the point spacing become one: of a
    /// thin wall only one face is drawn, either of them.
    std::vector<CurveRecord2d> wallLines;
    /// The axis lines. New ones are appended.
    std::vector<Segment2dRecord> planSegments;
    /// The openings in walls that reach from floor to ceiling, and narrow gaps between walls in line. New
    /// ones are appended.
    std::vector<Segment2dRecord> wallLineSegments;
};

/// Makes a floor plan of the scan of a storey. Of a house with several, give the points between two levels
/// of `ExtractLevelLocation`, and a little more on both sides. Walls go on above doors that have a lintel,
/// and so they do in the plan. To find doors, call `ExtractFacade` with the points around each wall. Of an
/// attic, give only what lies below the slopes: with them most walls are missing, and steep ones pass for
/// walls. In scans thinned to 5 cm or more, so may a tree or a house that was seen out of a window: first
/// leave out what lies beyond the outer walls.
///
/// Failed when there is no floor, and when the building is too low: less than some 40 times the point
/// spacing, or, for large scans, a twentieth of its width. The scan of a wide hall is best cut into parts.
/// InvalidInput for an up direction without length. `result` then stays as it was.
NORVANE_API ErrorCode GenerateFloorPlan(PCDataHandle& handle, const FloorPlanOption& option,
                                        FloorPlanResult& result, IProgressCallback* callback);

struct LevelExtractOption {
    /// Has no effect.
    double reserved = 0.0;
    /// Which way is up in the data, of any length but zero.
    Vector3d upDirection = {0.0, 0.0, 1.0};
    /// How far a slice of the building must stand out from those around it, in standard deviations of how
    /// much they hold.
    double levelPeakThreshold = 1.0;
    /// The least part of the building's footprint that a level covers. Smaller ones find smaller mezzanines,
    /// but also the heads and sills of deep windows.
    double levelCountRatio = 0.2;
};

struct LevelExtractResult {
    /// For each floor and ceiling the point in the middle of the building at that height, from the lowest on.
    std::vector<Point3d> levelPoints;
    /// Left as it is.
    Vector3d reserved;
    /// The axes of the plan in the world.
    Vector3d xAxis, yAxis;
    /// Left as they are.
    double reservedValues[4] = {};
    /// How large the building is along these axes, with a margin of five times the point spacing on each
    /// side.
    double extentX = 0.0, extentY = 0.0;
    /// Always empty.
    std::vector<Point3d> secondaryPoints;
    double toWorld[16] = {};
};

/// Finds the heights of the floors and ceilings in the scan of a building. Of a slab less than 25 point
/// spacings thick only one face is a level, mostly the lower one: the floor on it lies higher. A large table
/// may be another level. Cut off the ground around a house, and what was seen out of its windows: they may
/// hide the floor. Failed when there is none, InvalidInput for an up direction without length; `result` then
/// stays as it was.
NORVANE_API ErrorCode ExtractLevelLocation(PCDataHandle& handle, const LevelExtractOption& option,
                                           LevelExtractResult& result, IProgressCallback* callback);

struct OutlineOption {
    /// Has no effect.
    Vector3d xAxis = {1.0, 0.0, 0.0};
    /// Which way is up in the data, of any length but zero.
    Vector3d upDirection = {0.0, 0.0, 1.0};
    /// Have no effect.
    int reservedCount = 0;
    double reservedValues[2] = {};
    /// Sides of the outline within so many degrees of parallel or perpendicular are made so.
    double regularizationTolerance = defaults::mergeAngle;
};

struct OutlineResult {
    /// The outermost points of the building, moved down to its lowest point.
    std::vector<Point3d> boundaryPoints;
    /// The corners of a polygon that follows them closely, at the same height.
    std::vector<Point3d> outlinePoints;
    /// Heights of the plan count from the lowest point.
    double toWorld[16] = {};
    /// The straight sides of the outline, as lines of the plan, each from the end of the one before.
    std::vector<CurveRecord2d> outlineCurves;
    /// Left as it is.
    std::vector<Point3d> extraPoints;
};

/// Finds the outline of a building, or of anything else, as seen from above, bushes at its walls included. So
/// is what the scanner saw out of the windows: cut that off, or the outline follows it with many sides. From
/// inside it also follows the niches of windows: there, take the ceiling by `ExtractMainPlane`. The outline
/// takes some 2,000 points of a roof alone, or 5,000 with walls, and sides shorter than 40 times their
/// spacing are inexact; on a floor or ceiling without walls, the spacing where points are farthest apart. In
/// rare cases the last side ends before it meets the first one.
///
/// Failed when it has fewer than four straight sides, and for points scattered too far apart; InvalidInput
/// for an up direction without length. `result` then stays as it was.
NORVANE_API ErrorCode GenerateOutline(PCDataHandle& handle, const OutlineOption& option,
                                      OutlineResult& result, IProgressCallback* callback);

/// The openings of a wall or a slab. Each operation fills some of the fields and leaves the others as they
/// are. Their 2D coordinates are those of the surface: `toWorld` takes (x, y, 0, 1) to the point in the
/// world.
struct HoleInfoResult {
    /// The rectangle around a hole: `width` goes along `axis1`.
    Point2d center;
    double width = 0.0, height = 0.0;
    /// `ExtractFacade`: the axes of the facade in the world. The first one is level; with a wall, the second
    /// one points up.
    Vector3d axis1, axis2;
    /// The points around the openings, in the world, and with a facade those of its own rim.
    std::vector<Point3d> points;
    /// A point on each line along which sides of the facade or its openings lie, and on each line along which
    /// tops and bottoms lie.
    std::vector<Point3d> verticalLinePoints, horizontalLinePoints;
    /// Always left as they are.
    double reserved[3] = {};
    /// The rectangle around the facade, and how long its sides are.
    Point2d maxCorner, minCorner;
    double extentU = 0.0, extentV = 0.0;
    /// The lower left and upper right corners of the openings in a facade. New ones are appended.
    std::vector<Point2d> openingMin, openingMax;
    /// Always left as they are.
    std::vector<Point2d> candidateMin, candidateMax;
    double toWorld[16] = {};
};

struct ExtractFacadeOption {
    /// The wall is searched in squares of this size, in multiples of the mean point spacing, and in somewhat
    /// smaller ones. Openings are sure to be found when they are six of them wide and high; of those with
    /// less than four many are missing.
    double cellFactor = 4.0;
    /// Has no effect.
    Vector3d normal = {};
    /// Where the coordinates of the facade start, seen at a right angle to it.
    Point3d origin = {};
};

/// Finds the windows and doors in the scan of a single wall, but no bands of windows more than 6.5 times as
/// long as high. From a vehicle, or from a place close to one end of the wall, they must also be more than
/// five times as wide as the lines of the scanner, or the points at the far end, are apart. Where noise is
/// not far smaller than windows are deep, as in photos from a drone, many are missing, and so are some with
/// dusty panes when a dense scan was thinned to 5 cm, which takes more points from the wall. What furniture,
/// trees or parked cars hide of the wall may count as one, too, or widen a door beside it, and so does the
/// air between two gables: of houses in a row, take one at a time. All points count as if they lay in the
/// wall: a curtain or a room behind a window fills it where it was scanned as densely. Cut off what lies
/// behind the wall.
///
/// Failed when there is no straight edge upwards or none along the wall, InvalidInput for a cell size that is
/// not positive; `result` then stays as it was.
NORVANE_API ErrorCode ExtractFacade(PCDataHandle& handle, const ExtractFacadeOption& option,
                                    HoleInfoResult& result, IProgressCallback* callback);

struct HoleInfoOption {
    /// The surface is searched in squares of this size, in multiples of the mean point spacing. Smaller ones
    /// find smaller holes, but also the gaps between unevenly scattered points.
    double cellFactor = 5.0;
};

/// Finds the hole in the scan of a wall, a slab or another flat surface, and the rectangle around it; around
/// all of them when there are several. Sides within some 11 degrees of the axes count as parallel. Give the
/// points of a single surface: what a scanner saw of the next room's ceiling through a door adds holes.
///
/// Failed when there is none that the surface closes in on all sides, and InvalidInput for a cell size that
/// is not positive; `result` then stays as it was. Failed also for a hole without a straight side, of which
/// the result has only the points.
NORVANE_API ErrorCode ExtractHole(PCDataHandle& handle, const HoleInfoOption& option, HoleInfoResult& result,
                                  IProgressCallback* callback);

/// The outline of `ExtractMainPlane` stands in the fields that tell the boundary. `closed` is always 0.
using MainPlaneExtractResult = Plane;

/// Finds the largest plane that lies across `direction`, a unit vector, within some 10 degrees: the floor or
/// the roof when that is the way up. Small steps in it don't matter, such as between scans that were put
/// together. Its boundary is the outline of its points as `GenerateOutline` finds it, looking along
/// `direction`.
///
/// Reads the distance factor of the option, and the angle tolerance for the outline. Failed when there is no
/// such plane; `result` then stays as it was. When there is a plane, but no outline of it, `result` holds the
/// plane and the code tells why.
NORVANE_API ErrorCode ExtractMainPlane(PCDataHandle& handle, const PlaneOption& option,
                                       const Vector3d& direction, MainPlaneExtractResult& result,
                                       IProgressCallback* callback);

struct ExtendPerpendicularPlaneOption {
    /// How the plane grows: the angle, the distances and the least size count. With `computeBoundary` also
    /// its rim is found, as `boundaryMode` says.
    AutoPlaneOption plane;
    /// Where it grows from: a point of the plane and its normal there. Only points in this slab count.
    PointsFromSlicePlaneOption slice;
};
/// For a plane without rim, of points at most `distance` from it.
NORVANE_API ExtendPerpendicularPlaneOption defaultExtendPerpendicularPlaneOption(Point3d point,
                                                                                 Vector3d normal,
                                                                                 double distance);

using ExtendPerpendicularPlaneResult = Plane;

/// Finds the plane around a point that was picked in a section, for instance a wall in a floor plan. The pick
/// may lie as far beside it as the points of the plane. It has no points when the surface there has another
/// normal, or is smaller than the option asks for. Failed when there is no point in the slab and for a pick
/// farther outside of the data, InvalidInput for data of fewer than 20 points or a normal without direction;
/// `result` then stays as it was.
NORVANE_API ErrorCode ExtendPerpendicularPlane(PCDataHandle& handle,
                                               const ExtendPerpendicularPlaneOption& option,
                                               ExtendPerpendicularPlaneResult& result,
                                               IProgressCallback* callback);

/// Finds the windows and doors in a wall that was picked that way. Answers what `ExtendPerpendicularPlane`
/// does when that fails, and else what `ExtractFacade` does.
NORVANE_API ErrorCode ExtendPerpendicularPlaneWithFacade(PCDataHandle& handle,
                                                         const ExtendPerpendicularPlaneOption& option,
                                                         HoleInfoResult& result, IProgressCallback* callback);

}  // namespace Norvane::Ko
