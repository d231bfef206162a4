/*
 * Fits a cylinder by searching for its axis: once a direction is fixed, the points seen along it
 * form a circle, so centre and radius follow from a circle fit. The estimates write `initial`, the
 * refinements start there and store their answer through setCylinder, and EstimateRange then adds
 * the covered arc. FaithfulFitting and Refine read only the axis of `initial`, while
 * FaithfulFitting_SmallSet also needs its axis point and radius. A failed refinement leaves
 * `cylinder` as it was.
 */
#include "norvane/Algorithm/PrimitiveShape/CylinderFitting.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/AxisFit.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/GaussMapping.h"
#include "norvane/core/fitting/ArcRange.h"
#include "norvane/core/fitting/CircleFit2d.h"
#include "norvane/core/fitting/LeastSquares.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/numeric/Directions.h"
#include "norvane/core/numeric/MatrixRoutines.h"

using namespace Norvane::Ko;
using namespace Norvane::Ko::detail;

namespace {

/// Estimates with a larger radius are planes.
constexpr double largestRadius = 1e6;
/// A hundredth of the square root of the machine epsilon.
constexpr double tolerance = 0.01 * 1.4901161193880158e-08;

/// Sets point and radius to where the normal lines of the points meet, seen along the axis. False when no two
/// of them cross.
bool SetFromNormalLines(std::span<const RyGePoint3d> points, std::span<const RyGeVector3d> normals,
                        const RyGeVector3d& axis, PrimitiveShapesNS::Cylinder& cylinder)
{
    // The work grows with the square of the count: 1000 points already make 499,500 pairs.
    constexpr std::size_t mostPaired = 1000;
    // Normals that are closer to parallel meet nowhere reliable.
    constexpr double smallestSine = 0.05F;
    const std::size_t count = std::min(points.size(), mostPaired);
    RyGeVector3d centres;
    double radii = 0.0, pairs = 0.0;
    for (std::size_t i = 0; i < count; ++i) {
        const RyGeVector3d w = (normals[i] - normals[i].dotProduct(axis) * axis).normalized();
        const RyGeVector3d u = axis.crossProduct(w).normalized();
        for (std::size_t j = i + 1; j < count; ++j) {
            const double k = normals[j].dotProduct(u);
            // For unit normals across the axis, k is the sine of the angle between them. The
            // negated test also skips a k that is not a number.
            if (!(std::abs(k) >= smallestSine)) continue;
            const RyGeVector3d d = points[j] - points[i];
            const double dw = d.dotProduct(w), du = d.dotProduct(u);
            // The distance along w from point i to the crossing. For point i at (5, 0) with w =
            // (1, 0) and point j at (0, 5) with normal (0, 1), dw = -5, du = 5 and k = 1 give t =
            // -5: the lines cross at (0, 0), and both distances added to radii are 5.
            const double t = dw - du * normals[j].dotProduct(w) / k;
            centres += (points[i] - points[0]) + t * w;
            radii += std::sqrt(du * du + (t - dw) * (t - dw)) + std::abs(t);
            pairs += 1.0;
        }
    }
    // Every pair added two distances, hence the 2. Without any pair this is 0 / 0, which is not a
    // number, and the negated comparison below answers false before `cylinder` is touched.
    const double radius = radii / (2.0 * pairs);
    if (!(radius <= largestRadius)) return false;
    cylinder.axis = axis;
    cylinder.axisPoint = points[0] + (1.0 / pairs) * centres;
    cylinder.radius = radius;
    return true;
}

/// Turns the axis until the points, seen along it, lie best on a circle. Leaves the length open.
std::optional<CylinderPrimitive> TurnAxis(std::span<const RyGePoint3d> points, const PointSpread& spread,
                                          const RyGeVector3d& start, CylinderResidual residual)
{
    const AxisFitFrame frame(points, spread, spread.centre, start);
    std::vector<RyGePoint2d> section(points.size());
    RyGePoint2d centre;
    double radius = 0.0;
    // The solver varies only the two angles. Each call solves centre and radius anew for the
    // direction at hand, and the values left by the last call are combined with the final angles
    // below.
    const auto distancesFromCircle = [&](std::span<const double> x, std::span<double> residuals) {
        const PlaneFrame across({}, DirectionAngles{x[0], x[1]});
        for (std::size_t i = 0; i < section.size(); ++i)
            section[i] = across.project(frame.points()[i]);
        if (!FitCircle2d(section, centre, radius)) return false;
        // Divided by 2r, the difference of squares is close to the plain distance from the circle:
        // for r = 10 and a point 10.1 from the centre, 2.01 / 20 = 0.1005. Undivided, the same
        // miss weighs more the larger the radius.
        const double scale = residual == CylinderResidual::Distance ? 0.5 / radius : 1.0;
        for (std::size_t i = 0; i < section.size(); ++i)
            residuals[i] = scale * ((section[i] - centre).lengthSquared() - radius * radius);
        return true;
    };
    double x[2] = {AxisFitFrame::startLine[0], AxisFitFrame::startLine[1]};
    if (!MinimiseSquares(distancesFromCircle, section.size(), tolerance, x)) return std::nullopt;
    const PlaneFrame across({}, DirectionAngles{x[0], x[1]});
    PrimitiveShapesNS::Cylinder cylinder;
    cylinder.axisPoint = frame.toWorld(across.lift(centre));
    cylinder.axis = frame.directionToWorld(across.w);
    cylinder.radius = radius * frame.size();
    return CylinderPrimitive(cylinder);
}

/// The cylinder nearest to the points that a fit finds from one of the axes.
std::optional<CylinderPrimitive> NearestCylinder(std::span<const RyGePoint3d> points,
                                                 const PointSpread& spread,
                                                 std::span<const RyGeVector3d> axes)
{
    std::vector<RyGeVector3d> starts(axes.begin(), axes.end());
    // The rough fit with undivided residuals adds a start and doesn't replace the given one, so
    // four axes lead to at most eight starts.
    for (const RyGeVector3d& axis : axes) {
        if (const auto rough = TurnAxis(points, spread, axis, CylinderResidual::Square))
            starts.push_back(rough->shape.axis);
    }
    return NearestFit(points, starts, [&](const RyGeVector3d& axis) {
        return TurnAxis(points, spread, axis, CylinderResidual::Distance);
    });
}

}  // namespace

bool CylinderFitting::Estimate(CynFitInitType method)
{
    constexpr std::size_t mostPointsForGaussMap = 1000;
    switch (method) {
        case CynFitInitType::TwoNormals:
            return TwoNormalsInit();
        case CynFitInitType::NormalCovariance:
            return NormalCovarianceInit();
        case CynFitInitType::GaussMap:
            // The Gauss map leaves point and radius of `initial` alone, whereas the covariance
            // sets them too.
            return points().size() <= mostPointsForGaussMap ? GaussMappingInit() : NormalCovarianceInit();
    }
    return true;
}

bool CylinderFitting::TwoNormalsInit()
{
    constexpr double cosOfOneDegree = 0.9998477;
    constexpr double shortestCross = 1e-6;
    if (points().size() < 2) return false;
    const RyGePoint3d& p = points()[0];
    const RyGeVector3d np = normals()[0], nq = normals()[1];
    const RyGeVector3d axis = np.crossProduct(nq).normalized();
    if (std::abs(np.dotProduct(nq)) > cosOfOneDegree || axis.length() < shortestCross) return false;

    // Seen along the axis, the normal lines of both points meet in the centre.
    const RyGeVector3d w = np.crossProduct(axis).normalized(), d = points()[1] - p;
    // Steps along np to the crossing with the second normal's line. The sign of t depends on
    // whether the normals point in or out, so the radius is its absolute value.
    const double t = d.dotProduct(np) - np.dotProduct(nq) * d.dotProduct(w) / w.dotProduct(nq);
    if (!(std::abs(t) <= largestRadius)) return false;
    initial.axis = axis;
    initial.axisPoint = p + t * np;
    initial.radius = std::abs(t);
    return true;
}

bool CylinderFitting::NormalCovarianceInit()
{
    if (points().size() < 4) return false;
    // The normals of a cylinder stand square to its axis, so they lie in a plane whose normal is
    // the axis.
    Scatter scatter;
    for (const RyGeVector3d& n : normals())
        scatter.add(n);
    RyGeVector3d axis;
    double spread = 0.0;
    PlaneNormalFromCovariance(scatter.matrix().data(), axis, spread);
    return SetFromNormalLines(points(), normals(), axis.normalized(), initial);
}

bool CylinderFitting::GaussMappingInit()
{
    const auto spread = SpreadOfCurvedSurface(points());
    if (!spread) return false;
    // The directions square to one normal form a great circle on the unit sphere. The circles of a
    // cylinder's normals all pass through its axis, which is why the peak is taken for it.
    GaussMapping mapping;
    Progress& progress = DummyProgress::instance();
    mapping.MapNormals(normals(), progress);
    mapping.AccumulateGreatCircles(progress);
    const auto peak = mapping.FindPeak();
    initial.axis = DirectionOfAngles({peak->azimuth, peak->polarAngle});

    // The normals of few or noisy points may have their peak anywhere.
    std::vector<RyGeVector3d> axes = SpreadDirections(points(), spread->centre);
    axes.push_back(initial.axis);
    // If no fit succeeds, the peak stays as the estimate and the answer is still true.
    if (const auto nearest = NearestCylinder(points(), *spread, axes)) initial.axis = nearest->shape.axis;
    return true;
}

bool CylinderFitting::FaithfulFitting()
{
    // The search runs on the drawn points and hands on nothing but the axis; Refine then fits all
    // points from there.
    const std::vector<RyGePoint3d> drawn = PointsForEstimate(points());
    const auto spread = SpreadOfCurvedSurface(drawn);
    if (!spread) return false;
    const auto nearest = NearestCylinder(drawn, *spread, {&initial.axis, 1});
    if (!nearest) return false;
    initial.axis = nearest->shape.axis;
    return Refine();
}

bool CylinderFitting::Refine()
{
    const auto spread = SpreadOfCurvedSurface(points());
    if (!spread) return false;
    const auto refined = TurnAxis(points(), *spread, initial.axis, CylinderResidual::Distance);
    if (!refined) return false;
    setCylinder(refined->shape.axisPoint, refined->shape.axis, refined->shape.radius);
    return true;
}

bool CylinderFitting::FaithfulFitting_SmallSet()
{
    constexpr std::size_t fewestPoints = 6;
    const auto spread = SpreadOfCurvedSurface(points());
    if (!spread || points().size() < fewestPoints) return false;
    // The Gauss map estimates the axis only.
    if (!(initial.radius > 0.0) && !SetFromNormalLines(points(), normals(), initial.axis, initial))
        return false;
    // Must follow the check above, which may have just set axis point and radius. The radius is
    // held fixed and only converted to the units of the frame.
    const AxisFitFrame frame(points(), *spread, initial.axisPoint, initial.axis);
    const double radius = initial.radius / frame.size();
    const auto squaredDistances = [&](std::span<const double> x, std::span<double> residuals) {
        const PlaneFrame across = FrameAcross(x);
        for (std::size_t i = 0; i < residuals.size(); ++i) {
            const double distance = across.project(frame.points()[i]).asVector().length() - radius;
            // The solver squares these again, so a miss of 0.2 counts 16 times as much as one of
            // 0.1.
            residuals[i] = distance * distance;
        }
        return true;
    };
    AxisFitFrame::Line line = AxisFitFrame::startLine;
    if (!MinimiseSquares(squaredDistances, points().size(), tolerance, line)) return false;
    const PlaneFrame across = FrameAcross(line);
    setCylinder(frame.toWorld(across.origin), frame.directionToWorld(across.w), initial.radius);
    return true;
}

bool CylinderFitting::EstimateRange()
{
    const auto arc = EstimateCylinderArcRange(points(), {cylinder.azimuth, cylinder.polarAngle});
    if (!arc) return false;
    cylinder.startAngle = arc->start;
    cylinder.endAngle = arc->end;
    return true;
}

void CylinderFitting::setCylinder(const RyGePoint3d& onAxis, const RyGeVector3d& axis, double radius)
{
    double lowest = std::numeric_limits<double>::infinity(), highest = -lowest;
    for (const RyGePoint3d& p : points()) {
        // Needs a unit axis. Heights from -1 to 5 move the axis point by 2, to the middle, and
        // give the length 6.
        const double height = axis.dotProduct(p - onAxis);
        lowest = std::min(lowest, height);
        highest = std::max(highest, height);
    }
    const auto [azimuth, polarAngle] = AnglesOfDirection(axis);
    // This also drops the covered range of an earlier fit, so EstimateRange has to run after each
    // refinement; it reads the angles stored here.
    cylinder = {};
    cylinder.radius = radius;
    cylinder.axisPoint = onAxis + (lowest + highest) / 2.0 * axis;
    cylinder.axis = axis;
    cylinder.azimuth = azimuth;
    cylinder.polarAngle = polarAngle;
    cylinder.length = highest - lowest;
    fitted = true;
}
