/*
 * Fits a torus by reducing it to a circle: for a candidate axis each point becomes a pair of
 * distance from the axis and height along it, and a least-squares search moves the axis until
 * these pairs lie best on one circle. The estimate tries several axes with a second fitter on
 * drawn points and leaves the nearest result as the start; the refinement then works on all
 * points. The start is kept in `initialPoint_` and `initialAxis_`, the result in `torus_`. The
 * covered range can be found only after a refinement has set `fitted`.
 */
#include "norvane/Algorithm/PrimitiveShape/TorusFitting.h"

#include <cmath>

#include "norvane/Algorithm/PrimitiveShape/AxisFit.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/core/fitting/ArcRange.h"
#include "norvane/core/fitting/CircleFit2d.h"
#include "norvane/core/fitting/HeightFieldFit.h"
#include "norvane/core/fitting/LeastSquares.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/numeric/Directions.h"
#include "norvane/core/numeric/MatrixRoutines.h"

using namespace Norvane::Ko::detail;

namespace {

/// The directions in which the surface bends less, point by point, then those in which it bends more.
std::vector<RyGeVector3d> PrincipalDirs(const std::vector<RyGePoint3d>& points,
                                        std::span<const RyGeVector3d> normals)
{
    constexpr std::size_t neighbourCount = 100;
    KNNProducer index(&points);
    index.SetK(neighbourCount);
    std::vector<RyGeVector3d> directions(2 * points.size());
    std::vector<std::size_t> nearest;
    std::vector<RyGePoint3d> neighbours;
    for (std::size_t i = 0; i < points.size(); ++i) {
        index.ProduceKNN(i, nearest, false);
        neighbours.clear();
        for (const std::size_t k : nearest)
            neighbours.push_back(points[k]);
        HeightFieldRecord field;
        FitLocalHeightField(field, points[i], neighbours.data(), neighbours.size(), &normals[i]);
        ComputePrincipalCurvatures(field);
        // Without regard to the signs of the curvatures, which turn with the arbitrary side of each normal.
        const bool firstIsSmaller = std::abs(field.k1) < std::abs(field.k2);
        // Point `i` has its two directions at `i` and at `points.size() + i`. Curvatures of -5 and
        // 1 put `dir2` into the first half, since 1 is smaller than 5.
        directions[i] = firstIsSmaller ? field.dir1 : field.dir2;
        directions[points.size() + i] = firstIsSmaller ? field.dir2 : field.dir1;
    }
    return directions;
}

}  // namespace

bool TorusFitting::InitialEstimate()
{
    constexpr std::size_t fewPoints = 200;
    const std::vector<RyGePoint3d> drawn = PointsForEstimate(points());
    const auto spread = SpreadOfCurvedSurface(drawn);
    if (!spread) return false;
    TorusFitting trial;
    trial.SetData(drawn.data(), nullptr, drawn.size());
    std::vector<RyGeVector3d> axes = SpreadDirections(drawn, spread->centre);
    if (drawn.size() <= fewPoints) {
        // Their spread tells little of the axis: try between these directions, too.
        const RyGeVector3d a = axes[0], b = axes[1], c = axes[2];
        for (const RyGeVector3d& diagonal : {a + b, a - b, a + c, a - c, b + c, b - c})
            axes.push_back(diagonal.normalized());
    }
    // Read at once, because each trial below overwrites the start axis. When the mapping fails,
    // the other axes still stand.
    if (trial.GaussMappingInit(PrincipalDirSelection::SmallerCurvature)) axes.push_back(trial.initialAxis_);
    const auto fitFrom = [&](const RyGeVector3d& axis) -> std::optional<TorusPrimitive> {
        // Every trial shares one fitter, so its torus is copied before the next axis replaces it.
        if (!trial.startAlong(axis) || !trial.FaithfulFitting()) return std::nullopt;
        return TorusPrimitive(trial.torus_);
    };
    const auto nearest = NearestFit(drawn, axes, fitFrom);
    return nearest && Init(nearest->shape);
}

bool TorusFitting::GaussMappingInit(PrincipalDirSelection selection)
{
    RyGeVector3d axis;
    double spread = 0.0;
    // Computed only when the count doesn't match, so that a call with the other selection can
    // reuse them.
    if (principalDirs_.size() != 2 * points().size())
        principalDirs_ = PrincipalDirs({points().begin(), points().end()}, normals());
    const bool wantsSmaller = selection == PrincipalDirSelection::SmallerCurvature;
    Scatter scatter;
    for (std::size_t i = 0; i < points().size(); ++i)
        scatter.add(principalDirs_[wantsSmaller ? i : points().size() + i]);
    // Directions that run about the axis are at right angles to it, so they share a plane whose
    // normal is the axis. With radii 3 and 1 the curvature about the axis is at most 1/2, against
    // 1 around the tube; with 1.5 and 1 it reaches 2 on the inner side.
    PlaneNormalFromCovariance(scatter.matrix().data(), axis, spread);
    return startAlong(axis.normalized());
}

bool TorusFitting::startAlong(const RyGeVector3d& axis)
{
    const auto onAxis = PointOnAxis(points(), normals(), axis);
    // Point and axis change only together, so a failed start leaves the former one in place.
    if (!onAxis) return false;
    initialPoint_ = *onAxis;
    initialAxis_ = axis;
    return true;
}

bool TorusFitting::Init(const PrimitiveShapesNS::Torus& torus)
{
    // Only the line of the axis is taken over; the refinement finds both radii anew.
    initialPoint_ = torus.centre;
    initialAxis_ = torus.axis.normalized();
    return true;
}

bool TorusFitting::FaithfulFitting()
{
    // The square root of the machine epsilon.
    constexpr double tolerance = 1.4901161193880158e-08;
    // So many times wider than the points spread, a turn leaves them straight.
    constexpr double largestTurn = 1000.0;
    fitted = false;
    const auto spread = SpreadOfCurvedSurface(points());
    if (!spread) return false;
    const AxisFitFrame frame(points(), *spread, initialPoint_, initialAxis_);
    // Distance from the axis against height along it.
    std::vector<RyGePoint2d> profile(points().size());
    RyGePoint2d centre;
    double radius = 0.0;
    // The best circle is solved for within each step, so the search itself has only the axis to
    // move.
    const auto distancesFromCircle = [&](std::span<const double> x, std::span<double> residuals) {
        const PlaneFrame across = FrameAcross(x);
        for (std::size_t i = 0; i < profile.size(); ++i) {
            const RyGePoint3d& p = frame.points()[i];
            // This drops the turn about the axis: a point at (3, 4) across it and at height 2
            // becomes (5, 2).
            profile[i] = {across.project(p).asVector().length(), across.height(p)};
        }
        if (!FitCircle2d(profile, centre, radius)) return false;
        // A difference of squares needs no root: at distance 1.1 from the centre of a circle of
        // radius 1 it is 0.21, about twice the radius times the gap.
        for (std::size_t i = 0; i < profile.size(); ++i)
            residuals[i] = (profile[i] - centre).lengthSquared() - radius * radius;
        return true;
    };
    AxisFitFrame::Line line = AxisFitFrame::startLine;
    if (!MinimiseSquares(distancesFromCircle, profile.size(), tolerance, line)) return false;
    // Negated as a whole, so that values that are not numbers fail, too.
    if (!(radius < centre.x && centre.x < largestTurn)) return false;

    const PlaneFrame across = FrameAcross(line);
    torus_ = {};
    torus_.majorRadius = frame.size() * centre.x;
    torus_.minorRadius = frame.size() * radius;
    // The origin lies somewhere on the axis; `centre.y` moves it to the level of the tube's centre
    // line.
    torus_.centre = frame.toWorld(across.origin + centre.y * across.w);
    torus_.axis = frame.directionToWorld(across.w);
    const auto [azimuth, polarAngle] = AnglesOfDirection(torus_.axis);
    torus_.alpha = azimuth;
    torus_.beta = polarAngle;
    return fitted = true;
}

bool TorusFitting::EstimateRange()
{
    if (!fitted) return false;
    // The angles of the range count from the frame that `alpha` and `beta` give, so it is rebuilt
    // from them here.
    const PlaneFrame across(torus_.centre, DirectionAngles{torus_.alpha, torus_.beta});
    std::vector<RyGePoint2d> projected;
    projected.reserve(points().size());
    for (const RyGePoint3d& p : points())
        projected.push_back(across.project(p));
    const auto range = EstimateArcAngleRange(projected, {}, torus_.majorRadius, false);
    if (!range) return false;
    torus_.startAngle = range->start;
    torus_.endAngle = range->end;
    return true;
}
