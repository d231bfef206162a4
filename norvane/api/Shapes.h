#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Export.h"
#include "norvane/api/Planes.h"
#include "norvane/api/PointData.h"
#include "norvane/api/Progress.h"
#include "norvane/api/Records.h"

/// How a surface grows over a scan.
struct QSPropagateOptions {
    /// Largest distance of a point from the surface.
    float distanceTolerance = 0.01F;
    /// Smallest cosine between the normal of a point and that of the surface.
    float normalThreshold = 0.95F;
    /// Fewest points of a surface.
    std::size_t minSupport = 100;
    /// Find how much of the surface the points cover.
    bool computeExtent = false;
};

namespace Norvane::Ko {

// One surface fitted to all points of the data. Every operation answers `Success` and fills the result, or
// leaves the result as it was and answers
//   Cancelled  when the callback asked to stop,
//   Failed     when the points determine no such surface: too few, all in one plane, or not all numbers.
// The callback may be null.
//
// Every point counts: one stray in a hundred, some radii away, can spoil the result. `PropagateCylinder` and
// its likes, below, leave strays out.
//
// Lengths are in the unit of the points, angles in radians. The angles of an axis are its azimuth a about +Z
// from +X and its polar angle p from +Z. The part of a turn that the points cover runs about the axis from
// (-sin a, cos a, 0) towards (cos p cos a, cos p sin a, -sin p).

/// How the fit of a cylinder finds its first axis.
enum class CynFitInitType : int {
    /// From the first two points and their normals.
    TwoNormals = 0,
    /// The direction that all normals avoid most.
    NormalCovariance = 1,
    /// The direction perpendicular to most normals for up to 1,000 points, `NormalCovariance` for more.
    GaussMap = 2,
};

struct CylinderOption {
    /// Find which part of the turn the points cover. Otherwise the result says 0 to 2 pi.
    bool computeExtent = false;
    /// Any value without a name starts from +Z, for cylinders that are about upright.
    CynFitInitType initialMethod = CynFitInitType::GaussMap;
};
NORVANE_API CylinderOption defaultCylinderOption();

struct Cylinder {
    double radius = 0.0;
    double azimuth = 0.0;
    double polarAngle = 0.0;
    /// Extent of the points along the axis.
    double length = 0.0;
    /// The middle of that extent, on the axis.
    Point3d axisPoint;
    /// The covered part of the turn, to a degree.
    double startAngle = 0.0;
    double endAngle = 0.0;
    Vector3d axis;
    /// The points that the cylinder was fitted to.
    std::vector<Point3d> points;
};

NORVANE_API ErrorCode ExtractCylinder(PCDataHandle& data, const CylinderOption& option, Cylinder& result,
                                      IProgressCallback* callback);

/// How a circle is found among the points of a section.
enum class CircleFittingType : int {
    /// By votes over circles of all sizes and places, in steps of 0.01: bears the most stray points. For data
    /// in metres; slow for anything wider than a few metres, and `Failed` where, seen along the axis, a point
    /// lies more than some 6 from the middle of all.
    Hough = 0,
    /// By votes of circles through three random points, in the same steps.
    RansacVote = 1,
    /// The least-squares circle of all points.
    Algebraic = 2,
    /// The least-squares circle of the points near the best one through three random points. Bears that a
    /// fifth of the points are strays.
    Robust = 3,
};

/// Kept for hosts that set it; no operation reads it.
enum class MetricType : int {};

struct CylindersExtractOption {
    /// The result has room for one cylinder: any other number answers `Failed`.
    int numOfInstance = 1;
    /// Not read.
    bool optimize = false;
    CircleFittingType circleFittingType = CircleFittingType::Algebraic;
    /// Not read.
    MetricType metricType{1};
    double outlierDistRatio = 0.025;
    /// Find which part of the turn the points cover. Otherwise the result says 0 to 2 pi.
    bool computeExtent = false;
};
NORVANE_API CylindersExtractOption defaultCylinderExtractOption();

/// Finds the direction of the axis first, then a circle among the points seen along it. The points of the
/// result stay empty. `Failed` also when the callback asked to stop while the data was still being prepared.
NORVANE_API ErrorCode ExtractCylinder_Multiple(PCDataHandle& data, const CylindersExtractOption& option,
                                               Cylinder& result, IProgressCallback* callback);

struct AutoCylinderOption {
    /// Not read, as the angle.
    double distanceFactor = 2.0;
    double angleTolerance = 10.0;
    /// Leave out cylinders of fewer points than `minSizePercent` of all, or `minPoints` if that is less.
    bool filterSmall = true;
    double minSizePercent = 0.1;
    /// Fewest points, close together, from which a cylinder is grown.
    int minVoxelPoints = 10;
    /// Not read.
    bool cylinderFlag = false;
    /// A growing cylinder is fitted anew after this many more points.
    int cylinderCount = 100;
    /// Largest and smallest radius.
    double cylinderValue1 = 2.0;
    double cylinderValue2 = 0.0001;
    /// Not read.
    double cylinderValue3 = 0.1;
    /// Smallest part of a half turn that the points must cover.
    double cylinderValue4 = 0.5;
    /// Largest share of a cylinder's points that may lie farther than one point spacing from it.
    double cylinderValue5 = 0.1;
    double minPoints = 100.0;
};
NORVANE_API AutoCylinderOption defaultAutoCylinderOption();

struct CylinderResult {
    std::vector<Cylinder> cylinders;
};

/// Finds all cylinders of a scan and appends them to the result, in the order in which they are found;
/// Success also when there is none. A cylinder shows when it is at least six times as wide as the points
/// there are apart, four times as high, and twice as wide as the lines of a vehicle scanner are apart.
/// InvalidInput for fewer than 10 points and for data on disk, Cancelled when the callback asked to stop, but
/// InvalidInput while the data was still being prepared; nothing is appended then.
NORVANE_API ErrorCode DetectCylinders(PCDataHandle& data, const AutoCylinderOption& option,
                                      CylinderResult& result, IProgressCallback* callback);

/// Answers centre, normal and the points of the rim, which needs at least 10 points. Of the option it reads
/// `boundaryMethod`. `Failed` only when the points lie on a line.
NORVANE_API ErrorCode ExtractPlane(PCDataHandle& data, const PlaneOption& option, Plane& result,
                                   IProgressCallback* callback);

/// For `ExtractCone`; nothing to choose.
struct ConeOption {};
NORVANE_API ConeOption defaultConeOption();

struct Cone {
    /// Azimuth and polar angle of the axis.
    double alpha = 0.0;
    double beta = 0.0;
    Point3d apex;
    /// From the points towards the apex.
    Vector3d axis;
    /// Between the axis and the lines of the surface.
    double halfAngle = 0.0;
    /// Extent of the points along the axis, and the radii at its two ends.
    double length = 0.0;
    double topRadius = 0.0;
    double bottomRadius = 0.0;
};

NORVANE_API ErrorCode ExtractCone(PCDataHandle& data, const ConeOption& option, Cone& result,
                                  IProgressCallback* callback);

/// For `ExtractSphere`; nothing to choose.
struct SphereOption {};
NORVANE_API SphereOption defaultSphereOption();

struct Sphere {
    double radius = 0.0;
    Point3d centre;
};

NORVANE_API ErrorCode ExtractSphere(PCDataHandle& data, const SphereOption& option, Sphere& result,
                                    IProgressCallback* callback);

/// For `ExtractTorus`; nothing to choose.
struct TorusOption {};
NORVANE_API TorusOption defaultTorusOption();

struct Torus {
    /// Distance of the tube's centre line from the axis, and radius of the tube.
    double majorRadius = 0.0;
    double minorRadius = 0.0;
    Point3d centre;
    Vector3d axis;
    /// Azimuth and polar angle of the axis.
    double alpha = 0.0;
    double beta = 0.0;
    /// The covered part of the turn.
    double startAngle = 0.0;
    double endAngle = 0.0;
};

/// The tube must not reach the axis.
NORVANE_API ErrorCode ExtractTorus(PCDataHandle& data, const TorusOption& option, Torus& result,
                                   IProgressCallback* callback);

/// For operations that grow a surface from a point of the scan. Each says which fields it reads.
struct QuadricOption {
    /// Largest distance of a point from the surface, as a multiple of the mean point spacing. Scans whose
    /// noise is about as large as that get at least 3 standard deviations of it. Curved surfaces picked with
    /// `Propagate...` take only what lies within the noise around the pick, if that is less.
    float distanceFactor = 1.0F;
    /// Smallest cosine between the normal of a point and that of the surface.
    float normalThreshold = 0.9F;
    /// Fewest points of a surface.
    int minSupport = 50;
    /// Find how much of the surface the points cover.
    bool computeExtent = false;
    /// Not read.
    double scale = 10.0;
};

/// Kept for hosts that set it; no operation reads it.
struct PrimitiveExtractOptions {
    float distanceTolerance = 0.01F;
    float normalThreshold = 0.95F;
    std::size_t minSupport = 100;
    double scale = 5.0;
};

// Each of these grows one surface from the point of the scan nearest to `seed` over all neighbours that lie
// on it, and fits it to them. It answers `Success` and fills the result, or `Failed` with the result as it
// was: when there is no such surface, when it stays smaller than `minSupport`, and when the callback asked to
// stop. A pick near the edge of a surface needs a small `minSupport`: the search starts from as many points
// around it.
//
// `Failed` also where another kind of surface clearly fits better, so that a host can ask for each kind to
// learn what is there. Two kinds may answer where both are about right: a cylinder as well as the cone of a
// mast that narrows by up to 5 degrees, and as well as the torus of a bend. A patch of a wide tunnel also
// counts as a plane, and the side of a tank with a round head at times as a sphere. Where a scanner draws
// flat walls and ceilings as bulging, as depth cameras do, these also answer as wide cylinders and spheres.
//
// A dome ends at its tank, and an elbow at its pipes, although nothing marks the place. To tell them apart
// from these, the scan needs some 100 points on them, and noise of less than a tenth of a pipe's radius:
// average a noisier one in cells first. A hand-held scanner's view of a hopper from one side may also fit a
// flatter cone about another axis.

/// Leaves the points of the result empty. Up to 400 points must lie around at least 30 degrees of a cylinder.
NORVANE_API ErrorCode PropagateCylinder(PCDataHandle& data, Point3d seed, const QuadricOption& option,
                                        Cylinder& result, IProgressCallback* callback);
NORVANE_API ErrorCode PropagateCone(PCDataHandle& data, Point3d seed, const QuadricOption& option,
                                    Cone& result, IProgressCallback* callback);
NORVANE_API ErrorCode PropagateSphere(PCDataHandle& data, Point3d seed, const QuadricOption& option,
                                      Sphere& result, IProgressCallback* callback);
NORVANE_API ErrorCode PropagateTorus(PCDataHandle& data, Point3d seed, const QuadricOption& option,
                                     Torus& result, IProgressCallback* callback);
/// Leaves the points of the result empty. With `computeExtent` it has a rim. Of `planeOption` only the
/// boundary method counts, where ConcaveHull and ConvexHull stand for each other.
NORVANE_API ErrorCode PropagatePlane(PCDataHandle& data, Point3d seed, const QuadricOption& option,
                                     const PlaneOption& planeOption, Plane& result,
                                     IProgressCallback* callback);

/// How a surface bends.
enum class PrimitiveSurfaceType : int {
    Unknown = 0,
    Flat = 1,
    /// To the same side in all directions, like a sphere.
    Dome = 2,
    /// In one direction only, like a cylinder.
    Cylindrical = 3,
    /// To one side in one direction and to the other side across it.
    Saddle = 4,
};

/// Tells how the surface bends around the point of the scan nearest to `point`, within 10 times `radius`.
/// Best is a fortieth of the width of the thing picked, or more where fewer than some dozens of points would
/// count: what bends by less than noise counts as flat. So do radii of more than 6 units that are also more
/// than 6 times as large as the neighbourhood. Unknown when no other point is that near, and for data on
/// disk. Failed, with `type` unchanged, for data of fewer than two points.
///
/// The option, `user` and the callback have no effect.
NORVANE_API ErrorCode QuadricShapeExtract(PCDataHandle& data, const Point3d& point, double radius,
                                          QuadricOption option, PrimitiveSurfaceType& type, void* user,
                                          IProgressCallback* callback);

}  // namespace Norvane::Ko
