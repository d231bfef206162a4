#include "norvane/Algorithm/PrimitiveShape/ConeFitting.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <numbers>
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
    double halfAngle() const { return std::atan2(std::abs(direction_.y), std::abs(direction_.x)); }
    double apexHeight() const { return middle_.x - middle_.y * direction_.x / direction_.y; }

private:
    std::vector<RyGePoint2d> profile_;
    RyGePoint2d middle_;
    RyGeVector2d direction_;
};

}  // namespace

bool ConeFitting::InitialEstimate()
{
    return LucasInit_Average();
}

bool ConeFitting::Init(const PrimitiveShapesNS::Cone& cone)
{
    if (cone.halfAngle > largestHalfAngle) return false;
    initialApex_ = cone.apex;
    initialAxis_ = cone.axis;
    return true;
}

/// All planes that touch a cone meet in its apex. Also answers the directions in which the normals spread.
bool ConeFitting::EsimateCenterPnt(std::array<RyGeVector3d, 3>& spreadDirections)
{
    // The normals of a cylinder don't spread along its axis, where its tangent planes never meet.
    constexpr double smallestSpread = smallestHalfAngle * smallestHalfAngle;
    const auto spread = SpreadOfCurvedSurface(points());
    if (!spread) return false;
    Scatter scatter;
    RyGeVector3d sum;
    for (std::size_t i = 0; i < points().size(); ++i) {
        const RyGeVector3d& normal = normals()[i];
        scatter.add(normal);
        sum += normal.dotProduct(points()[i] - spread->centre) * normal;
    }
    double eigenvalues[3], vectors[9];
    SymmetricEigenDecompose(scatter.matrix().data(), 3, eigenvalues, vectors, 1e-12);
    initialApex_ = spread->centre;
    for (int k = 0; k < 3; ++k) {
        if (!(eigenvalues[k] > smallestSpread * static_cast<double>(points().size()))) return false;
        const RyGeVector3d& v = spreadDirections[k] = {vectors[k], vectors[3 + k], vectors[6 + k]};
        initialApex_ += v.dotProduct(sum) / eigenvalues[k] * v;
    }
    return true;
}

/// Seen from the apex, the points lie on a circle across the axis. The apex of a slender cone is too
/// uncertain for that, but its axis is one of the directions in which the normals spread. The best guess
/// wins.
bool ConeFitting::LucasInit_Average()
{
    std::array<RyGeVector3d, 3> spreadDirections;
    if (!EsimateCenterPnt(spreadDirections)) return false;
    std::vector<RyGePoint3d> seen;
    seen.reserve(points().size());
    for (const RyGePoint3d& p : points())
        seen.push_back(RyGeOrigin3d + (p - initialApex_).normalized());
    PlaneFitRecord circlePlane;
    FitPlane(circlePlane, seen.data(), seen.size());

    double smallest = std::numeric_limits<double>::infinity(), halfAngle = 0.0;
    const RyGePoint3d centre = points()[0];
    for (const RyGeVector3d& axis :
         {circlePlane.normal, spreadDirections[0], spreadDirections[1], spreadDirections[2]})
    {
        const auto onAxis = PointOnAxis(points(), normals(), centre, axis);
        ConeProfile profile;
        if (!onAxis || !profile.fit(points(), PlaneFrame(*onAxis, axis))) continue;
        double squares = 0.0;
        for (std::size_t i = 0; i < points().size(); ++i)
            squares += profile.distance(i) * profile.distance(i);
        if (!(squares < smallest)) continue;
        smallest = squares;
        halfAngle = profile.halfAngle();
        initialAxis_ = axis;
        initialApex_ = *onAxis + profile.apexHeight() * axis;
    }
    return halfAngle >= smallestHalfAngle && halfAngle <= largestHalfAngle;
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
