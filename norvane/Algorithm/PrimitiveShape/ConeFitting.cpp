/*
 * Fits a cone by way of a plane problem: with height along the axis plotted against distance from
 * it, the points of a cone lie on a straight line, so the search is for the axis alone.
 * InitialEstimate tries several directions on the points drawn for it and keeps apex and axis of
 * the nearest fit as the start. FaithfulFitting refines that start on all points, stores the cone
 * and lets EstimateRange derive length and end radii from it.
 */
#include "norvane/Algorithm/PrimitiveShape/ConeFitting.h"

#include <algorithm>
#include <limits>
#include <numbers>
#include <optional>
#include <tuple>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/AxisFit.h"
#include "norvane/Algorithm/PrimitiveShape/ConePrimitive.h"
#include "norvane/core/fitting/CircleFit2d.h"
#include "norvane/core/fitting/LeastSquares.h"
#include "norvane/core/fitting/LineFit2d.h"
#include "norvane/core/numeric/Directions.h"

using namespace Norvane::Ko::detail;

namespace {

/// The square root of the machine epsilon.
constexpr double tolerance = 1.4901161193880158e-08;
/// Narrower cones are cylinders, wider ones planes.
constexpr double smallestHalfAngle = 1e-6;
constexpr double largestHalfAngle = 85.0 * std::numbers::pi / 180.0;

/// Distances of points from an axis against their heights along it: on a cone, a line through the apex.
class ConeProfile {
public:
    /// False when there is no such line.
    bool fit(std::span<const RyGePoint3d> points, const PlaneFrame& across)
    {
        profile_.resize(points.size());
        for (std::size_t i = 0; i < points.size(); ++i)
            profile_[i] = {across.height(points[i]), across.project(points[i]).asVector().length()};
        return FitLine2d(profile_, middle_, direction_);
    }

    /// Signed distance of point `i` from the cone.
    double distance(std::size_t i) const
    {
        // The cross product has opposite signs on the two sides of the line. The minimiser gets
        // this sign because an absolute value would have a kink at zero.
        const RyGeVector2d d = profile_[i] - middle_;
        return d.x * direction_.y - d.y * direction_.x;
    }
    double halfAngle() const { return std::atan2(std::abs(direction_.y), std::abs(direction_.x)); }
    // Follows the line down to distance zero: through (4, 2) with a slope of 1/2 it gets there at
    // 4 - 2 * 2 = 0. A level line has no such point, so the half angle has to be checked first.
    double apexHeight() const { return middle_.x - middle_.y * direction_.x / direction_.y; }

private:
    std::vector<RyGePoint2d> profile_;
    RyGePoint2d middle_;
    RyGeVector2d direction_;
};

}  // namespace

bool ConeFitting::InitialEstimate()
{
    const std::vector<RyGePoint3d> drawn = PointsForEstimate(points());
    const auto spread = SpreadOfCurvedSurface(drawn);
    if (!spread) return false;
    ConeFitting trial;
    trial.SetData(drawn.data(), nullptr, drawn.size());
    const auto fitFrom = [&](const RyGeVector3d& axis) -> std::optional<ConePrimitive> {
        // The axis runs about through the middle of the section across it.
        const PlaneFrame across(spread->centre, axis);
        RyGePoint2d middle;
        double radius = 0.0;
        if (!FitCircle2d(across.project(drawn), middle, radius)) return std::nullopt;
        trial.initialApex_ = across.lift(middle);
        trial.initialAxis_ = axis;
        if (!trial.FaithfulFitting()) return std::nullopt;
        return ConePrimitive(trial.cone_);
    };
    const auto nearest = NearestFit(drawn, SpreadDirections(drawn, spread->centre), fitFrom);
    // Init takes over just apex and axis, and turns down half angles beyond 85 degrees, which
    // FaithfulFitting lets pass.
    return nearest && Init(nearest->shape);
}

bool ConeFitting::Init(const PrimitiveShapesNS::Cone& cone)
{
    if (cone.halfAngle > largestHalfAngle) return false;
    initialApex_ = cone.apex;
    initialAxis_ = cone.axis;
    return true;
}

bool ConeFitting::FaithfulFitting()
{
    const auto spread = SpreadOfCurvedSurface(points());
    if (!spread) return false;
    const AxisFitFrame frame(points(), *spread, initialApex_, initialAxis_);
    ConeProfile profile;
    const auto distances = [&](std::span<const double> x, std::span<double> residuals) {
        if (!profile.fit(frame.points(), FrameAcross(x))) return false;
        for (std::size_t i = 0; i < residuals.size(); ++i)
            residuals[i] = profile.distance(i);
        return true;
    };
    AxisFitFrame::Line line = AxisFitFrame::startLine;
    if (!MinimiseSquares(distances, points().size(), tolerance, line)) return false;
    const double halfAngle = profile.halfAngle();
    // Written this way round, the test refuses NaN too. It comes before apexHeight, which divides
    // by the rise of the line.
    if (!(halfAngle >= smallestHalfAngle)) return false;

    const PlaneFrame across = FrameAcross(line);
    const RyGePoint3d apex = frame.toWorld(across.origin + profile.apexHeight() * across.w);
    RyGeVector3d axis = frame.directionToWorld(across.w);
    // Turns the axis towards the apex, so that the points have negative heights; the signed
    // distance of ConePrimitive counts on that.
    if (axis.dotProduct(spread->centre - apex) > 0.0) axis = -axis;
    const auto [azimuth, polarAngle] = AnglesOfDirection(axis);
    cone_ = {azimuth, polarAngle, apex, axis, halfAngle, 1.0, 0.0, std::tan(halfAngle)};
    // The fit stands even when this returns false; length and radii then keep the values set just
    // above.
    EstimateRange();
    return true;
}

bool ConeFitting::EstimateRange()
{
    constexpr double smallestCosine = 1e-6;
    if (points().size() < 2 || cone_.cosHalfAngle < smallestCosine) return false;
    double lowest = std::numeric_limits<double>::infinity(), highest = -lowest;
    for (const RyGePoint3d& p : points()) {
        lowest = std::min(lowest, Height(p));
        highest = std::max(highest, Height(p));
    }
    // Heights of -5 and -2 give a length of 3 and, where the tangent of the half angle is 0.5,
    // radii of 2.5 and 1, the smaller one on top.
    cone_.length = std::abs(std::abs(highest) - std::abs(lowest));
    std::tie(cone_.topRadius, cone_.bottomRadius) =
        std::minmax({RadiusAtLength(highest), RadiusAtLength(lowest)});
    return true;
}

void ConeFitting::Normal(const RyGePoint3d& p, RyGeVector3d* n) const
{
    const RyGeVector3d v = p - cone_.apex;
    // For a unit axis this double product is v without its part along the axis, so it points from
    // the axis to p.
    const RyGeVector3d outward = cone_.axis.crossProduct(v.crossProduct(cone_.axis)).normalized();
    *n = cone_.cosHalfAngle * outward + cone_.axialNormalPart;
}
