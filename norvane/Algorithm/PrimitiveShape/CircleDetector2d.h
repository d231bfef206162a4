#pragma once

#include <span>

#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Finds one circle among points of the plane. Set the points, then call one of the four detectors: each
/// answers whether it found a circle, and leaves `centre` and `radius` as they were when it didn't.
///
/// `HoughDetect` and `RansacVoteDetect` look for a circle in steps of `quantisationFactor` times
/// `quantisationUnit` and tolerate the most outliers; `AlgebraicFit` fits all points; `RobustFit` leaves out
/// those that lie farther from the circle than noise explains. The random ones draw from `RuntimeRandom`.
class CircleDetector2d {
public:
    std::span<const RyGePoint2d> points;
    int quantisationFactor = 1;
    double quantisationUnit = 0.01;
    /// Stops `HoughDetect`, which can take minutes on many points, when it is cancelled. Null for none.
    const Norvane::Ko::Progress* progress = nullptr;

    RyGePoint2d centre;
    double radius = 0.0;
    bool valid = false;
    /// Radians from the x axis.
    double arcStartAngle = 0.0;
    double arcEndAngle = 0.0;

    /// Sets where all detectors but `AlgebraicFit` look, from where the points lie. They call it themselves
    /// the first time.
    bool PrepareSearchRange();

    bool HoughDetect();
    bool RansacVoteDetect();
    bool AlgebraicFit();
    bool RobustFit();

    /// The arc that the points near the circle cover, if they are spread evenly over it. False for a whole
    /// circle.
    bool EstimateArcExtent();

private:
    struct Circle {
        RyGePoint2d centre;
        double radius;
    };
    struct Range {
        double min = 0.0, max = 0.0;
        bool contains(double value) const { return min <= value && value <= max; }
    };

    double step() const { return quantisationFactor * quantisationUnit; }
    /// The circle through three random points; false after too many that were none or out of range.
    bool drawCircle(Circle& circle) const;
    bool accept(const Circle& circle);

    bool searchRangeReady_ = false;
    Range radii_, centresX_, centresY_;
};

namespace Norvane::Ko::detail {

/// The circle through three points; false when they lie on a line, and when the last two have the same y.
bool CircleFromThreePoints(const double x[3], const double y[3], double& radius, double& centreX,
                           double& centreY);

/// Half the angle of an arc, as a share of pi, whose centroid lies at `ratio` radii from its centre. False
/// for 0, a whole circle, and beyond 1.
bool SolveArcHalfAngle(double ratio, double& fraction);

}  // namespace Norvane::Ko::detail
