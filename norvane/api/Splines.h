#pragma once

#include <vector>

#include "norvane/Export.h"
#include "norvane/api/Progress.h"
#include "norvane/api/Records.h"

namespace Norvane::Ko {

class Progress;

/// Kept for hosts that set it; no operation reads it.
enum class BspFittingType : int {};

struct SplineOption {
    /// Not read: the number follows from the points.
    int controlPointCount = 10;
    /// How many nearest neighbours of a point tell the width of the band that the points form: more for noisy
    /// points. 0 takes the default.
    int gridCoefficient = 5;
    /// Not read, as the other values of this name.
    bool reservedFlag1 = false;
    /// Look for the fewest control points that do. Takes some 25 times as long.
    bool searchControlPointCount = false;
    bool reservedFlag2 = true;
    BspFittingType fittingType{1};
    /// Most steps in which the curve is moved towards the points.
    int maxIterations = 100;
    /// Not read: the tolerances follow from the point spacing.
    double errorTolerance = 1e-6;
    double changeTolerance = 1e-7;
    /// How much a bend of the curve counts against its distance from the points: on a long curve as much as
    /// on a short one.
    double fairingWeight = 1e-6;
    bool reservedFlag3 = true;
};
NORVANE_API SplineOption defaultSplineOption();

/// A cubic B-spline in the plane z = 0. A periodic one closes smoothly and repeats its first three control
/// points at the end. Operations append to the lists.
struct BSpline {
    /// Stays empty.
    std::vector<Point3d> reservedPoints;
    std::vector<Point3d> controlPoints;
    /// Four more than control points.
    std::vector<double> knots;
    /// 1 for each different control point.
    std::vector<double> weights;
    bool periodic = false;
};

/// Fits one curve to points scattered along it, which may come in any order and form a band. It may cross
/// itself, and then goes straight on; stretches side by side must lie farther apart than the band is wide.
/// Every point counts: a single stray one beside the curve can spoil it, which `FitSplines` leaves out.
/// Failed when they are too few to tell the curve, up to about 40, or don't form a single one, as where
/// strokes branch, InvalidInput when one is not finite or beyond 1e50, Cancelled when the callback asked to
/// stop; the result then stays as it was.
NORVANE_API ErrorCode ExtractSpline(const std::vector<Point2d>& points, const SplineOption& option,
                                    BSpline& result, IProgressCallback* callback);
/// The same for points near a plane, of which it tells the unit normal. The curve has the coordinates x and y
/// that the points get when they are turned back by the normal's azimuth about Z, and then by its polar angle
/// about Y; those in a level plane keep theirs.
NORVANE_API ErrorCode ExtractSpline(const std::vector<Point3d>& points, const SplineOption& option,
                                    BSpline& result, Vector3d& planeNormal, IProgressCallback* callback);

/// What `ExtractSpline` does for points of a plane, as a part of an operation that has a `Progress` of its
/// own.
NORVANE_API ErrorCode _extractSpline(const std::vector<Point2d>& points, const SplineOption& option,
                                     BSpline& result, Progress& progress);

/// Appends one curve for each group of points that lies apart from the others, if it has enough points. It is
/// made for drawn strokes: walls among furniture in a section are for `ProfileReconstruct`.
/// Groups closer to each other than about 20 times the distance of their points may become one. Clumps, as
/// where a pen rested, don't split a group. Failed for fewer than two different points, and when no curve
/// fits any of the groups of 10 points and more; InvalidInput as above. Curves that were found before the
/// callback asked to stop remain.
NORVANE_API ErrorCode FitSplines(const std::vector<Point2d>& points, const SplineOption& option,
                                 std::vector<BSpline>& results, IProgressCallback* callback);

}  // namespace Norvane::Ko
