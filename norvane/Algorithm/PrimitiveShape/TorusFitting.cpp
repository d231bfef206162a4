#include "norvane/Algorithm/PrimitiveShape/TorusFitting.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/PrimitiveShape/ArcRange.h"
#include "norvane/Algorithm/PrimitiveShape/AxisFit.h"
#include "norvane/core/data/NormalEstimation.h"
#include "norvane/core/fitting/CircleFit2d.h"
#include "norvane/core/fitting/HeightFieldFit.h"
#include "norvane/core/fitting/LeastSquares.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/numeric/Directions.h"
#include "norvane/core/numeric/MatrixRoutines.h"
#include "norvane/core/numeric/RandomDraws.h"

using namespace Norvane::Ko::detail;

namespace {

/// All points, or `count` of them spread evenly over the list.
std::vector<RyGePoint3d> DrawPoints(std::span<const RyGePoint3d> points, std::size_t count)
{
    auto& random = SharedRandomEngine();
    random.seed(1);
    count = std::min(count, points.size());
    std::vector<RyGePoint3d> drawn;
    for (std::size_t i = 0; i < count; ++i) {
        // One of each stretch of the list, but not at regular steps, which could follow the lines of a scan.
        const std::size_t first = i * points.size() / count, next = (i + 1) * points.size() / count;
        drawn.push_back(points[first + random() % (next - first)]);
    }
    return drawn;
}

/// How the directions spread in which the surface bends less or more.
Scatter ScatterOfPrincipalDirs(const std::vector<RyGePoint3d>& points,
                               const std::vector<RyGeVector3d>& normals, PrincipalDirSelection selection)
{
    constexpr std::size_t neighbourCount = 100;
    KNNProducer index(&points);
    index.SetK(neighbourCount);
    Scatter scatter;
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
        const bool wantsSmaller = selection == PrincipalDirSelection::SmallerCurvature;
        scatter.add(firstIsSmaller == wantsSmaller ? field.dir1 : field.dir2);
    }
    return scatter;
}

}  // namespace

bool TorusFitting::Fit()
{
    return (GaussMappingInit(PrincipalDirSelection::SmallerCurvature) && FaithfulFitting()) ||
           (GaussMappingInit(PrincipalDirSelection::LargerCurvature) && FaithfulFitting());
}

bool TorusFitting::GaussMappingInit(PrincipalDirSelection selection)
{
    // More tell no more about the axis: the closer the neighbours, the more their noise hides the curvature.
    constexpr std::size_t mostPoints = 1000;
    const std::vector<RyGePoint3d> drawn = DrawPoints(points(), mostPoints);
    std::vector<RyGeVector3d> normals;
    if (!EstimateNormalsViaPCData(drawn, normals)) return false;
    RyGeVector3d axis;
    double spread = 0.0;
    PlaneNormalFromCovariance(ScatterOfPrincipalDirs(drawn, normals, selection).matrix().data(), axis,
                              spread);
    axis.normalizeInPlace();
    const auto onAxis = PointOnAxis(drawn, normals, axis);
    if (!onAxis) return false;
    initialPoint_ = *onAxis;
    initialAxis_ = axis;
    return true;
}

bool TorusFitting::Init(const PrimitiveShapesNS::Torus& torus)
{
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
    const auto distancesFromCircle = [&](std::span<const double> x, std::span<double> residuals) {
        const PlaneFrame across = FrameAcross(x);
        for (std::size_t i = 0; i < profile.size(); ++i) {
            const RyGePoint3d& p = frame.points()[i];
            profile[i] = {across.project(p).asVector().length(), across.height(p)};
        }
        if (!FitCircle2d(profile, centre, radius)) return false;
        for (std::size_t i = 0; i < profile.size(); ++i)
            residuals[i] = (profile[i] - centre).lengthSquared() - radius * radius;
        return true;
    };
    AxisFitFrame::Line line = AxisFitFrame::startLine;
    if (!MinimiseSquares(distancesFromCircle, profile.size(), tolerance, line)) return false;
    if (!(radius < centre.x && centre.x < largestTurn)) return false;

    const PlaneFrame across = FrameAcross(line);
    torus_ = {};
    torus_.majorRadius = frame.size() * centre.x;
    torus_.minorRadius = frame.size() * radius;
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
