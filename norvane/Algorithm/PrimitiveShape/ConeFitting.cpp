#include "norvane/Algorithm/PrimitiveShape/ConeFitting.h"

#include <algorithm>
#include <array>
#include <limits>
#include <numbers>
#include <optional>
#include <tuple>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/AxisFit.h"
#include "norvane/core/fitting/LeastSquares.h"
#include "norvane/core/fitting/LineFit2d.h"
#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/numeric/Directions.h"
#include "norvane/core/numeric/MatrixRoutines.h"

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
        const RyGeVector2d d = profile_[i] - middle_;
        return d.x * direction_.y - d.y * direction_.x;
    }
    double squaredDistances() const
    {
        double sum = 0.0;
        for (std::size_t i = 0; i < profile_.size(); ++i)
            sum += distance(i) * distance(i);
        return sum;
    }
    double halfAngle() const { return std::atan2(std::abs(direction_.y), std::abs(direction_.x)); }
    double apexHeight() const { return middle_.x - middle_.y * direction_.x / direction_.y; }

private:
    std::vector<RyGePoint2d> profile_;
    RyGePoint2d middle_;
    RyGeVector2d direction_;
};

/// Where the planes meet that touch a surface in its points, and the directions in which its normals spread.
struct TangentPlanes {
    RyGePoint3d meetingPoint;
    std::array<RyGeVector3d, 3> spreadDirections;
};

/// None for the tangent planes of a cylinder, whose normals don't spread along its axis.
std::optional<TangentPlanes> MeetTangentPlanes(std::span<const RyGePoint3d> points,
                                               std::span<const RyGeVector3d> normals,
                                               const RyGePoint3d& centre)
{
    constexpr double smallestSpread = smallestHalfAngle * smallestHalfAngle;
    Scatter scatter;
    RyGeVector3d sum;
    for (std::size_t i = 0; i < points.size(); ++i) {
        scatter.add(normals[i]);
        sum += normals[i].dotProduct(points[i] - centre) * normals[i];
    }
    double eigenvalues[3], vectors[9];
    SymmetricEigenDecompose(scatter.matrix().data(), 3, eigenvalues, vectors, 1e-12);
    TangentPlanes planes{centre, {}};
    for (int k = 0; k < 3; ++k) {
        if (!(eigenvalues[k] > smallestSpread * static_cast<double>(points.size()))) return std::nullopt;
        const RyGeVector3d v = {vectors[k], vectors[3 + k], vectors[6 + k]};
        planes.spreadDirections[k] = v;
        planes.meetingPoint += v.dotProduct(sum) / eigenvalues[k] * v;
    }
    return planes;
}

/// Seen from the apex of a cone, its points lie on a circle across the axis.
RyGeVector3d AxisSeenFrom(const RyGePoint3d& apex, std::span<const RyGePoint3d> points)
{
    std::vector<RyGePoint3d> circle;
    circle.reserve(points.size());
    for (const RyGePoint3d& p : points)
        circle.push_back(RyGeOrigin3d + (p - apex).normalized());
    PlaneFitRecord plane;
    FitPlane(plane, circle.data(), circle.size());
    return plane.normal;
}

}  // namespace

bool ConeFitting::InitialEstimate()
{
    const auto spread = SpreadOfCurvedSurface(points());
    if (!spread) return false;
    const std::span<const RyGeVector3d> normal = normals();
    const auto planes = MeetTangentPlanes(points(), normal, spread->centre);
    if (!planes) return false;

    // The apex of a slender cone is too uncertain to see the axis from there. But the axis is also one of the
    // directions in which the normals spread, unless the points cover a small part of the turn.
    const auto& [u, v, w] = planes->spreadDirections;
    double smallest = std::numeric_limits<double>::infinity(), halfAngle = 0.0;
    ConeProfile profile;
    for (const RyGeVector3d& axis : {AxisSeenFrom(planes->meetingPoint, points()), u, v, w}) {
        const auto onAxis = PointOnAxis(points(), normal, axis);
        if (!onAxis || !profile.fit(points(), PlaneFrame(*onAxis, axis))) continue;
        const double squares = profile.squaredDistances();
        if (!(squares < smallest)) continue;
        smallest = squares;
        halfAngle = profile.halfAngle();
        initialAxis_ = axis;
        initialApex_ = *onAxis + profile.apexHeight() * axis;
    }
    return halfAngle >= smallestHalfAngle && halfAngle <= largestHalfAngle;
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
    if (!(halfAngle >= smallestHalfAngle)) return false;

    const PlaneFrame across = FrameAcross(line);
    const RyGePoint3d apex = frame.toWorld(across.origin + profile.apexHeight() * across.w);
    RyGeVector3d axis = frame.directionToWorld(across.w);
    if (axis.dotProduct(spread->centre - apex) > 0.0) axis = -axis;
    const auto [azimuth, polarAngle] = AnglesOfDirection(axis);
    cone_ = {azimuth, polarAngle, apex, axis, halfAngle, 1.0, 0.0, std::tan(halfAngle)};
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
    cone_.length = std::abs(std::abs(highest) - std::abs(lowest));
    std::tie(cone_.topRadius, cone_.bottomRadius) =
        std::minmax({RadiusAtLength(highest), RadiusAtLength(lowest)});
    return true;
}

void ConeFitting::Normal(const RyGePoint3d& p, RyGeVector3d* n) const
{
    const RyGeVector3d v = p - cone_.apex;
    const RyGeVector3d outward = cone_.axis.crossProduct(v.crossProduct(cone_.axis)).normalized();
    *n = cone_.cosHalfAngle * outward + cone_.axialNormalPart;
}
